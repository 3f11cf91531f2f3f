// Bays as a whole: their row, and what they carry.
#pragma once

#include "core/str.h"

namespace qorin {

class QorObject;
class SO;

// Puts the bays side by side, in the order in which they stand. Those that stand free stay where they are.
void lineUpBays(QorObject& planogram);

// How the products and bays of a planogram are labelled.
struct LabelStyle {
    bool onColumns = false, onBays = false;
    Str fontName;
    float fontSize = 0;
    bool isNew = false; // the font is another one, so that all labels have to be made again
};

// Fills the columns of a bay with as many products as there is room for, and labels them.
void updateBay(SO& bay, const LabelStyle& style);

// Puts a plate with its name in front of a bay. A bay without one is called by its number.
void addBayLabel(QorObject& planogram, const SO& bay, int number, const LabelStyle& style);

} // namespace qorin
