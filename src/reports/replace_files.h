// What writes several files after the user has named one, or only their folder, tells him when that will not
// do, and asks him once about all that it would replace.
#pragma once

#include "core/str.h"

#include <vector>

namespace qorin {

class IQorinApplication;

// False when the user had to be told that the folder is not there, or takes no files.
bool mayWriteInto(IQorinApplication& player, const Str& folder);

// True when none of these files is there, or the user gives them up. The host's event loop may run meanwhile.
bool mayReplaceFiles(IQorinApplication& player, const std::vector<Str>& paths);

} // namespace qorin
