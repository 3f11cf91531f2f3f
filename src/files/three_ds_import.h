// Makes a scene of a 3DS file: its meshes with their materials and pictures, lights, background, hierarchy
// and keyframes.
#pragma once

#include "core/str.h"

#include <memory>

namespace qorin {

class QorUniverse;
class ThreeDSImportOptions;

// The object that holds all others gets this name. The pictures are looked for from the folder on. What
// cannot be used is left out. Null when this is no such file, or one that shows more than anybody can draw.
std::unique_ptr<QorUniverse> read3DS(std::string_view file, std::string_view name, std::string_view folder,
                                     const ThreeDSImportOptions& options);

// Whether a file begins like one.
bool is3DS(std::string_view file);

// Whether the end of such a file is missing.
bool isCut3DS(std::string_view file);

} // namespace qorin
