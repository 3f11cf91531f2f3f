// The camera in the animation of the scene that a view shows. While that records, the view shows what the
// keys say, and a camera that is moved gets keys at the current frame:
//
//     moveCamera(camera, [&] { camera.setPosition(point); });
//
// A camera that nobody has animated is left alone.
#pragma once

#include "workspace/visu_params_x.h"

namespace qorin {

// The camera goes where the animated values are.
void followAnimation(VisuParamsX& camera);

// Calls followAnimation while the animation records: before a frame, and before somebody asks for the camera.
void followWhileRecording(VisuParamsX& camera);

// Gives keys to whatever is not as it was.
void keepCameraMove(VisuParamsX& camera, const VisuParamsAttributes& before);

template <class Move>
void moveCamera(VisuParamsX& camera, Move move)
{
    const VisuParamsAttributes before = camera;
    move();
    keepCameraMove(camera, before);
}

} // namespace qorin
