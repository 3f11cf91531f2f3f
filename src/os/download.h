// Fetches a file into the user's cache, so that models, pictures and videos from a server are then read like
// any other file.
//
//     const Download wood = downloadToCache("http://server/wood.jpg", nullptr, [&](const Str& file) {
//         picture = readPicture(file);                        // may throw, and then the file is none
//     });
//
// The call blocks. Whoever must not wait has a BackgroundDownload.
#pragma once

#include "core/str.h"

#include <cstdint>
#include <functional>

namespace qorin {

// Watches one download, from the thread that downloads.
class IDownloadClient {
public:
    // Told before each question.
    virtual void receivedSoFar(std::uint64_t /*bytes*/) {}

    // Asked many times a second, also while the server is silent. True ends the download.
    virtual bool isCancelled() { return false; }

    // From 0 to 1; -1 when there is no progress to show, since the size is unknown or the download is over.
    virtual void progress(float fraction) = 0;

protected:
    ~IDownloadClient() = default;
};

// Does what a file is wanted for, or throws what is wrong with it.
using FileReader = std::function<void(const Str& file)>;

// What has kept a file from coming.
enum class Obstacle {
    None,
    NoServer,     // that can be reached. Asking for its other files would only take as long again
    Silence,      // in which the server has kept us waiting
    Delay,        // for which nobody waits who has an older copy. Others may get an answer
    Interruption, // another try may do
    Refusal,      // a clear one: there is no such file, or not for this user
    WrongLogin,   // the same
    Other
};

// Whether the server has not answered at all.
constexpr bool isSilence(Obstacle obstacle)
{
    return obstacle == Obstacle::NoServer || obstacle == Obstacle::Silence;
}

struct Download {
    Str file;    // its name in the cache, which ends like the address's; empty when it cannot be had
    Str place;   // where it lies, with others beside it: a server may have sent us elsewhere for it
    Str failure; // the cache may have the file all the same; empty when the download was cancelled
    Obstacle obstacle = Obstacle::None;
};

// Fetches the file from there, which never has more than 2 GB, and has it read. One of this machine, by its
// path or as file:///chair.qmo, is read where it lies.
//
// What has come from a server stays for the next time. For some seconds nobody asks for it again, and then
// only whether it has changed. What the cache has counts until somebody could read the next one, and also
// when that does not come, unless the server says clearly that there is none, or none for this user. A server
// that lets us wait for it is not asked about other such files for a while.
//
// Where an address tells a user and a password, the server gets them for all its other files, too, until the
// process ends. Nobody else does.
Download downloadToCache(const Str& address, IDownloadClient* client = nullptr, const FileReader& read = {});

// What the cache has of such a file, for whoever asks no server.
Download findInCache(const Str& address, const FileReader& read = {});

} // namespace qorin
