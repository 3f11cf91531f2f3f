#include "workspace/camera_animation.h"

#include "scene/qor_animation.h"
#include "scene/qor_universe.h"
#include "workspace/i_qorin_application.h"

namespace qorin {

namespace {

// Animations know the focal length as a part of the picture's width.
using camera_limits::ImageWidth;

constexpr struct {
    AnimValue QorUniverse::*value;
    Vect3 (*get)(const VisuParamsAttributes& camera);
    void (*set)(VisuParamsAttributes& camera, const Vect3& value);
} Parts[] = {
    {&QorUniverse::cameraPosition, [](const VisuParamsAttributes& camera) { return camera.getPosition(); },
     [](VisuParamsAttributes& camera, const Vect3& value) { camera.setPosition(value); }},
    {&QorUniverse::cameraOrientation,
     [](const VisuParamsAttributes& camera) { return camera.getOrientation(); },
     [](VisuParamsAttributes& camera, const Vect3& value) { camera.setOrientation(value); }},
    {&QorUniverse::cameraFocal,
     [](const VisuParamsAttributes& camera) {
         const float ratio = camera.getFocalLength() / ImageWidth;
         return Vect3{ratio, ratio, ratio};
     },
     [](VisuParamsAttributes& camera, const Vect3& value) { camera.setFocalLength(value.x * ImageWidth); }},
    {&QorUniverse::cameraViewWidth,
     [](const VisuParamsAttributes& camera) {
         const float width = camera.getViewWidth();
         return Vect3{width, width, width};
     },
     [](VisuParamsAttributes& camera, const Vect3& value) { camera.setViewWidth(value.x); }},
};

// A model inside the scene, which a view may show by itself, has an animation for its own file.
QorUniverse* universeOf(const VisuParamsX& camera)
{
    QorUniverse* const universe = camera.getObject() ? camera.getObject()->getUniverse() : nullptr;
    return universe && findOwner(*universe) ? universe : nullptr;
}

} // namespace

bool isRecorded(const VisuParamsX& camera)
{
    const QorUniverse* const universe = universeOf(camera);
    return universe && universe->animation.isRecording();
}

void followAnimation(VisuParamsX& camera)
{
    if (QorUniverse* const universe = universeOf(camera))
        for (const auto& part : Parts)
            if (const AnimValue& value = universe->*part.value; value.getTrack())
                part.set(camera, value.get());
}

void followWhileRecording(VisuParamsX& camera)
{
    if (isRecorded(camera))
        followAnimation(camera);
}

void carryAlong(const VisuParamsX& camera)
{
    if (QorUniverse* const universe = universeOf(camera))
        for (const auto& part : Parts)
            if (AnimValue& value = universe->*part.value; value.getTrack())
                value.set(part.get(camera));
}

void leaveKeys(VisuParamsX& camera)
{
    if (!isRecorded(camera))
        return;
    for (const auto& part : Parts)
        if (const AnimValue& value = universeOf(camera)->*part.value; value.getTrack())
            part.set(camera, value.getRest());
}

void keepCameraMove(VisuParamsX& camera, const VisuParamsAttributes& before)
{
    QorUniverse* const universe = universeOf(camera);
    if (!universe)
        return;
    for (const auto& part : Parts) {
        const Vect3 old = part.get(before), now = part.get(camera);
        if (old == now)
            continue;
        // What has no track has not followed the camera, and would begin its animation from anywhere.
        AnimValue& value = universe->*part.value;
        if (!value.getTrack())
            value.set(old);
        universe->animation.setAnimatedValue(value, now);
    }
}

void moveWithCameraKeys(QorObject& object, const Movement& movement, const VisuParamsX& camera)
{
    object.move(movement);
    QorUniverse& universe = *object.getUniverse();
    const AnimatedPlacement keys{universe.cameraPosition, universe.cameraOrientation,
                                 universe.cameraViewWidth};
    if (camera.getObject() != &object || !keys.hasKeys())
        return;
    const auto move = [&](const Placement& place) {
        return Placement{place.position * movement.matrix(), movement.turned(place.orientation),
                         place.scales * movement.factor};
    };
    const WorkLimit limit(100);
    changeWithKeys(keys, universe.animation, move, move, &limit);
}

} // namespace qorin
