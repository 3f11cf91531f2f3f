// A text file that shows a host's developer what happens in the players: statements, their results, events
// and reports, in their order. Without a path it is nothing, and a file that cannot be written is left out in
// silence: a trace must never disturb what it watches.
#pragma once

#include "core/str.h"

#include <fstream>

namespace qorin {

class TraceFile {
public:
    // All of a process share a file: the first one begins it anew, the others add to it. Make them on the
    // user-interface thread.
    explicit TraceFile(const Str& path);

    bool isOn() const { return file_.is_open(); }

    // The line is in the file when this returns, also when the process dies right after. No address in there
    // tells its user.
    void write(std::string_view line);

private:
    std::ofstream file_;
};

} // namespace qorin
