// What writes several files after the user has named one, or only their folder, tells him when that will not
// do, and asks him once about all that it would replace.
#pragma once

#include "core/str.h"

#include <optional>
#include <vector>

namespace qorin {

class IQorinApplication;

// The folder that the planner has chosen for pictures. Nothing where he has chosen none, or had to be told
// that it is not there or takes no files.
std::optional<Str> findPicturesFolder(IQorinApplication& player);

// True when none of these files is there, or the user gives them up. The host's event loop may run meanwhile.
bool mayReplaceFiles(IQorinApplication& player, const std::vector<Str>& paths);

} // namespace qorin
