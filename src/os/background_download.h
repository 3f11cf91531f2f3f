// A file on its way from a server or a slow disk, while the program goes on. All that comes in the background
// comes this way, so that nothing is under way any more when the process ends. A file of this machine stays
// where it is: it only gets its `work`.
//
// A server is first asked for one file, and once it has answered for several at a time. One that cannot be
// reached or keeps silent is asked once: all that is waiting for it then has to do with what is in the cache,
// since each further try would take as long as the first. So it is, too, where no thread can be started.
#pragma once

#include "core/str.h"

#include <cstdint>
#include <functional>
#include <future>
#include <memory>
#include <optional>

namespace qorin {

class BackgroundDownload {
public:
    // What the user waits for overtakes what only makes a scene complete.
    enum Place { InFront, AtTheEnd };
    // What the file still needs is done by the thread that has fetched it. It throws what is wrong with the
    // file, which may be a page that asks for a login. What the cache had before counts then, and after that
    // the file cannot be had.
    using Work = std::function<void(const Str& file)>;
    explicit BackgroundDownload(const Str& address, Place inTheQueue = AtTheEnd, Work work = {});

    // Abandons the transfer and the work, and does not wait for their end.
    ~BackgroundDownload();

    struct Result {
        Str file;    // its name in the cache; empty when it cannot be had
        Str place;   // where it lies, with others beside it: a server may have sent us elsewhere for it
        Str failure; // the cache may have the file all the same
    };

    // Nothing while the file is on its way; then, once, what has become of it. The players are woken when it
    // is time to ask.
    std::optional<Result> take();

    // How much has come, from 0 to 1; -1 while nobody knows.
    float getProgress() const;

    // The bytes that have come, for whoever gives up on a server that is too slow.
    std::uint64_t getReceived() const;

private:
    class Transfer;
    class Servers;

    const std::shared_ptr<Transfer> transfer_;
    std::future<Result> result_;
};

} // namespace qorin
