// The surfaces of what the program builds for a planogram.
#pragma once

#include "core/vect_math.h"

#include <string_view>

namespace qorin {

class QorMaterial;
class QorUniverse;

// Of bays and shelves. Each call makes a new one, with a colour of its own.
QorMaterial& makePlanoMaterial(QorUniverse& universe, const Vect3& color, bool isTransparent);
QorMaterial& makeShowcaseMaterial(QorUniverse& universe);
// Of products that are drawn as boxes.
QorMaterial& makeBoxMaterial(QorUniverse& universe, std::string_view name, const Vect3& color);

} // namespace qorin
