#include "core/list_positions.h"

#include "core/list.h"

#include <bit>

namespace qorin {

namespace {

std::size_t lowestBit(std::size_t i) { return i & (~i + 1); }

} // namespace

bool ListPositions::contains(const Node& node) const
{
    return node.place_ < places_.size() && places_[node.place_] == &node;
}

std::size_t ListPositions::of(const Node& node) const
{
    std::size_t position = 0;
    for (std::size_t i = node.place_ + 1; i > 0; i -= lowestBit(i))
        position += counts_[i];
    return position;
}

Node* ListPositions::at(std::size_t position) const
{
    // As far to the right as fewer nodes than `position` have been passed.
    std::size_t place = 0;
    for (std::size_t step = std::bit_floor(places_.size()); step > 0; step /= 2)
        if (place + step <= places_.size() && counts_[place + step] < position) {
            place += step;
            position -= counts_[place];
        }
    return places_[place];
}

void ListPositions::append(Node& node)
{
    node.place_ = places_.size();
    places_.push_back(&node);
    ++count_;
    const std::size_t last = places_.size();
    std::uint32_t count = 1;
    for (std::size_t i = last - 1; i > last - lowestBit(last); i -= lowestBit(i))
        count += counts_[i];
    counts_.push_back(count);
}

void ListPositions::remove(const Node& node)
{
    places_[node.place_] = nullptr;
    --count_;
    for (std::size_t i = node.place_ + 1; i < counts_.size(); i += lowestBit(i))
        --counts_[i];
    dropLastGaps();
    // With more gaps than nodes it is cheaper to begin anew.
    if (places_.size() > 2 * count_)
        clear();
}

void ListPositions::cutAt(const Node& node)
{
    count_ = of(node) - 1;
    places_.resize(node.place_);
    dropLastGaps();
}

void ListPositions::clear()
{
    places_.clear();
    counts_.resize(1);
    count_ = 0;
}

void ListPositions::dropLastGaps()
{
    while (!places_.empty() && !places_.back())
        places_.pop_back();
    counts_.resize(places_.size() + 1);
}

} // namespace qorin
