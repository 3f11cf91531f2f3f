// What the tools do that move the camera without turning it, or change what it sees: see camera_tool.h.
#pragma once

#include "tools/camera_tool.h"

namespace qorin {

// By the way of the pointer, as a distance in the scene.
template <bool goesSideways, bool goesUp, bool goesForward>
void moveCameraAlong(VisuParamsAttributes& camera, const VisuParamsAttributes& start, Vect2 way)
{
    const Mat3 axes = getAxes(camera);
    Vect3 move;
    if (goesSideways)
        move += axes.x * way.x;
    if (goesUp)
        move += axes.y * way.y;
    if (goesForward)
        move += axes.z * way.y;
    camera.setPosition(start.getPosition() + move);
}

// Brings what is clicked on to the middle of the picture: its column, its row, or both.
void bringToMiddle(IQorinView& view, PixelPoint point, bool sideways, bool up);
template <bool sideways, bool up>
void bringToMiddle(IQorinView& view, PixelPoint point)
{
    bringToMiddle(view, point, sideways, up);
}

// With perspective only: without it, a camera that comes nearer sees the same.
void goHalfway(IQorinView& view, PixelPoint point);

void zoom(VisuParamsAttributes& camera, const VisuParamsAttributes& start, Vect2 way);

// How much of the scene the view spans: less to the right and up.
void narrowView(VisuParamsAttributes& camera, const VisuParamsAttributes& start, Vect2 way);
void resetViewWidth(IQorinView& view, PixelPoint point);

} // namespace qorin
