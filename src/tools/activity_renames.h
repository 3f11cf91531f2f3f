// Hosts choose mouse tools by names from before the tools' classes had theirs. Both directions are unique.
#pragma once

#include "core/str.h"

namespace qorin {

// The class of a tool. Any other name comes back in square brackets, which no class has, so that nothing but
// these names selects a tool; the empty one stays empty.
Str activityClass(std::string_view formerName);

// Empty for a class without such a name.
Str formerActivityName(std::string_view activityClass);

} // namespace qorin
