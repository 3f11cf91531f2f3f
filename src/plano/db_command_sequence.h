// Statements for the host's database. They go to the host in batches, as events, and a new batch goes only
// after the host has acknowledged the one before.
#pragma once

#include "core/str.h"

#include <deque>
#include <optional>

namespace qorin {

struct DBCommand {
    Str statement;
    Str status; // what is known to be stored once the statement has run
};

class DBCommandSequence {
public:
    // False for a statement that the host would cut in two: it splits a batch at every "@@".
    [[nodiscard]] bool append(std::string_view statement, std::string_view status = {});

    // A line for the host's table of generator commands.
    [[nodiscard]] bool appendGenCommand(std::string_view name, std::string_view arguments,
                                        std::string_view status);

    // The text of the next batch; nothing while the host still works on one, or when no statement waits.
    std::optional<Str> takeBatch();
    void acknowledge() { inFlight_ = false; }

    std::size_t countWaiting() const { return commands_.size(); }
    // Of the last statement that the host works on; empty when it has nothing to do.
    const Str& getStatus() const { return status_; }

private:
    std::deque<DBCommand> commands_;
    Str status_;
    bool inFlight_ = false;
};

} // namespace qorin
