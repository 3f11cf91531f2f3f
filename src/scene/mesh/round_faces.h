// Which faces make up the round part of a mesh, as the side of a can. Frames draw them smooth, and show the
// label on all of them equally crisp.
#pragma once

#include "scene/mesh/drawn_mesh.h"

namespace qorin {

// For each face whether it is one of them. Empty when there are none; else `form` says how the picture lies
// there.
std::vector<std::uint8_t> findRoundFaces(const MeshArrays& mesh, RoundForm& form);

} // namespace qorin
