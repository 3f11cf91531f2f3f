// What an address is made of, such as http://anna:secret@server/goods/chair.qmo?version=2. All that looks
// into one does it here. It is no path: a "%20" in it is a blank, what follows a "?" belongs to no folder,
// and a user's password must not get about.
#pragma once

#include "core/str.h"

namespace qorin {

// Whether the text has a scheme, like http://server/chair.qmo: something to download.
bool isAddress(std::string_view text);

// http://server of http://server/chair.qmo, and nothing of a path.
Str serverOf(std::string_view address);

// The address as a file may have it, and anybody else who is not to know the user's name and password.
Str withoutUser(Str address);

// The same for all addresses in a text, such as a statement, and for what becomes of one that was taken for a
// path.
Str withoutUsers(std::string_view text);

// Up to the "?" or "#". A path may have these in its names, and stays as it is.
std::string_view withoutQuery(std::string_view place);

// What a file is called, as a part of its address, and the way back: "Nr%20%235.png" and "Nr #5.png". Folders
// may stand before it.
Str escaped(std::string_view name);
Str unescaped(std::string_view part);

// One text for all addresses by which a server is asked for the same.
Str inOneSpelling(Str address);

// The file that an address like file:///models/chair.qmo names on this machine, which can be read where it
// lies. Empty for all other addresses.
Str fileOfAddress(std::string_view address);

} // namespace qorin
