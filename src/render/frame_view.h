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

// The samples of a plain frame.
SampleGrid makePixelCenters();

} // namespace qorin
