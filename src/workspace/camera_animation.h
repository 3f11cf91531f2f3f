// The camera in the animation of the scene that a view shows. While that records, the view shows what the
// keys say, and a camera that is moved gets keys at the current frame:
//
//     moveCamera(camera, [&] { camera.setPosition(point); });
//
// A camera that nobody has animated is left alone.
#pragma once

#include "workspace/i_qorin_view.h"
#include "workspace/undo.h"
#include "workspace/visu_params_x.h"

namespace qorin {

// The camera goes where the animated values are.
void followAnimation(VisuParamsX& camera);

// Calls followAnimation while the animation records: before a frame, and before somebody asks for the camera.
void followWhileRecording(VisuParamsX& camera);

// Whether the camera gets keys when it is moved.
bool isRecorded(const VisuParamsX& camera);

// For a move that is still under way: what is animated goes along, and gets no keys yet.
void carryAlong(const VisuParamsX& camera);

// Before an undo, which may take back all keys that the camera has: it goes to where it was without them.
void leaveKeys(VisuParamsX& camera);

// Gives keys to whatever is not as it was.
void keepCameraMove(VisuParamsX& camera, const VisuParamsAttributes& before);

template <class Move>
void moveCamera(VisuParamsX& camera, Move move)
{
    const VisuParamsAttributes before = camera;
    move();
    keepCameraMove(camera, before);
}

// For what the user does. He can take back the keys.
template <class Move>
void moveCameraWithUndo(IQorinView& view, Move move)
{
    VisuParamsX& camera = view.getVisuParams();
    auto before = isRecorded(camera) ? takeSnapshot(view.getApplication()) : nullptr;
    moveCamera(camera, move);
    pushUndo(view.getApplication(), std::move(before));
}

// Moves an object with all that it holds. When the camera looks at this one, the keys that lead it through
// the scene go along.
void moveWithCameraKeys(QorObject& object, const Movement& movement, const VisuParamsX& camera);

} // namespace qorin
