#include "workspace/camera_animation.h"

#include "scene/qor_animation.h"
#include "scene/qor_universe.h"
#include "workspace/i_qorin_application.h"

namespace qorin {

namespace {

// Animations know the focal length as a part of the picture's width.
using camera_limits::ImageWidth;

Vect3 focalValue(const VisuParamsAttributes& camera)
{
    const float ratio = camera.getFocalLength() / ImageWidth;
    return {ratio, ratio, ratio};
}

Vect3 widthValue(const VisuParamsAttributes& camera)
{
    const float width = camera.getViewWidth();
    return {width, width, width};
}

// A model inside the scene, which a view may show by itself, has an animation for its own file.
QorUniverse* universeOf(const VisuParamsX& camera)
{
    QorUniverse* const universe = camera.getObject() ? camera.getObject()->getUniverse() : nullptr;
    return universe && findOwner(*universe) ? universe : nullptr;
}

} // namespace

void followAnimation(VisuParamsX& camera)
{
    const QorUniverse* const universe = universeOf(camera);
    if (!universe)
        return;
    if (universe->cameraPosition.getTrack())
        camera.setPosition(universe->cameraPosition.get());
    if (universe->cameraOrientation.getTrack())
        camera.setOrientation(universe->cameraOrientation.get());
    if (universe->cameraFocal.getTrack())
        camera.setFocalLength(universe->cameraFocal.get().x * ImageWidth);
    if (universe->cameraViewWidth.getTrack())
        camera.setViewWidth(universe->cameraViewWidth.get().x);
}

void followWhileRecording(VisuParamsX& camera)
{
    const QorUniverse* const universe = universeOf(camera);
    if (universe && universe->animation.isRecording())
        followAnimation(camera);
}

void keepCameraMove(VisuParamsX& camera, const VisuParamsAttributes& before)
{
    QorUniverse* const universe = universeOf(camera);
    if (!universe)
        return;
    const auto keep = [&](AnimValue& value, const Vect3& old, const Vect3& now) {
        if (old == now)
            return;
        // What has no track has not followed the camera, and would begin its animation from anywhere.
        if (!value.getTrack())
            value.set(old);
        universe->animation.setAnimatedValue(value, now);
    };
    keep(universe->cameraPosition, before.getPosition(), camera.getPosition());
    keep(universe->cameraOrientation, before.getOrientation(), camera.getOrientation());
    keep(universe->cameraFocal, focalValue(before), focalValue(camera));
    keep(universe->cameraViewWidth, widthValue(before), widthValue(camera));
}

} // namespace qorin
