// An item of a planogram with all that stands on it, and companions with theirs: they move as one.
#pragma once

#include "core/range.h"
#include "plano/outlook.h"

#include <algorithm>
#include <span>
#include <vector>

namespace qorin {

enum Side { ToLeft = -1, ToRight = 1 };

constexpr Range merged(const Range& a, const Range& b)
{
    return {std::min(a.low, b.low), std::max(a.high, b.high)};
}

// Whether one of them, pushed along the shelf, would come into the other.
bool isBeside(const Box3& a, const Box3& b);

class Pile {
public:
    Pile(SO& lowest, const Outlook& outlook, std::span<SO* const> companions = {});

    SO& lowest() const { return *lowest_; }
    const Box3& lowestBox() const { return lowestBox_; } // with those of the companions
    float middle() const { return lowestBox().center().y; }
    float middleOf(const SO& item) const { return outlook_->boxOf(item).center().y; }
    Range heights() const; // with the peg that it hangs on, which a flat product is above

    bool overlaps(const Box3& box, float tolerance = TouchTolerance) const;
    bool overlaps(const Pile& other) const;
    bool isBeside(const Box3& box) const;
    // How far it grows through a board. A tall product may reach through the next one, but nobody stands on
    // others there.
    float growthThrough(const Box3& board) const;
    // For a product that looks into another direction: its box in this outlook says too little.
    bool standsIn(const SO& other) const;

    void move(float way);
    // Until it touches the other one.
    void moveBeside(const Pile& other, Side side);

    // On another shelf there is room for more products behind each other, or for less.
    void fillColumns();

    template <class Visit>
    void visitLowest(Visit visit) const
    {
        visit(*lowest_);
        for (SO* const companion : companions_)
            visit(*companion);
    }

private:
    void measure();

    SO* lowest_;
    std::span<SO* const> companions_;
    const Outlook* outlook_;
    std::vector<Box3> boxes_;
    Box3 lowestBox_;
};

} // namespace qorin
