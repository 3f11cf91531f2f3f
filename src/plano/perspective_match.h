// Finds the camera from which the back of a bay covers a quadrilateral of the picture, as a photograph of a
// shop behind the scene wants it.
#pragma once

#include "pictures/picture_geometry.h"
#include "scene/selection_box.h"

#include <optional>

namespace qorin {

class SO;

struct MatchedCamera {
    Vect3 position, orientation; // camera angles
    float focalLength;
};

// Nothing when no camera sees it so.
std::optional<MatchedCamera> matchPerspective(const SO& bay, const SelectionBox& seen, PictureSize view);

} // namespace qorin
