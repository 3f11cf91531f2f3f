#include "view/anim_loop.h"

#include "platform/input_devices.h"
#include "player/i_qorin_application.h"
#include "scene/qor_animation.h"
#include "scene/qor_universe.h"
#include "view/camera_animation.h"
#include "view/i_qorin_view.h"

#include <algorithm>

namespace qorin {

namespace {

// Nobody has to save a scene because its animation was played.
template <class Show>
void showUnsaved(QorUniverse& universe, Show show)
{
    const bool isModified = universe.isModified();
    show();
    if (!isModified)
        universe.setModified(false);
}

} // namespace

AnimLoop::AnimLoop(IQorinView& view) : view_(view), start_(inputDevices().milliseconds()) {}

AnimLoop::~AnimLoop()
{
    showUnsaved(getUniverse(), [&] { getUniverse().animation.refreshAll(); });
}

QorUniverse& AnimLoop::getUniverse() const { return *view_.getApplication().getUniverse(); }

bool AnimLoop::step()
{
    QorAnimation& animation = getUniverse().animation;
    const double seconds = (inputDevices().milliseconds() - start_) / 1000;
    const double frame = animation.getFirstFrame() +
                         (animation.isFixedTimeStep() ? steps_++ : seconds * animation.getFrameRate());
    const int last = animation.getLastFrame();
    showUnsaved(getUniverse(), [&] { animation.showFrame(std::min<double>(frame, last)); });
    followAnimation(view_.getVisuParams());
    if (frame <= last)
        return true;
    view_.getApplication().fireEvent("AnimationFinished", IQorinApplication::Queued);
    return false;
}

} // namespace qorin
