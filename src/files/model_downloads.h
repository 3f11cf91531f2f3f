// The files of a model that is opened in the background: its own, and those of the models inside it. Reading
// does not wait for these: it does without those that are not there yet, and is done again when they are.
//
//     ModelDownloads files;
//     ...                                            // in each tick:
//     files.takeArrivals();
//     if (files.areComplete()) {
//         auto shop = openModelFile(files.find(address, {}), places, address, &files);
//         if (files.areComplete())                   // else there are more, which are on their way now
//             show(std::move(shop));
//     }
#pragma once

#include "os/background_download.h"

#include <map>

namespace qorin {

class ModelDownloads {
public:
    // The name of the file in the cache. Empty when it cannot be had, and while it is on its way, which this
    // begins. See addressToFetch for the base address.
    Str find(const Str& address, const Str& base);

    void takeArrivals();
    bool areComplete() const { return underWay_.empty(); }

    // How much has come of the file that is furthest behind, from 0 to 1; -1 while nobody knows.
    float getProgress() const;

private:
    std::map<Str, BackgroundDownload> underWay_; // by address
    std::map<Str, Str> files_;                   // those that have come; empty for one that cannot be had
};

} // namespace qorin
