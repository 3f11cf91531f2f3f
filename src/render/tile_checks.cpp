#include "render/tile_checks.h"

#include <cstdio>
#include <cstdlib>

namespace qorin {

bool TileChecks::areOn =
#ifdef NDEBUG
    false;
#else
    true;
#endif

void stopAt(const TileFault& fault)
{
    char cell[64] = "";
    if (fault.row >= 0)
        std::snprintf(cell, sizeof cell, ", cell in row %d, column %d", fault.row, fault.column);
    // At once, since other workers may find the same.
    std::fprintf(stderr,
                 "A tile is wrong after the stage \"%s\". This does not hold: %s. Tile at pixel %d, %d%s\n",
                 fault.stage, fault.rule, fault.left, fault.bottom, cell);
    std::abort();
}

} // namespace qorin
