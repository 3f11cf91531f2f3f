// Finds out which block of a drawing shows which others.
#pragma once

#include "files/dxf_records.h"

namespace qorin {

// Gives each insert its block, and removes those that show nothing: their block is not there, is empty, or
// holds the very block that they are in. Answers the blocks, each after all that it shows.
std::vector<DXFBlock*> linkBlocks(DXFDrawing& drawing);

} // namespace qorin
