// A file on its way from a server, while the program goes on.
//
// A server is first asked for one file, and once it has answered for several at a time. One that cannot be
// reached or keeps silent is asked once: all that is waiting for it then has to do with what is in the cache,
// since each further try would take as long as the first.
#pragma once

#include "core/str.h"

#include <future>
#include <memory>
#include <optional>

namespace qorin {

class BackgroundDownload {
public:
    explicit BackgroundDownload(const Str& address);

    // Abandons the transfer, and does not wait for its end.
    ~BackgroundDownload();

    struct Result {
        Str file;    // its name in the cache; empty when it cannot be had
        Str failure; // of the transfer; the cache may have the file all the same
    };

    // Nothing while the file is on its way; then, once, what has become of it. The players are woken when it
    // is time to ask.
    std::optional<Result> take();

private:
    class Transfer;
    class Servers;

    const std::shared_ptr<Transfer> transfer_;
    std::future<Result> result_;
};

} // namespace qorin
