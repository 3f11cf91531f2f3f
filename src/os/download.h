// Fetches a file into the user's cache, so that models, pictures and videos from a server are then read like
// any other file.
//
// The call blocks. Whoever must not wait runs it in a thread of its own, and stops it through the client.
#pragma once

#include "core/str.h"

#include <cstdint>

namespace qorin {

// Watches one download, from the thread that downloads.
class IDownloadClient {
public:
    // Told before each question, for whoever gives up on a server that is too slow.
    virtual void receivedSoFar(std::uint64_t /*bytes*/) {}

    // Asked many times a second, also while the server is silent. True ends the download.
    virtual bool isCancelled() { return false; }

    // From 0 to 1; -1 when there is no progress to show, since the size is unknown or the download is over.
    virtual void progress(float fraction) = 0;

    // The file cannot be had; a download that was cancelled does not say so. Where no server answers, asking
    // for its other files would only take as long again. True when the client sees to the failure, which goes
    // to the trace otherwise.
    virtual bool failed(const Str& /*reason*/, bool /*serverAnswers*/) { return false; }

protected:
    ~IDownloadClient() = default;
};

// The address as a log may show it: some hold a user's name and password.
Str withoutUser(Str address);

// http://server of http://server/chair.qmo.
Str serverOf(const Str& address);

// Sets up what downloads stand on, which the first of them would do otherwise. It is taken down when the
// process ends, after what was made later.
void prepareDownloads();

// Whether a file has to be fetched before it can be read: it has an address, or there is a base address.
bool needsDownload(const Str& path, const Str& base);

// With a base address, the file is looked for under its bare name behind that base, unless it lies in a
// folder directly below one called "zprops".
Str addressToFetch(const Str& url, const Str& base);

// Fetches the file from there. The address may be http, https, file or a plain path of this machine.
//
// True when the file is there, which never has more than 2 GB; `cacheFile` is then its name, which ends like
// the address's, and empty otherwise. The same address always gets the same name, so that the cache holds
// each file once.
//
// What has come from a server stays for the next time. For some seconds nobody asks for it again, and then
// only whether it has changed. When the server keeps silent, what the cache has is used, and the failure is
// told all the same.
bool downloadToCache(IDownloadClient* client, const Str& url, const Str& base, Str& cacheFile);

// What the cache has of such a file, for whoever knows that the server keeps silent. Empty when that is
// nothing.
Str findInCache(const Str& url, const Str& base);

// The file that an address like file:///models/chair.qmo names on this machine, which can be read where it
// lies. Empty for all other addresses.
Str fileOfAddress(const Str& address);

} // namespace qorin
