#include "view/anim_loop.h"

#include "platform/input_devices.h"
#include "player/i_qorin_application.h"
#include "scene/qor_animation.h"
#include "scene/qor_universe.h"
#include "view/camera_animation.h"
#include "view/i_qorin_view.h"

#include <algorithm>

namespace qorin {

AnimLoop::AnimLoop(IQorinView& view) : view_(view), start_(inputDevices().milliseconds()) {}
AnimLoop::~AnimLoop() { getAnimation().refreshAll(); }

QorAnimation& AnimLoop::getAnimation() const { return view_.getApplication().getUniverse()->animation; }

bool AnimLoop::step()
{
    QorAnimation& animation = getAnimation();
    const double seconds = (inputDevices().milliseconds() - start_) / 1000;
    const double frame = animation.getFirstFrame() +
                         (animation.isFixedTimeStep() ? steps_++ : seconds * animation.getFrameRate());
    const int last = animation.getLastFrame();
    animation.showFrame(std::min<double>(frame, last));
    followAnimation(view_.getVisuParams());
    if (frame <= last)
        return true;
    view_.getApplication().fireEvent("AnimationFinished", IQorinApplication::Queued);
    return false;
}

} // namespace qorin
