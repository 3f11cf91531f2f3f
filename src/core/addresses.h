// What an address is made of, such as http://anna:secret@server/goods/chair.qmo?version=2. All that looks
// into one does it here, since it is no path: its marks have meanings of their own.
#pragma once

#include "core/str.h"

namespace qorin {

// Whether the text has a scheme, like http://server/chair.qmo: something to download.
bool isAddress(std::string_view text);

// http://server of http://server/chair.qmo, and nothing of a path.
Str serverOf(std::string_view address);

// The address as others may see it, in a file or a log: some hold a user's name and password.
Str withoutUser(Str address);

// The same for all addresses in a text, such as a statement.
Str withoutUsers(Str text);

// The file that an address like file:///models/chair.qmo names on this machine, which can be read where it
// lies. Empty for all other addresses.
Str fileOfAddress(std::string_view address);

} // namespace qorin
