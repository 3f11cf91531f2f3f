// Builds bays and shelves from their measures. All lengths are millimetres.
#pragma once

#include "core/str.h"
#include "core/vect_math.h"

#include <optional>
#include <vector>

namespace qorin {

class QorObject;
class QorUniverse;
class SO;

struct BayDesign {
    float bayWidth = 1000, bayDepth = 400;
    float productsFrontMargin = 60; // how far behind the front edge products stand
    float baseHeight = 100, baseDepth = 400;
    float topHeight = 200; // of the back panel above the highest shelf
    float shelfHeight = 10;
    float deltaShelfHeight = 200; // free between two shelves
    float pegsDepth = 400;
    float bayBackDepth = 10, bayBackHorizMargins = -5; // the back passes the shelves on each side
    float lateralSidesThickness = 10;
    float showcaseHeight = 1000, showcaseFrontMargin = 0;
    int nrOfShelves = 4; // with the base
    Vect3 bayCol, shelvesCol{1, 1, 1};
    bool transparentShelves = false;
    bool base = true, backPanel = true, lateralSides = false;
    bool showcase = false; // of glass, on the base
    Str bayName;

    // Where shelves differ: from the lowest to the highest, and as many as there are without the base.
    struct Shelf {
        float top, depth, length, backMargin;
    };
    std::vector<Shelf> shelves;
    bool hideShelves = false;

    int countShelvesAboveBase() const { return base ? nrOfShelves - 1 : nrOfShelves; }
    float totalWidth() const;
    float totalHeight() const; // with its showcase
};

// Adds a bay behind the last one. The model, when there is one, hangs on it in place of visible shelves.
void makeBay(QorObject& planogram, const BayDesign& design, QorObject* model = nullptr);

// What is to be different on a shelf. Without a position its underside stays where it is.
struct ShelfChange {
    std::optional<float> width = {}, depth = {}, thickness = {};
    std::optional<float> frontMargin = {}, distanceFromBack = {}, lateralOffset = {};
    std::optional<Vect3> position = {};
    std::optional<int> maxFacings = {}; // negative for no limit
};

// What stands on the shelf stays there. Nothing happens, and the answer is false, when it has no room there
// any more, and when the shelf hangs on no bay.
bool rebuildShelf(SO& shelf, const ShelfChange& change);

} // namespace qorin
