// What holds when all shapes have come into a tile.
#include "render/kernels/stage_check.h"

namespace qorin::QORIN_LEVEL {

namespace {

void checkFaces(const SeenTile& seen, const StageCheck& check)
{
    const std::uint32_t* const first = seen.firstRuns.data();
    check.demand(seen.firstRuns.count == seen.shapeCount && first[0] == 1 &&
                     first[seen.shapeCount] == seen.runs.count,
                 "each face belongs to a shape, and the first one has the number 1");
    for (std::uint32_t shape = 0; shape < seen.shapeCount; ++shape) {
        check.demand(first[shape] <= first[shape + 1], "the faces of a shape follow those of the one before");
        for (std::uint32_t i = first[shape]; i < first[shape + 1]; ++i) {
            const FaceRun& run = seen.runs[i];
            check.demand(run.shapeNumber == shape && run.shape == seen.runs[first[shape]].shape,
                         "a face knows its shape");
            check.demand(!run.shadows, "nobody has looked for shadows yet");
        }
    }
}

// The keys of a cell are what hides others, so none may be told to be nearer than it is.
void checkKeys(const CheckedTile& tile, const StageCheck& check, int row, int column)
{
    const SeenTile& seen = tile.memory.seen;
    const FrameView& view = tile.frame.view;
    const CellPlace place = placeCell(row, column);
    const int groups = tile.samples.groups;
    const float* const keys = tile.memory.visibility.keys.data() + (row * CellsAcross + column) * groups * 8;
    const bool isMixed = seen.cells.face[row][column] == TileCells::Mixed;
    F8 farthest = all(3e38f), nearest = all(view.farthestKey);
    for (int group = 0; group < groups; ++group) {
        const F8 x = load(tile.samples.x[group]) + place.x, y = load(tile.samples.y[group]) + place.y;
        F8 key = all(view.farthestKey), limited = key;
        StageCheck::visitFaces(check.facesAt(group), [&](std::int32_t face, I8 own) {
            if (face == TileCells::Empty)
                return;
            const FaceRun& run = seen.runs[face];
            key = own ? keyAt(run, x, y) : key;
            // Beside the corner of a sliver, its plane may be far nearer than all of it.
            limited = own ? min(key, all(run.highestKey)) : limited;
        });
        check.demand(!isMixed || !bits((load(keys + 8 * group) != key) & (key == key)),
                     "a sample of a mixed cell has the key that its face has there");
        farthest = min(max(key, all(view.farthestKey)), farthest);
        nearest = max(limited, nearest);
    }
    const float lowest = smallest(farthest), highest = largest(nearest);
    check.demand(tile.memory.visibility.farthest[row][column] <= lowest + toleranceOf(view, lowest),
                 "nothing in a cell is farther than it says");
    check.demand(tile.memory.visibility.nearest[row][column] >= highest - toleranceOf(view, highest),
                 "nothing in a cell is nearer than it says");
}

} // namespace

void checkSeen(const CheckedTile& tile, ShownFaces& shown)
{
    StageCheck check(tile, "seen");
    check.demand(!tile.memory.seen.shadows.areKnown, "nobody has looked for shadows yet");
    checkFaces(tile.memory.seen, check);
    checkCells(tile, check);
    check.visitCells([&](int row, int column) {
        check.demand(tile.memory.seen.cells.face[row][column] != TileCells::Shared ||
                         !tile.memory.seen.cells.layer[row][column],
                     "a cell with layers is not a shared one");
        checkKeys(tile, check, row, column);
        shown.cells[row][column] = check.sumOfFaces();
    });
}

} // namespace qorin::QORIN_LEVEL
