#include "scene/camera.h"

#include "scene/rotation.h"

#include <algorithm>
#include <cmath>

namespace qorin {

using camera_limits::imageFactor;
using camera_limits::ImageWidth;

bool VisuParamsAttributes::setPosition(const Vect3& position)
{
    return set(position_, clampEach(position, camera_limits::Position));
}

bool VisuParamsAttributes::setOrientation(const Vect3& angles)
{
    return set(orientation_, clampEach(angles, camera_limits::Orientation));
}

bool VisuParamsAttributes::setEyesSeparation(float distance)
{
    return set(eyesSeparation_, camera_limits::EyesSeparation.clamp(distance));
}

float VisuParamsAttributes::scaledFocalLength(float imageSize) const
{
    return focalLength_ * imageFactor(imageSize);
}

bool VisuParamsAttributes::setScaledFocalLength(float imageSize, float pixels)
{
    return setFocalLength(pixels / imageFactor(imageSize));
}

float VisuParamsAttributes::fieldOfView(float imageSize) const
{
    return 2 * std::atan(imageSize / 2 / scaledFocalLength(imageSize));
}

bool VisuParamsAttributes::setFieldOfView(float imageSize, float angle)
{
    return setScaledFocalLength(imageSize, imageSize / 2 / std::tan(angle / 2));
}

void VisuParamsAttributes::resetToDefault()
{
    VisuParamsAttributes fresh;
    fresh.defaultFocalLength_ = defaultFocalLength_;
    fresh.focalLength_ = camera_limits::FocalLength.clamp(defaultFocalLength_);
    fresh.changeCount_ = changeCount_ + 1;
    *this = fresh;
}

float VisuParamsAttributes::nearDistance(float sceneSize) const
{
    const float nearest = sceneSize * 1e-5f;
    return frontClip_ ? std::max(clipDistance_, nearest) : nearest;
}

float VisuParamsAttributes::unitInScene() const { return viewWidth_ / ImageWidth; }

Mat4 VisuParamsAttributes::viewTransform() const
{
    const Mat3 toCamera = cameraEulerToMatrix(orientation_) * (ImageWidth / viewWidth_);
    return {toCamera, -(position_ * toCamera)};
}

} // namespace qorin
