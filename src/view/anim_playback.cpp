#include "view/anim_playback.h"

#include "player/i_qorin_application.h"
#include "scene/qor_animation.h"
#include "scene/qor_universe.h"
#include "view/camera_animation.h"
#include "view/i_qorin_view.h"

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

AnimPlayback::~AnimPlayback()
{
    showUnsaved(getUniverse(), [&] { getAnimation().refreshAll(); });
}

QorUniverse& AnimPlayback::getUniverse() const { return *view_.getApplication().getUniverse(); }
QorAnimation& AnimPlayback::getAnimation() const { return getUniverse().animation; }

void AnimPlayback::showFrame(double frame)
{
    showUnsaved(getUniverse(), [&] { getAnimation().showFrame(frame); });
    followAnimation(view_.getVisuParams());
}

} // namespace qorin
