#include "player/model_files.h"

#include "scene/qor_universe.h"

namespace qorin {

std::unique_ptr<QorUniverse> readModelFile(const Str& /*path*/) { return nullptr; }
std::unique_ptr<QorUniverse> readModelText(std::string_view /*base64*/) { return nullptr; }

} // namespace qorin
