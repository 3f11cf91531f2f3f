// A file on its way from a server or a slow disk, while the program goes on. All that comes in the background
// comes this way, so that nothing is under way any more when the process ends.
//
// A server is first asked for one file, and once it has answered for several at a time. What it hangs up on,
// or has no time for, is asked for once more after all others, if the cache has nothing of it. When it cannot
// be reached, all that is waiting for it has to do with what is in the cache, since each further try would
// take as long as the first. So it is, too, where no thread can be started.
#pragma once

#include "os/download.h"

#include <cstdint>
#include <future>
#include <memory>
#include <optional>

namespace qorin {

class BackgroundDownload {
public:
    // What the window stands still for overtakes what the user waits for, and that what only makes a scene
    // complete.
    enum Place { First, InFront, AtTheEnd };
    // The file is read by the thread that has fetched it, perhaps more than once: see FileReader.
    explicit BackgroundDownload(const Str& address, Place inTheQueue = AtTheEnd, FileReader read = {});

    // Abandons the transfer and the work, and does not wait for their end.
    ~BackgroundDownload();

    // Nothing while the file is on its way; then, once, what has become of it. The players are woken when it
    // is time to ask.
    std::optional<Download> take();

    // How much has come, from 0 to 1; -1 while nobody knows.
    float getProgress() const;

    // The bytes that have come, for whoever gives up on a server that is too slow.
    std::uint64_t getReceived() const;

private:
    class Transfer;
    class Servers;

    const std::shared_ptr<Transfer> transfer_;
    std::future<Download> result_;
};

} // namespace qorin
