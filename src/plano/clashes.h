// Which parts of a planogram stand in each other, as no shop can have them. Files can, and what is so may
// stay: as deep as before, and no deeper.
#pragma once

#include "plano/working_sets.h"

#include <map>
#include <utility>
#include <vector>

namespace qorin {

using Clashes = std::map<std::pair<const SO*, const SO*>, float>; // how deep

bool areKnown(const Clashes& clashes, const Clashes& before);

// Of a shelf with all that stands on it. A bay does not count as in the way of its own one.
Clashes findClashes(const SO& shelf);
// A board that is tilted goes into others and into tall products, as one would drop that there.
void forgiveTilt(Clashes& clashes);
// A tall product may reach through a board above it, however thick that becomes.
void forgiveReach(Clashes& clashes, const Clashes& before);

// Things, and the box around them all.
struct Group {
    void add(const SO& part);

    std::vector<const SO*> parts;
    Box3 around;
};

// A bay as it is turned, and its products.
struct StandingBay {
    explicit StandingBay(SO& bay);

    SO* bay;
    Box3 box; // without the products
    Group products, boards;
    Group onPegs; // of the products: they reach into no board, as tall ones on shelves may
    Box3 around;  // of all these
};

Clashes findClashes(const StandingBay& bay, const StandingBay& other);
Clashes findBaysInEachOther(const QorObject& planogram, PartsUntil known = PartsUntil::theEnd());

} // namespace qorin
