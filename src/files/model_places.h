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
};

} // namespace qorin
