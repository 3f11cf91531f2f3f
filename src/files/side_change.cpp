#include "files/side_change.h"

namespace qorin {

SideChange::SideChange(const Pieces& before, const Pieces& after)
    : before_(before),
      after_(after),
      start_(before)
{
    Pieces::compare(before, after, [&](std::uint64_t identity, const PieceRef& then, const PieceRef& now) {
        if (!then && now->kind == Piece::Instance)
            added_[now->holder].push_back(identity);
    });
}

Pieces SideChange::addTo(const Pieces& snapshot)
{
    Pieces changed = Pieces::merge(snapshot, before_, after_);
    // What was added to a thing goes with it, and makes way for what stood there in its place.
    Pieces::compare(snapshot, before_,
                    [&](std::uint64_t identity, const PieceRef& own, const PieceRef& next) {
                        if (own && own->kind == Piece::Instance && !next)
                            leaveOutIn(own->holder, changed);
                        else if (!own || !(next == after_.find(identity)))
                            leaveOutIn(identity, changed);
                    });
    before_ = snapshot;
    after_ = changed;
    return changed;
}

void SideChange::leaveOutIn(std::uint64_t holder, Pieces& pieces) const
{
    if (const auto found = added_.find(holder); found != added_.end())
        for (const std::uint64_t instance : found->second)
            leaveOut(instance, pieces);
}

// With all that came for it alone.
void SideChange::leaveOut(std::uint64_t identity, Pieces& pieces) const
{
    const PieceRef piece = pieces.find(identity);
    if (!piece || start_.find(identity))
        return;
    pieces.erase(identity);
    leaveOutIn(identity, pieces);
    for (const std::uint64_t used : piece->getItems())
        leaveOut(used, pieces);
}

} // namespace qorin
