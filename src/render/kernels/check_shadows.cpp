// What holds when the suns have divided what a tile shows into light and dark faces.
#include "render/kernels/shadow_outlines.h"
#include "render/kernels/stage_check.h"

namespace qorin::QORIN_LEVEL {

namespace {

// The samples to which rays of a sun were sent, and those that they have not reached: a bit for each of a
// group.
struct RayAnswers {
    std::uint8_t sent[CellsAcross * CellsAcross][SampleGrid::RefinedGroups] = {};
    std::uint8_t dark[CellsAcross * CellsAcross][SampleGrid::RefinedGroups] = {};

    RayAnswers(const TileMemory& memory, StageCheck& check)
    {
        int lastCell = 0;
        for (std::uint32_t i = 1; i < memory.sunSearch.rayPlaces.count; ++i) {
            const RayPlaces& places = memory.sunSearch.rayPlaces[i];
            check.lookAt(places.cell / CellsAcross, places.cell % CellsAcross);
            check.demand(places.cell >= lastCell, "places for rays go from cell to cell");
            check.demand(!(places.dark & ~places.lanes), "only where a ray was sent it is known to be dark");
            lastCell = places.cell;
            if (places.narrow)
                continue;
            std::uint8_t &allSent = sent[places.cell][places.group],
                         &allDark = dark[places.cell][places.group];
            check.demand(!(allSent & places.lanes), "no sample gets two rays");
            allSent = static_cast<std::uint8_t>(allSent | places.lanes);
            allDark = static_cast<std::uint8_t>(allDark | places.dark);
        }
    }
};

// Compares what eight samples show with all that is known of one sun.
class SunCheck {
public:
    SunCheck(const SeenTile& seen, const StageCheck& check, std::uint8_t sun)
        : seen_(seen),
          check_(check),
          sun_(sun)
    {
    }

    // `samples` show the face. The other two are those of RayAnswers.
    void checkFace(std::int32_t face, F8 x, F8 y, unsigned samples, unsigned sent, unsigned dark) const
    {
        check_.demand(check_.isOpaque(face), "a sample shows nothing, or an opaque face");
        const unsigned shadows = seen_.runs[face].shadows;
        const bool isUnclear = shadows & FaceRun::IsUnclear, isDark = shadows & sun_;
        const std::int32_t own = withoutShadows(seen_, face);
        const FaceShade shade = seen_.shadows.faces[own].shade;
        if (shade == FaceShade::ByRays)
            check_.demand((samples & sent & dark) == (isDark || isUnclear ? samples & sent : 0),
                          "where no ray has arrived, and only there, a face is dark or unclear");
        // Other faces of a shape get rays with those that need them, and may be dark for either reason.
        samples &= ~sent;
        if (isUnclear || !samples)
            return;
        check_.demand(shade != FaceShade::Unknown && shade != FaceShade::ByRays,
                      "one knows how each face lies in the sun, or has sent rays to its samples");
        check_.demand(shade != FaceShade::Lit || !isDark, "a face that lies in the sun is not dark");
        check_.demand(shade != FaceShade::Dark || isDark, "a face that lies in a shadow is dark");
        if (shade == FaceShade::Divided)
            check_.demand(
                !(samples & (isDark ? ~findWithin(own, x, y, -Rounding) : findWithin(own, x, y, Rounding))),
                "a divided face is dark within the outlines of its shadows, and only there");
    }

private:
    static constexpr float Rounding = 0.02f; // in pixels

    // The samples that lie so far within an outline of a shadow on the face.
    unsigned findWithin(std::int32_t face, F8 x, F8 y, float depth) const
    {
        I8 within{};
        for (std::int32_t i = seen_.shadows.faces[face].outlines; i; i = seen_.shadows.outlines[i].next) {
            const ShadowOutline& outline = seen_.shadows.outlines[i];
            if (outline.sun != sun_)
                continue;
            const F8 a = load(outline.x), b = load(outline.y),
                     c = load(outline.c) - sqrt(a * a + b * b) * depth;
            I8 own = allInts(-1);
            for (int line = 0; line < ShadowOutline::Lines && bits(own); ++line)
                own &= a[line] * x + (b[line] * y + c[line]) >= 0.0f;
            within |= own;
        }
        return bits(within);
    }

    const SeenTile& seen_;
    const StageCheck& check_;
    const std::uint8_t sun_;
};

// Dark faces are the same ones again, in shapes of their own.
void checkShadedShapes(const SeenTile& seen, const StageCheck& check)
{
    const std::uint32_t* const first = seen.firstRuns.data();
    check.demand(seen.shadows.areKnown &&
                     seen.shadows.ownShapeCount + seen.shadows.shapes.count == seen.shapeCount,
                 "one knows of each shaded shape whose it is");
    for (std::uint32_t shape = seen.shadows.ownShapeCount; shape < seen.shapeCount; ++shape) {
        const ShadedShape& shaded = seen.shadows.shapes[shape - seen.shadows.ownShapeCount];
        check.demand(shaded.shape < seen.shadows.ownShapeCount, "a shaded shape belongs to one that is not");
        const std::uint32_t own = first[shaded.shape], count = first[shaded.shape + 1] - own;
        check.demand(first[shape] == own + static_cast<std::uint32_t>(shaded.step) &&
                         first[shape + 1] == first[shape] + count,
                     "a shaded shape has all faces of its own one, and its step leads there");
        for (std::uint32_t i = 0; i < count; ++i) {
            const FaceRun &run = seen.runs[first[shape] + i], &light = seen.runs[own + i];
            check.demand(!std::memcmp(&run, &light, sizeof(FacePlanes)) && run.face == light.face &&
                             run.shape == light.shape,
                         "a shaded face is its own one in the same place");
            check.demand(run.shapeNumber == shape && run.shadows &&
                             run.shadows == seen.runs[first[shape]].shadows,
                         "all faces of a shaded shape lie in the same shadows");
        }
    }
}

} // namespace

void checkSun(const CheckedTile& tile, std::uint8_t sun)
{
    StageCheck check(tile, "shadows of a sun");
    checkShadedShapes(tile.memory.seen, check);
    const RayAnswers rays(tile.memory, check);
    const SunCheck faces(tile.memory.seen, check, sun);
    check.visitCells([&](int row, int column) {
        const int cell = row * CellsAcross + column;
        const CellPlace place = placeCell(row, column);
        for (int group = 0; group < tile.samples.groups; ++group) {
            const F8 x = load(tile.samples.x[group]) + place.x, y = load(tile.samples.y[group]) + place.y;
            StageCheck::visitFaces(check.facesAt(group), [&](std::int32_t face, I8 own) {
                if (face != TileCells::Empty)
                    faces.checkFace(face, x, y, bits(own), rays.sent[cell][group], rays.dark[cell][group]);
            });
        }
    });
}

void checkShadows(const CheckedTile& tile, const ShownFaces& shown)
{
    StageCheck check(tile, "shadows");
    checkShadedShapes(tile.memory.seen, check);
    checkCells(tile, check);
    check.visitCells([&](int row, int column) {
        check.demand(check.sumOfFaces() == shown.cells[row][column],
                     "each sample shows the face that it has shown before, whatever shadow lies on it");
    });
}

} // namespace qorin::QORIN_LEVEL
