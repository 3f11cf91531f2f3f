// Where a model finds those that are inside it. A folder alone will do.
#pragma once

#include "core/str.h"

#include <utility>

namespace qorin {

struct ModelPlaces {
    ModelPlaces(Str start = {}) : folder(std::move(start)) {}

    Str folder; // from which relative names start; it may be an address

    // Behind which they are now, whatever folders their names tell: see addressToFetch.
    Str forcedRemotePath;

    // Some databases have no "+" in their names of files.
    bool hasUnderscoresForPlus = false;

    // The address of the folder may tell a user and a password. No file gets them from there, and whoever
    // reads a place out of a file needs them again.
    Str withUser(const Str& place) const;
    Str withoutUser(const Str& place) const;
};

} // namespace qorin
