// Collects what a scene can show of a drawing in its text form.
//
// Such a file is a list of pairs, each a line with a group code and one with a value. Code 0 begins something
// new, and the value says what: a line, a block, a section. The pairs up to the next 0 belong to it.
#pragma once

#include "files/dxf_records.h"

#include <optional>

namespace qorin {

// Flat lines, those without a thickness, are there to help in a drawing of solid things, and all that there
// is in a plan.
enum class DXFEntities { Solid, All };

// The drawing itself becomes a block of this name. What is there of a damaged file is taken. Nothing when
// this is no drawing at all.
std::optional<DXFDrawing> readDXFRecords(std::string_view file, std::string_view name, DXFEntities wanted);

} // namespace qorin
