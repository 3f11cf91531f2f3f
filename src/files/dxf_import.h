// Makes a scene of a DXF drawing in its text form.
//
// Every layer gets a colour and a material of its own. Every block, and the drawing itself, becomes an object
// with a mesh for each layer in it, and whatever inserts a block gets an instance of its object. Lines,
// circles and their like become walls along their thickness. Flat ones show only in a plan, which has nothing
// else: there they are thin bars.
#pragma once

#include "core/str.h"

#include <memory>

namespace qorin {

class DXFImportOptions;
class QorUniverse;

// The drawing itself gets this name. What cannot be understood is left out. Null when this is no drawing, or
// one that shows nothing, or more than anybody can draw.
std::unique_ptr<QorUniverse> readDXF(std::string_view drawing, std::string_view name, std::string_view folder,
                                     const DXFImportOptions& options);

// Whether a file may be one, and no page of the web. Many begin with remarks.
bool isDXF(std::string_view file);

// Whether the end of a drawing is missing.
bool isCutDXF(std::string_view drawing);

} // namespace qorin
