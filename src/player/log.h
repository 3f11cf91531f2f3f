// The error log of a player: the first reports in full, and the number of all later ones. A host that repeats
// a wrong statement for days fills no memory. No address in there tells its user.
#pragma once

#include "core/str.h"

#include <cstdint>
#include <vector>

namespace qorin {

class Log {
public:
    void add(std::string_view line);

    bool isEmpty() const { return lines_.empty(); }

    // A line for each report, then how many more there were.
    Str text() const;

private:
    std::vector<Str> lines_;
    std::int64_t count_ = 0; // a host that runs for weeks comes beyond 32 bits
};

} // namespace qorin
