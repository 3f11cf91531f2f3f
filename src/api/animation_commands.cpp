// The class "Animation".
#include "api/command_classes.h"
#include "api/node_commands.h"
#include "scene/qor_animation.h"

namespace qorin {

namespace {

using Animation = QorAnimation;

// It takes a view to play an animation, and none does yet: "Play" has not started one, and "Stop" finds none.
bool isPlaying(Call&) { return false; }
Str refuse(Call&, Animation&) { return "0"; }

// Keys are for an animation that records and stands still.
auto keyFunction(const char* word, bool (Animation::*act)(Animation::Mode))
{
    const auto run = [act](Call& call, Animation& animation) {
        const auto mode = call.isInquiryOnly() ? Animation::OnlyAsk : Animation::DoIt;
        return success(animation.isRecording() && !isPlaying(call) && (animation.*act)(mode));
    };
    return withoutArguments("0", elementFunction(word, "0", run));
}

void setCurrentFrame(Animation& animation, int frame) { animation.setCurrentFrame(frame); }

} // namespace

const CommandClass& animationCommands()
{
    static const CommandClass commands = ClassCommands<Animation>(
        "Animation", [](Call& call) { return &call.universe().animation; },
        {
            property("CurrentFrame", as::integer, &Animation::getCurrentFrame, setCurrentFrame),
            property("FirstFrame", as::integer, &Animation::getFirstFrame, &Animation::setFirstFrame),
            property("FixedTimeStep", as::boolean, &Animation::isFixedTimeStep, &Animation::setFixedTimeStep),
            property("FrameRate", as::real, &Animation::getFrameRate, &Animation::setFrameRate),
            property("Recording", as::boolean, &Animation::isRecording, &Animation::setRecording),
            deprecated(property("InTime", as::boolean, &Animation::isRecording, &Animation::setRecording)),
            property("LastFrame", as::integer, &Animation::getLastFrame, &Animation::setLastFrame),
            keyFunction("DeleteKey", &Animation::deleteKeysAtCurrentFrame),
            keyFunction("FirstKey", &Animation::goToFirstKey),
            function("GetPlaying", [](Call& call) { return success(isPlaying(call)); }),
            keyFunction("LastKey", &Animation::goToLastKey),
            keyFunction("NextKey", &Animation::goToNextKey),
            withoutArguments("0", elementFunction("Play", "0", refuse)),
            keyFunction("PreviousKey", &Animation::goToPreviousKey),
            withoutArguments("0", elementFunction("Stop", "0", refuse)),
        });
    return commands;
}

} // namespace qorin
