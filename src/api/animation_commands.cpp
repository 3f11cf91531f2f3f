// The class "Animation".
#include "api/command_classes.h"
#include "api/node_commands.h"
#include "api/viewed_items.h"
#include "scene/qor_animation.h"
#include "workspace/i_qorin_view.h"

namespace qorin {

namespace {

using Animation = QorAnimation;

bool isPlaying(Call& call) { return call.player.getView().getRunningCommand(); }

Str play(Call& call, Animation& animation)
{
    return isPlaying(call) || !animation.hasTracks() ? "0" : success(runViewCommand(call, "PlayAnimCmd"));
}

Str stop(Call& call, Animation&) { return success(isPlaying(call) && runViewCommand(call, "StopAnimCmd")); }

// Keys are for an animation that records and stands still.
auto keyFunction(const char* word, bool (Animation::*act)(Animation::Mode), const char* sentence)
{
    const auto run = [act](Call& call, Animation& animation) {
        const auto mode = call.isInquiryOnly() ? Animation::OnlyAsk : Animation::DoIt;
        return success(animation.isRecording() && !isPlaying(call) && (animation.*act)(mode));
    };
    return withoutArguments("0", elementFunction(word, "0", run, sentence));
}

void setCurrentFrame(Animation& animation, int frame) { animation.setCurrentFrame(frame); }

} // namespace

const CommandClass& animationCommands()
{
    static const CommandClass commands = ClassCommands<Animation>(
        "Animation", [](Call& call) { return &call.universe().animation; },
        {
            property("CurrentFrame", as::integer, &Animation::getCurrentFrame, setCurrentFrame,
                     "The frame that the scene shows, and gets keys at, while the animation records. To show "
                     "one step after the other, record, and let the user have the tool ExperienceStory: it "
                     "moves nothing, and so there are no new keys."),
            property("FirstFrame", as::integer, &Animation::getFirstFrame, &Animation::setFirstFrame,
                     "Takes the last frame along when it passes that."),
            property("FixedTimeStep", as::boolean, &Animation::isFixedTimeStep, &Animation::setFixedTimeStep,
                     "1 plays every frame, as fast as they can be made. 0 keeps the frame rate, and leaves "
                     "out what there is no time for."),
            property("FrameRate", as::real, &Animation::getFrameRate, &Animation::setFrameRate,
                     "Frames a second."),
            property("Recording", as::boolean, &Animation::isRecording, &Animation::setRecording,
                     "While it is 1, an instance that is moved, turned or stretched gets a key at the "
                     "current frame, and so does the camera. Otherwise the scene shows all instances at "
                     "rest, and the camera stays where it is."),
            deprecated(property("InTime", as::boolean, &Animation::isRecording, &Animation::setRecording)),
            property("LastFrame", as::integer, &Animation::getLastFrame, &Animation::setLastFrame,
                     "Moves on to each new key that comes after it."),
            keyFunction("DeleteKey", &Animation::deleteKeysAtCurrentFrame,
                        "Deletes the keys of all instances at the current frame. All that is about keys "
                        "works only while the animation records."),
            keyFunction("FirstKey", &Animation::goToFirstKey,
                        "Makes the first frame that has a key the current one."),
            function("GetPlaying", [](Call& call) { return success(isPlaying(call)); }),
            keyFunction("LastKey", &Animation::goToLastKey,
                        "Makes the last frame that has a key the current one."),
            keyFunction("NextKey", &Animation::goToNextKey, "Goes on to the next frame that has a key."),
            withoutArguments(
                "0", elementFunction("Play", "0", play,
                                     "Shows all frames from the first to the last, and then fires the "
                                     "event `AnimationFinished`.")),
            keyFunction("PreviousKey", &Animation::goToPreviousKey,
                        "Goes back to the frame before this one that has a key."),
            withoutArguments("0", elementFunction("Stop", "0", stop)),
        });
    return commands;
}

} // namespace qorin
