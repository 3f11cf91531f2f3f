// Tells which files lie on the same disk, shared drive or stick, so that those of a slow one do not hold up
// the others.
#pragma once

#include "core/str.h"

namespace qorin {

// The folder where the disk begins. No disk is asked, since it may be the one that does not answer.
Str diskOf(std::string_view path);

} // namespace qorin
