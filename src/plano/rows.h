// Where things can be along the shelves of a planogram, and on pegs along the backs of its bays. Shelves that
// join at one height are one row.
#pragma once

#include "plano/pile.h"

#include <optional>

namespace qorin {

class Rows {
public:
    Rows(const QorObject& planogram, const Outlook& outlook) : planogram_(planogram), outlook_(outlook) {}

    void addShelf(SO& shelf);
    void addBack(SO& bay) { add(bay, false); }
    void addFixedProduct(const SO& product) { fixed_.push_back(outlook_.boxOf(product)); }

    Range rowOf(const Pile& pile) const; // from end to end
    Range roomFor(const Pile& pile) const;
    // For one who makes room for others: nobody pushes him into a board, though the user may put him there.
    Range roomToGive(const Pile& pile) const;

    // Whoever was pushed over the end of his shelf stands on the next one of the row.
    void hangOnShelfBelow(const Pile& pile) const;

    bool hasFixedProductIn(const Pile& pile) const;
    // How far it grows through boards, but for the one below it. What hangs on pegs must not reach into any.
    float growthOf(const Pile& pile) const;

private:
    struct Shelf {
        SO* instance;
        Box3 box;
        Vect3 up;                              // away from its upper side
        float height;                          // of that, along `up`
        float frontLine;                       // on which products stand
        bool isLimited;                        // in how many products it takes
        mutable std::optional<Range> row = {}; // once somebody has asked for it

        bool holds(float place) const { return box.min.y <= place && place <= box.max.y; }
        // So that they can be parts of one row: nobody who stands on one hangs in the air before the other.
        bool joins(const Shelf& other) const;
    };

    void add(SO& instance, bool isLimited);
    const Shelf* findShelf(const SO* instance) const;
    Range rowOf(const Shelf& shelf) const;
    Range lengthOfShelves() const;
    static void endBefore(Range& room, const Box3& obstacle, const Pile& pile);

    const QorObject& planogram_;
    const Outlook& outlook_;
    std::vector<Shelf> shelves_;
    std::vector<const SO*> turnedShelves_; // of bays turned otherwise, in no row of these
    std::vector<Box3> fixed_;
};

} // namespace qorin
