#include "files/side_change.h"

namespace qorin {

SideChange::SideChange(const Pieces& before, const Pieces& after)
    : before_(before),
      after_(after),
      start_(before),
      end_(after)
{
    Pieces::compare(before, after, [&](std::uint64_t identity, const PieceRef& then, const PieceRef& now) {
        if (!then && now->kind == Piece::Instance)
            added_[now->holder].push_back(identity);
        if (now)
            return;
        if (then->kind == Piece::Instance)
            removed_[then->holder].push_back(identity);
        for (const std::uint64_t used : then->getItems())
            users_[used].push_back(identity);
    });
}

Pieces SideChange::addTo(const Pieces& snapshot)
{
    Pieces changed = Pieces::merge(snapshot, before_, after_);
    // A thing in which something else was then stays as it was: half of a change is of no use.
    Identities others, seen, kept;
    Pieces::compare(snapshot, before_,
                    [&](std::uint64_t identity, const PieceRef& own, const PieceRef& next) {
                        if (!own || (next && !(next == after_.find(identity))))
                            others.insert(identity);
                        if (!own)
                            return;
                        if (own->kind == Piece::Instance && !next && removed_.contains(own->holder))
                            others.insert(own->holder);
                        if (hasRemoved(identity))
                            findHolders(identity, others, seen);
                        for (const std::uint64_t used : own->getItems())
                            keep(used, snapshot, changed, kept);
                    });
    for (const std::uint64_t holder : others) {
        for (const std::uint64_t instance : listIn(added_, holder))
            leaveOut(instance, changed);
        for (const std::uint64_t instance : listIn(removed_, holder))
            keep(instance, snapshot, changed, kept);
    }
    before_ = snapshot;
    after_ = changed;
    return changed;
}

std::span<const std::uint64_t> SideChange::listIn(const Lists& lists, std::uint64_t identity)
{
    const auto found = lists.find(identity);
    return found == lists.end() ? std::span<const std::uint64_t>() : found->second;
}

// The things from which it was removed, alone or with others.
void SideChange::findHolders(std::uint64_t identity, Identities& holders, Identities& seen) const
{
    if (!seen.insert(identity).second)
        return;
    const PieceRef& piece = start_.find(identity);
    if (piece->kind != Piece::Instance) {
        for (const std::uint64_t user : listIn(users_, identity))
            findHolders(user, holders, seen);
    } else if (hasRemoved(piece->holder)) {
        findHolders(piece->holder, holders, seen);
    } else {
        holders.insert(piece->holder);
    }
}

// With all that came for it alone.
void SideChange::leaveOut(std::uint64_t identity, Pieces& pieces) const
{
    const PieceRef piece = pieces.find(identity);
    if (!piece || start_.find(identity))
        return;
    pieces.erase(identity);
    for (const std::uint64_t instance : listIn(added_, identity))
        leaveOut(instance, pieces);
    for (const std::uint64_t used : piece->getItems())
        leaveOut(used, pieces);
}

// With all that was removed along with it.
void SideChange::keep(std::uint64_t identity, const Pieces& snapshot, Pieces& pieces, Identities& kept) const
{
    const PieceRef& piece = snapshot.find(identity);
    const bool isThere = bool(pieces.find(identity));
    if (!piece || (isThere && !hasRemoved(identity)) || !kept.insert(identity).second)
        return;
    if (!isThere)
        pieces.set(identity, piece);
    for (const std::uint64_t instance : listIn(removed_, identity))
        keep(instance, snapshot, pieces, kept);
    for (const std::uint64_t used : piece->getItems())
        keep(used, snapshot, pieces, kept);
}

} // namespace qorin
