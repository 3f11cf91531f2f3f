// What a download has on the disk while it is under way. Servers may send without end, and many at once would
// fill a disk that one alone does not. So all together may have as much as one:
//
//     DiskShare share;
//     while (receive(file) && share.mayHave(file.size()))
//         ...
//
// When they have more, the largest has to end, since it is hardly the fault of the small ones.
#pragma once

#include <algorithm>
#include <cstdint>
#include <limits>
#include <list>
#include <mutex>
#include <numeric>

namespace qorin {

class DiskShare {
public:
    // No reader takes a larger file.
    static constexpr std::int64_t Most = std::numeric_limits<std::int32_t>::max();

    DiskShare() = default;
    ~DiskShare()
    {
        const std::lock_guard lock(mutex_);
        shares_.erase(place_);
    }
    DiskShare(const DiskShare&) = delete;
    DiskShare& operator=(const DiskShare&) = delete;

    // Answers whether it may go on with so many bytes.
    bool mayHave(std::int64_t bytes)
    {
        const std::lock_guard lock(mutex_);
        *place_ = bytes;
        return std::accumulate(shares_.begin(), shares_.end(), std::int64_t{0}) <= Most ||
               *std::ranges::max_element(shares_) > bytes;
    }

private:
    static std::list<std::int64_t>::iterator add()
    {
        const std::lock_guard lock(mutex_);
        return shares_.insert(shares_.end(), 0);
    }

    static inline std::mutex mutex_; // guards the shares
    static inline std::list<std::int64_t> shares_;
    const std::list<std::int64_t>::iterator place_ = add();
};

} // namespace qorin
