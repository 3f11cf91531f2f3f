// The models inside one that is opened in the background. Reading does not wait for them: it does without
// those that are not there yet, and is done again when they are.
//
//     ModelDownloads inside;
//     ...                                            // in each tick:
//     inside.takeArrivals();
//     if (inside.areComplete()) {
//         auto shop = openModelFile(path, places, {}, &inside);
//         if (inside.areComplete())                  // else they are on their way now
//             show(std::move(shop));
//     }
#pragma once

#include "os/background_download.h"

#include <map>

namespace qorin {

class ModelDownloads {
public:
    // The name of the file in the cache. Empty when it cannot be had, and while it is on its way, which this
    // begins. The base address is that of os/download.h.
    Str find(const Str& address, const Str& base);

    void takeArrivals();
    bool areComplete() const { return underWay_.empty(); }

private:
    std::map<Str, BackgroundDownload> underWay_; // by address
    std::map<Str, Str> files_;                   // those that have come; empty for one that cannot be had
};

} // namespace qorin
