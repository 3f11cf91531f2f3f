#include "view/view_panorama.h"

#include "pictures/true_picture.h"
#include "platform/cursor.h"
#include "render/panorama.h"
#include "scene/background.h"
#include "view/scene_painter.h"
#include "workspace/visu_params_x.h"

namespace qorin {

namespace {

// A panorama has no depth for two eyes, and no plane at which things are cut away. Pictures and planes behind
// the scene turn with the camera, and a panorama there would be seen twice.
bool canHavePanorama(const RenderContext& context)
{
    const VisuParamsX& camera = context.camera;
    const QorBackgroundSettings& background = context.universe.background;
    return camera.getObject() && entryOf(camera.getShading()).isForPictures && camera.hasPerspective() &&
           !camera.hasFrontClip() && camera.getStereoMode() == VisuParamsX::CenterEye &&
           background.getStyle() == QorBackgroundSettings::PlainColor && !background.hasBackPlane();
}

} // namespace

ViewPanorama::ViewPanorama() = default;
ViewPanorama::~ViewPanorama() = default;

bool ViewPanorama::update(const RenderContext& context, const PanoramaQuality& quality)
{
    if (!canHavePanorama(context)) {
        drop();
        return false;
    }
    const Subject subject{context.getState(), context.camera.getPosition()};
    if (subject_ != subject) {
        drop();
        subject_ = subject;
        return true;
    }
    if (!isTried_)
        make(context, quality);
    return false;
}

void ViewPanorama::make(const RenderContext& context, const PanoramaQuality& quality)
{
    drop();
    if (!canHavePanorama(context))
        return;
    subject_ = {context.getState(), context.camera.getPosition()};
    isTried_ = true;
    const AutoWaitCursor cursor;
    picture_ = ScenePainter().drawPanorama(context, quality.size, quality.isBest);
}

void ViewPanorama::drop()
{
    subject_.reset();
    isTried_ = false;
    picture_.reset();
}

void ViewPanorama::stamp(const QorUniverse& universe)
{
    if (picture_)
        subject_->scene.changes = universe.findChanges();
}

bool ViewPanorama::save(std::string_view path) const { return picture_ && savePanorama(*picture_, path); }

} // namespace qorin
