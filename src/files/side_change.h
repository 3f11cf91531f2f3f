// A change that is none of the user's steps, and that stays when he takes back those before it: the boxes
// and labels of a schematic view, which would be made again at once. So the snapshots from before get it,
// too, as if it had always been there.
//
//     SideChange change(before, after);
//     latest = change.addTo(latest);
//     oneBeforeThat = change.addTo(oneBeforeThat);
#pragma once

#include "files/scene_record.h"

#include <unordered_map>
#include <vector>

namespace qorin {

class SideChange {
public:
    SideChange(const Pieces& before, const Pieces& after);

    // From the latest snapshot to the oldest: each costs what differs from the last one.
    Pieces addTo(const Pieces& snapshot);

private:
    void leaveOutIn(std::uint64_t holder, Pieces& pieces) const;
    void leaveOut(std::uint64_t identity, Pieces& pieces) const;

    // The last snapshot, as it was and with the change.
    Pieces before_, after_;

    const Pieces start_;
    std::unordered_map<std::uint64_t, std::vector<std::uint64_t>> added_; // instances, by their holder
};

} // namespace qorin
