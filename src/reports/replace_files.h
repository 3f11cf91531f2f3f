// What writes several files after the user has named one, or only their folder, asks him once about all that
// it would replace.
#pragma once

#include "core/str.h"

#include <vector>

namespace qorin {

class IQorinApplication;

// True when none of these files is there, or the user gives them up. The host's event loop may run meanwhile.
bool mayReplaceFiles(IQorinApplication& player, const std::vector<Str>& paths);

} // namespace qorin
