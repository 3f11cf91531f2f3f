// Products that reach over an end of their shelf onto the next one. When these come apart, such a product has
// to find room again. One that hangs on two backs always does, and mostly finds it where it is.
#pragma once

#include "core/box3.h"
#include "plano/seating.h"
#include "plano/working_sets.h"

#include <map>

namespace qorin {

// Lost when something has changed already: whoever stands in the air since then has to find room. Chosen anew
// where some find none on their shelves: they may go to others, which takes longer.
enum class Footings { Kept, Lost, ChosenAnew };

// Before a change.
class Overhang {
public:
    explicit Overhang(const QorObject& planogram, Footings footings = Footings::Kept,
                      PartsUntil known = PartsUntil::theEnd());

    // Afterwards. False when somebody has no room.
    bool settle(QorObject& planogram) const;

    // Whether nobody is in the air, so that all may stay when nothing moves.
    static bool carriesAll(const QorObject& planogram);

    // Whether all would stay where they are when shelves come to a place, and nobody else moves.
    static bool allowsShelvesAt(const Box3& place, const QorObject& planogram, PartsUntil known);

private:
    // The shelves that a product touches, as they are seen from there.
    using Footing = std::map<const SO*, Box3>;
    using FootingByProduct = std::map<const SO*, Footing>;
    static FootingByProduct findFootings(const QorObject& planogram, const WorkSOs& products,
                                         PartsUntil known = PartsUntil::theEnd());
    static bool isCarried(const SO& product, const Footing& footing);
    static bool isSame(const Footing& now, const Footing& before);
    bool findRoom(QorObject& planogram, SO& product) const;

    const Footings kind_;
    FootingByProduct footings_;
    Growths growths_;
};

} // namespace qorin
