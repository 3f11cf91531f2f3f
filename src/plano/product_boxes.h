// Products that are still to be put on a planogram, and what they look like when nobody has a model of them.
#pragma once

#include "core/color24.h"
#include "plano/elements.h"

#include <deque>

namespace qorin {

struct ProductBox {
    ProductTexts texts;
    Vect3 size; // millimetres
    Color24 color = Color24::rgb(255, 255, 255);
    bool fromDatabase = false; // the reference, or an EAN code in its place, leads to a model
};

using ProductBoxes = std::deque<ProductBox>;

// A product that is a plain box. All of a universe share one mesh.
QorObject& makeProductObject(QorUniverse& universe, const ProductBox& product);

} // namespace qorin
