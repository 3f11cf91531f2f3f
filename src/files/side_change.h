// A change that is none of the user's steps, and that stays when he takes back those before it: the boxes
// and labels of a schematic view, which would be made again at once. So the snapshots from before get it,
// too, as if it had always been there.
//
//     SideChange change(before, after);
//     latest = change.addTo(latest);
//     oneBeforeThat = change.addTo(oneBeforeThat);
#pragma once

#include "files/scene_record.h"

#include <span>
#include <unordered_map>
#include <unordered_set>
#include <vector>

namespace qorin {

class SideChange {
public:
    SideChange(const Pieces& before, const Pieces& after);

    // From the latest snapshot to the oldest: each costs what differs from the last one.
    Pieces addTo(const Pieces& snapshot);

private:
    using Identities = std::unordered_set<std::uint64_t>;
    using Lists = std::unordered_map<std::uint64_t, std::vector<std::uint64_t>>;
    static std::span<const std::uint64_t> listIn(const Lists& lists, std::uint64_t identity);
    bool hasRemoved(std::uint64_t identity) const { return start_.find(identity) && !end_.find(identity); }
    void findHolders(std::uint64_t identity, Identities& holders, Identities& seen) const;
    void leaveOut(std::uint64_t identity, Pieces& pieces) const;
    void keep(std::uint64_t identity, const Pieces& snapshot, Pieces& pieces, Identities& kept) const;

    // The last snapshot, as it was and with the change.
    Pieces before_, after_;

    const Pieces start_, end_;
    Lists added_, removed_; // instances, by their holder
    Lists users_;           // of each thing, among those that were removed
};

} // namespace qorin
