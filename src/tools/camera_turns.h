// What the tools do that turn the camera where it stands: see camera_tool.h.
#pragma once

#include "tools/camera_tool.h"

namespace qorin {

// The picture follows the pointer.
template <bool sideways, bool up>
void turnCamera(VisuParamsAttributes& camera, const VisuParamsAttributes& start, Vect2 way)
{
    const Vect3& angles = start.getOrientation();
    camera.setOrientation({angles.x - (sideways ? way.x : 0), angles.y - (up ? way.y : 0), angles.z});
}

// Towards what is clicked on, and upright.
void lookAt(IQorinView& view, PixelPoint point, bool sideways, bool up);
template <bool sideways, bool up>
void lookAt(IQorinView& view, PixelPoint point)
{
    lookAt(view, point, sideways, up);
}

void rollCamera(VisuParamsAttributes& camera, const VisuParamsAttributes& start, Vect2 way);
void levelCamera(IQorinView& view, PixelPoint point);

} // namespace qorin
