// Opens models that other programs have made: DXF drawings and 3DS meshes. The end of the name says which it
// is.
//
//     const auto plan = importModelFile(*files.find("/drawings/plan.dxf"), threeDSImport, dxfImport);
//
// The pictures that a model names are looked for from its own folder on. Null when the file has another
// ending, is none of these, or breaks off before there is anything to see. Never throws.
#pragma once

#include "files/model_downloads.h"

#include <memory>

namespace qorin {

class DXFImportOptions;
class QorUniverse;
class ThreeDSImportOptions;

std::unique_ptr<QorUniverse> importModelFile(const ModelDownloads::File& file,
                                             const ThreeDSImportOptions& threeDSOptions,
                                             const DXFImportOptions& dxfOptions);

// Whether a file begins like one of these, and not like a page of the web.
bool isForeignModel(std::string_view file);

} // namespace qorin
