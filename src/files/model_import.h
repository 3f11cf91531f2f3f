// Opens models that other programs have made: DXF drawings and 3DS meshes. The end of the name says which it
// is.
//
//     const auto plan = importModelFile("/drawings/plan.dxf", player.threeDSImport, player.dxfImport);
//
// The pictures that a model names are looked for from its own folder on. What has been downloaded has its
// name and its folder from the address, the `origin`. Null when the file has another ending, is none of
// these, or breaks off before there is anything to see. Never throws.
#pragma once

#include "core/str.h"

#include <memory>

namespace qorin {

class DXFImportOptions;
class QorUniverse;
class ThreeDSImportOptions;

std::unique_ptr<QorUniverse> importModelFile(const Str& path, const ThreeDSImportOptions& threeDSOptions,
                                             const DXFImportOptions& dxfOptions,
                                             std::string_view origin = {});

} // namespace qorin
