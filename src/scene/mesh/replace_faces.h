// Changes the list of faces of a mesh without mixing up who is smoothed with whom.
//
// Faces name their neighbours by position. Whoever takes faces out or puts some in between says what became
// of each old face, and the neighbours follow.
#pragma once

#include "scene/qor_shape.h"

namespace qorin {

inline constexpr std::uint32_t NoFace = 0xFFFFFFFF;

// Puts `faces` in place of the present ones. They still name their neighbours by the old positions;
// `positions` tells for each old face which of the new ones stands for it.
void replaceFaces(QorShape& shape, std::vector<ShapeFace> faces, const std::vector<std::uint32_t>& positions);

// Keeps the faces that stand for themselves. `standIns` tells for each face which one stands for it: itself,
// another that stays, or none.
void dropFaces(QorShape& shape, const std::vector<std::uint32_t>& standIns);

// Each face stands for itself.
std::vector<std::uint32_t> eachForItself(const QorShape& shape);

} // namespace qorin
