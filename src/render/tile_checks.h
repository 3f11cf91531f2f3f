// Whether all tiles are checked while they are drawn, between the stages that they go through. Debug builds
// and tests do so: a fault is told by the stage that has made it, and not by a pixel that differs.
// kernels/check_tile.h has the checks.
#pragma once

namespace qorin {

struct TileChecks {
    static bool areOn; // not inline, since kernels read it
};

// What does not hold, and where. Rows and columns are those of cells.
struct TileFault {
    const char* stage; // that was the last one
    const char* rule;  // that it has broken
    int left, bottom;  // pixel of the picture at which the tile begins
    int row, column;   // -1 where it is about the tile as a whole
};

// Ends the program. What a worker throws would only leave a tile empty.
[[noreturn]] void stopAt(const TileFault& fault);

} // namespace qorin
