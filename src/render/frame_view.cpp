#include "render/frame_view.h"

#include "scene/camera.h"

#include <algorithm>

namespace qorin {

namespace {

constexpr float EndlessDistance = 1e20f;

} // namespace

Mat4 getPictureTransform(const VisuParamsAttributes& camera, const FrameView& view)
{
    Mat4 transform = camera.viewTransform();
    const float depth = view.isParallel ? camera.getScale() : 1,
                across = view.isParallel ? depth : view.focalLength;
    for (Vect3* const row :
         {&transform.linear.x, &transform.linear.y, &transform.linear.z, &transform.origin})
        *row = *row * Vect3{across, across, depth};
    return transform;
}

FrameView makeFrameView(const VisuParamsAttributes& camera, PictureSize size, const Box3& scene)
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
    return view;
}

SampleGrid makePixelCentres()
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
