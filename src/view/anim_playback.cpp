#include "view/anim_playback.h"

#include "scene/qor_animation.h"
#include "scene/qor_universe.h"
#include "workspace/camera_animation.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"

namespace qorin {

AnimPlayback::~AnimPlayback()
{
    const QorUniverse::OnlyShown onlyShown;
    getAnimation().refreshAll();
}

QorAnimation& AnimPlayback::getAnimation() const { return view_.getApplication().getUniverse()->animation; }

void AnimPlayback::showFrame(double frame)
{
    {
        const QorUniverse::OnlyShown onlyShown;
        getAnimation().showFrame(frame);
    }
    followAnimation(view_.getVisuParams());
}

} // namespace qorin
