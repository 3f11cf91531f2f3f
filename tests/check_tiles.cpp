// While tests run, each tile is checked between the stages that it goes through. So a fault there is told by
// the stage that has made it, in whatever test draws such a tile first.
#include "render/tile_checks.h"

namespace qorin {

[[maybe_unused]] static const bool areChecked = TileChecks::areOn = true;

} // namespace qorin
