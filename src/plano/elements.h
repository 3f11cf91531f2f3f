// What a planogram is made of: bays, shelves, products, and what else scene/element_kinds.h lists. They stand
// in one object, the planogram, and hang on each other: shelves on a bay's back, products on a shelf.
//
// Seen by the one who stands before the shelves, x comes towards him, y runs to the right and z upwards.
// Lengths are millimetres.
#pragma once

#include "scene/catalogue_item.h"
#include "scene/element_kinds.h"

#include <string_view>

namespace qorin {

struct Color24;
class ToolCatalogue;

// The classes of the hooks by which they hang on each other.
namespace plano_hook {
enum : int {
    Product = 1000, // standing on a shelf
    Stacked = 1005, // on another product
    TesterSpot = 1010,
    ShelfStrip = 1020,
    ShelfEnd = 1030,
    ShelfFront = 1035,
    ShelfBack = 1036,
    Display = 1037,
    DisplaySlope = 1038,
    DisplayPlace = 1039,
    BayHeader = 1040,
    Sticker = 1050,
    Shelf = 1100, // on a bay's back
    LeftSide = 1110,
    RightSide = 1111,
    BaseTop = 1120,
    Peg = 1200,
    TiltedPeg = 1201
};
} // namespace plano_hook

bool hasPropType(const QorObject& object, std::string_view type);
bool isStackable(const QorObject& object);

// The whole number at the start of a property; 0 when there is none.
int getNumber(const QorObject& object, std::string_view key);

// What the table of their kinds says of them.
bool isBay(const QorObject& object);
bool isShelf(const QorObject& object); // or the base of a bay
// What stands on shelves or hangs on them: columns of products, testers, shop tools.
bool isPlanoItem(const QorObject& object);
bool isColumn(const QorObject& object);
bool holdsProducts(const QorObject& object); // such an item, but no tool
bool carriesItems(const QorObject& object);  // a shelf, or a bay with its pegs
bool isPutIntoBay(const QorObject& object);  // a shelf or an item

// A tag on the products, not one of them.
bool isLabel(const QorObject& object);

// A product without a model of its own, which is always drawn as a box with its name.
bool comesAsBox(const QorObject& item);

// How many products or testers stand in an element.
int countProducts(const QorObject& element);
// The name of the product, tester or tool that an element is made of.
Str itemNameInside(QorObject& object);

// A model of a whole bay, whose properties describe what has to be built for it.
bool isCustomBay(const QorObject& item);

// What a catalogue has, a product, a tester or a tool, cannot stand on a shelf as it is: it is wrapped into
// an element with the hooks to hang by. Of a column that belongs to another model, the universe gets one like
// it, to be filled and turned. Anything else comes back as it was.
QorObject& makeProductColumn(QorObject& item, QorUniverse& universe, const ToolCatalogue& catalogue);

constexpr float ProductGap = 0.5f; // between two that stand behind each other

// Fills a column with so many products, one behind the other, the first one at its front.
void layOutProducts(QorObject& column, QorObject& product, int count);
// Whether its first product still stands as it would now: products become larger, and columns are turned.
bool isLaidOut(const QorObject& column);
// The hooks on the top and under the bottom of a column, for others that can be stacked, too.
void addStackHooks(QorObject& column);
// What a column hangs by, and what can stand on it, follows from the products that it holds.
void placeColumnHooks(QorObject& column);
// Where the columns to the left and to the right snap.
void setColumnHotSpots(QorObject& column);
// Turns the products of a column, seen from the front. False when it has no properties to remember that.
bool rollBy(QorObject& column, float angle);

struct ProductTexts {
    Str reference, brand, brandLine, name;
    bool operator==(const ProductTexts&) const = default;
};
// The property string of a product that the program draws itself, as a box.
Str makeProductProperties(std::string_view type, const ProductTexts& texts, Color24 color);
// White when the object has no "color".
Color24 getProductColor(const QorObject& product);

} // namespace qorin
