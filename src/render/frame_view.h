// How a camera sees a scene in a picture of some size. Whoever asks where something is seen (frames, picks,
// the wireframe) gets the same answer.
#pragma once

#include "core/box3.h"
#include "pictures/picture_geometry.h"
#include "render/frame_data.h"

namespace qorin {

class VisuParamsAttributes;

// The size of the scene says how near something may be. A camera that shows two eyes in one picture has the
// view between them, unless one of them is named.
FrameView makeFrameView(const VisuParamsAttributes& camera, PictureSize size, const Box3& scene,
                        Eye eye = Eye::Only);

// From the scene into the picture's space.
Mat4 getPictureTransform(const VisuParamsAttributes& camera, const FrameView& view);

// Of two things equally near, the one with the lower order is seen: the first in the scene. But a label lies
// a hair before what it names, and from a few metres away their distances are the same.
inline std::uint64_t orderOf(std::uint64_t placeInScene, bool isStuckOn)
{
    constexpr std::uint64_t BehindLabels = 1ull << 63;
    return isStuckOn ? placeInScene : BehindLabels + placeInScene;
}

// The samples of a plain frame.
SampleGrid makePixelCenters();

} // namespace qorin
