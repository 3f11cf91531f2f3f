// Finds the entries of folders in any letter case.
//
// Reading a large folder takes milliseconds, and a scene may name thousands of pictures in one, all in
// another case or missing. So the folders that were searched last are remembered, until they change.
#pragma once

#include "core/str.h"

namespace qorin {

// The folder's entry whose name differs in letter case only, or nothing. Of several it is the first in byte
// order, since the system lists them in any order. Any thread may ask.
Str entryInOtherCase(const Str& folder, std::string_view name);

} // namespace qorin
