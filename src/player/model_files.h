// Where the player gets its models from. No format can be read yet, so there is no model in any file or text.
#pragma once

#include "core/str.h"

#include <memory>

namespace qorin {

class QorUniverse;

// Null when there is no model.
std::unique_ptr<QorUniverse> readModelFile(const Str& path);
std::unique_ptr<QorUniverse> readModelText(std::string_view base64);

} // namespace qorin
