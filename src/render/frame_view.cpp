#include "render/frame_view.h"

#include "scene/camera.h"

#include <algorithm>

namespace qorin {

namespace {

constexpr float EndlessDistance = 1e20f;

// The pictures of both eyes meet at the distance at which a length is as many pixels long in a window 500
// wide.
void placeEye(const VisuParamsAttributes& camera, Eye eye, FrameView& view)
{
    const bool isLeft = eye == Eye::LeftOfTwo || camera.getStereoMode() == VisuParamsAttributes::LeftEye,
               isRight = eye == Eye::RightOfTwo || camera.getStereoMode() == VisuParamsAttributes::RightEye;
    // Without perspective both eyes see the same.
    if (isLeft == isRight || view.isParallel)
        return;
    const float half = camera.getEyesSeparation() / 2 * (isRight ? 1.0f : -1.0f);
    view.eyeOffset = 500 * half;
    view.middleX = -half * static_cast<float>(view.width);
}

} // namespace

Mat4 getPictureTransform(const VisuParamsAttributes& camera, const FrameView& view)
{
    Mat4 transform = camera.viewTransform();
    const float depth = view.isParallel ? camera.getScale() : 1,
                across = view.isParallel ? depth : view.focalLength;
    for (Vect3* const row :
         {&transform.linear.x, &transform.linear.y, &transform.linear.z, &transform.origin})
        *row = *row * Vect3{across, across, depth};
    transform.origin.x -= view.eyeOffset * across;
    return transform;
}

FrameView makeFrameView(const VisuParamsAttributes& camera, PictureSize size, const Box3& scene, Eye eye)
{
    const float near = std::max(camera.nearDistance(length(scene.size())), 1e-20f);
    FrameView view;
    view.width = size.width;
    view.height = size.height;
    view.isParallel = !camera.hasPerspective();
    view.focalLength = view.isParallel ? 1 : camera.scaledFocalLength(static_cast<float>(size.width));
    view.nearestKey = view.isParallel ? -near * camera.getScale() : 1 / near;
    view.farthestKey = view.isParallel ? -EndlessDistance : 1 / EndlessDistance;
    if (view.isParallel)
        view.keySlack = 1e-6f * length(scene.size()) * camera.getScale();
    placeEye(camera, eye, view);
    return view;
}

SampleGrid makePixelCenters()
{
    SampleGrid samples;
    for (int row = 0; row < SampleGrid::PlainGroups; ++row) {
        for (int lane = 0; lane < 8; ++lane) {
            samples.x[row][lane] = static_cast<float>(lane) + 0.5f;
            samples.y[row][lane] = static_cast<float>(row) + 0.5f;
        }
    }
    return samples;
}

} // namespace qorin
