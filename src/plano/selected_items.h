// What the planner has selected in the view, and the changes that he makes to it. Each is one step of undo,
// and does nothing when something else is selected. Those that answer say false when nothing has changed,
// mostly for lack of room.
#pragma once

#include "plano/generator.h"
#include "plano/mounting.h"
#include "plano/product_boxes.h"

#include <set>

namespace qorin {

class IQorinApplication;

// Null when the current instance is something else.
SO* selectedProductColumn(IQorinApplication& player);
SO* selectedShelf(IQorinApplication& player);
SO* selectedBay(IQorinApplication& player);

// The product of which the column is made; null without one.
QorObject* selectedProduct(IQorinApplication& player);
// A product that the program draws as a box, and that can have another name, size and colour.
bool isGeneric(const QorObject& product);

// The selected product as it is now. Nothing when there is none, or one with a model of its own.
std::optional<ProductBox> readSelectedProduct(IQorinApplication& player);
// Other columns that show the same product keep theirs.
bool rebuildSelectedProduct(IQorinApplication& player, const ProductBox& product);

// Quarter turns, seen from the front.
bool rotateSelectedColumn(IQorinApplication& player, float angle);

// How many stand behind each other at most; 0 for as many as there is room for. A column that a program has
// just added gets its place now, or goes again when no shelf has room for it, and the answer is false.
bool setSelectedProductCount(IQorinApplication& player, int count);

// How all selected columns hang. They come to hang in one way, or stay as they are when one finds no room.
std::set<Mount> selectedMounts(IQorinApplication& player);
void mountSelectedColumns(IQorinApplication& player, Mount mount);

// A panel, a header or a strip becomes as wide as its bay.
bool canFitBayWidth(IQorinApplication& player);
void fitBayWidth(IQorinApplication& player);

// The next bays are built as the selected one is.
void useForNewBays(IQorinApplication& player);

bool changeSelectedShelf(IQorinApplication& player, const ShelfChange& change);
bool isSelectedShelfTransparent(IQorinApplication& player);
std::optional<Vect3> selectedShelfColor(IQorinApplication& player);
void setSelectedShelfMaterial(IQorinApplication& player, const Vect3& color, bool isTransparent);

} // namespace qorin
