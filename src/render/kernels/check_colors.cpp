// What holds of the light in a cell.
#include "render/kernels/stage_check.h"

namespace qorin::QORIN_LEVEL {

namespace {

const float* lightOf(const CheckedTile& tile, int channel, int row, int column)
{
    return tile.memory.coloring.colors[channel].data() +
           (row * CellsAcross + column) * tile.samples.groups * 8;
}

} // namespace

void checkColors(const CheckedTile& tile, int row, int column, const TilePixels* wanted)
{
    StageCheck check(tile, "colours");
    check.lookAt(row, column);
    const SeenTile& seen = tile.memory.seen;
    check.demand(seen.cells.face[row][column] != TileCells::Shared,
                 "a cell whose samples have colours knows the face of each");
    // In drawing again, only some pixels count. A group has two.
    const auto isWanted = [&](int group) {
        return !wanted || wanted->rows[row][column][group / 4] >> group % 4 * 2 & 3;
    };
    for (int group = 0; group < tile.samples.groups; ++group)
        for (int channel = 0; channel < 3 && isWanted(group); ++channel) {
            const F8 light = load(lightOf(tile, channel, row, column) + 8 * group);
            check.demand(bits((light >= 0.0f) & (light < 3e38f)) == 0xFF,
                         "light is a number, and not below 0");
        }
    for (std::int32_t i = seen.cells.layer[row][column]; i; i = tile.memory.layers[i].next)
        for (int group = 0; group < tile.samples.groups; ++group)
            check.demand(!isWanted(group) || !tile.memory.layers[i].samples[group],
                         "all that one sees through is in the light of its samples");
}

void findLight(const CheckedTile& tile, int row, int column, LightBounds& bounds)
{
    for (int channel = 0; channel < 3; ++channel) {
        const float* const light = lightOf(tile, channel, row, column);
        F8 lowest = load(light), highest = lowest;
        for (int group = 1; group < tile.samples.groups; ++group) {
            lowest = min(lowest, load(light + 8 * group));
            highest = max(highest, load(light + 8 * group));
        }
        bounds.lowest[channel] = smallest(lowest);
        bounds.highest[channel] = largest(highest);
    }
}

void checkSmoothed(const CheckedTile& tile, int row, int column, const LightBounds& before)
{
    constexpr float Rounding = 1e-5f;
    StageCheck check(tile, "smoothed edges");
    check.lookAt(row, column);
    LightBounds after;
    findLight(tile, row, column, after);
    for (int channel = 0; channel < 3; ++channel) {
        check.demand(after.highest[channel] <= 1 + Rounding, "no sample is brighter than white");
        check.demand(after.lowest[channel] >= before.lowest[channel] - Rounding &&
                         after.highest[channel] <= before.highest[channel] + Rounding,
                     "smooth edges only mix what is in the cell");
    }
}

} // namespace qorin::QORIN_LEVEL
