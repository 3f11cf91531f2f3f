// Which parts of a planogram an operation works on, and in which order. Of two in the same place, the one
// that came later is first. The lists must not outlive a change that removes instances.
#pragma once

#include "scene/element_kinds.h"
#include "scene/qor_object.h"

#include <cstdint>
#include <limits>
#include <vector>

namespace qorin {

using WorkSOs = std::vector<SO*>;

// From left to right. Those that stand free, outside the row, can be left out.
enum class Bays { All, InRow };
WorkSOs baysOf(const QorObject& planogram, Bays which = Bays::All);
bool standsFree(const SO& bay);

// What hangs on a bay, the highest first; its base is the last of the shelves.
WorkSOs shelvesOf(const SO& bay);
WorkSOs toolsOf(const SO& bay);
WorkSOs hookedColumnsOf(const SO& bay);
WorkSOs hookedOfKind(const SO& parent, ElementKind kind);

// All that hangs on something, from left to right as one sees it who stands before that, and behind each what
// hangs on that in turn.
WorkSOs hookedItemsOf(const SO& parent);
// The products, testers and columns of these among all that hangs on something.
WorkSOs hookedProductsOf(const SO& parent);
// Something with all that hangs on it: itself first, and the rest in no order, which costs less than to sort.
WorkSOs withHookedItems(SO& parent);

// Those that are there from the first to a moment. Who comes later has a higher identity.
class PartsUntil {
public:
    static PartsUntil now() { return PartsUntil(RecordedItem::drawIdentity()); }
    static PartsUntil theEnd() { return PartsUntil(std::numeric_limits<std::uint64_t>::max()); }

    bool include(const SO& part) const { return part.getIdentity() < end_; }
    WorkSOs takeOthers(QorObject& planogram) const; // the latest first

private:
    explicit PartsUntil(std::uint64_t end) : end_(end) {}
    std::uint64_t end_;
};

// What is selected is in the user's hand, with all that hangs on it.
bool isInHand(const SO& instance);

// The product columns of a planogram, from left to right. Some of them cost less to sort than all.
WorkSOs productColumnsOf(const QorObject& planogram, bool (*isWanted)(SO& column) = nullptr);

// A bay with its shelves, base and sides, in the scene or in a frame to which a matrix leads from there.
Box3 computeBayBox(const SO& bay, const Mat4& toFrame = {});
// What hangs on it directly, in the same way.
Box3 hookedItemsBox(const SO& parent, const Mat4& toFrame = {});

} // namespace qorin
