#include "view/anim_loop.h"

#include "platform/input_devices.h"
#include "scene/qor_animation.h"
#include "workspace/host_events.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"

#include <algorithm>

namespace qorin {

AnimLoop::AnimLoop(IQorinView& view) : AnimPlayback(view), start_(inputDevices().milliseconds()) {}

bool AnimLoop::step()
{
    const QorAnimation& animation = getAnimation();
    const double seconds = (inputDevices().milliseconds() - start_) / 1000;
    const double frame = animation.getFirstFrame() +
                         (animation.isFixedTimeStep() ? steps_++ : seconds * animation.getFrameRate());
    const int last = animation.getLastFrame();
    showFrame(std::min<double>(frame, last));
    if (frame <= last)
        return true;
    view_.getApplication().fireEvent(host_event::AnimationFinished, IQorinApplication::Queued);
    return false;
}

} // namespace qorin
