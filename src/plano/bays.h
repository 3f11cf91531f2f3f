// Bays as a whole: their row, and what they carry.
#pragma once

#include "core/str.h"
#include "plano/clashes.h"

#include <unordered_set>

namespace qorin {

class QorObject;
class SO;

// For people. A bay without a name is called by its number.
Str getBayName(const SO& bay, int number);

// Puts the bays side by side, in the order in which they stand. Those that stand free stay where they are,
// and the row goes on behind one that is in its way. The one that the user has in hand stands behind those
// before it, free or not. What stood in each other before may do so.
void lineUpBays(QorObject& planogram, const Clashes& before = {}, const SO* inHand = nullptr);

// Whether that would leave all of them where they are. False, too, when it takes a closer look to know.
bool areLinedUp(const QorObject& planogram);

// Puts a new and empty bay at the end of the row, as `lineUpBays` does. False, and nothing has changed, when
// that takes a closer look at others, who may have to move. `before` are those.
bool joinRow(SO& bay, PartsUntil before);

// Puts as many products into a column as have room behind each other where it stands. Its label goes when
// that changes anything, and comes again with the next update.
void fillColumn(QorObject& column);

// What stands on the front of products.
struct LabelStyle {
    bool onColumns = false;
    Str fontName;
    float fontSize = 0;
};

// Fills the columns of a bay with as many products as there is room for, and labels them. Looks only at some
// instances, when these are given; what such a one hangs on must be among them, too.
void updateBay(const SO& bay, const LabelStyle& style, const std::unordered_set<const SO*>* only = nullptr);

} // namespace qorin
