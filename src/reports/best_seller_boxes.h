// The products that earn their place, as boxes to be put on the shelves of a planogram.
//
// Two texts of a spreadsheet, whose first lines are not read, say what the boxes look like: a brand and its
// colour ("Acme", "255,128,0") in the one, a category and the width, height and depth of its products in the
// other. Letter case does not count in them.
#pragma once

#include "plano/product_boxes.h"

namespace qorin {

struct AssortmentStats;
struct PlanoValues;

// The best ones first. Without a colour they are white, without a size cubes of 10 cm.
ProductBoxes makeProductBoxes(const AssortmentStats& stats, const PlanoValues& choices,
                              std::string_view brandColors, std::string_view categorySizes);

} // namespace qorin
