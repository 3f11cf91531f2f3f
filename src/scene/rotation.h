// Orientations are three angles in radians everywhere, but they mean two things. Frame angles turn what is
// placed in a scene: instances, hooks, imported meshes. Camera angles turn the view. The same three numbers
// give different matrices, so each function says which kind it takes.
#pragma once

#include "core/vect_math.h"

namespace qorin {

// The rows are the images of the axes.
Mat3 eulerToFrameMatrix(const Vect3& angles);
Vect3 frameMatrixToEuler(const Mat3& frame);

// Many angles say the same turn. Of those that say this one, these are nearest to others: what turns on and
// on does not jump back then.
Vect3 nearestFrameAngles(Vect3 angles, const Vect3& others);

Mat3 cameraEulerToMatrix(const Vect3& angles);
Vect3 cameraMatrixToEuler(const Mat3& camera);

// The camera angles that look along a direction of length 1.
Vect3 directionToEuler(const Vect3& direction);

// The frame angles that turn the z axis into a direction.
Vect3 frameToEuler(const Vect3& direction);

// A turn about any axis, as importers find it in files. It acts on column vectors.
Mat3 axisAngleToMatrix(float angle, const Vect3& axis);

} // namespace qorin
