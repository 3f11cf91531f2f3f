// The names of classes, as people write them.
#pragma once

#include "core/str.h"

#include <typeinfo>

namespace qorin {

// "Ref<TextElt>": without the namespaces of this system.
Str className(const std::type_info& type);

} // namespace qorin
