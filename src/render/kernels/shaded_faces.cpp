#include "render/kernels/shaded_faces.h"

#include "render/kernels/blocks.h"

namespace qorin::QORIN_LEVEL {

namespace {

template <class T>
void fill(TileArray<T>& array, std::uint32_t count)
{
    array.count = 0;
    makeRoom(array, count);
    array.count = count;
    if (count > 0)
        std::memset(array.items, 0, count * sizeof(T));
}

} // namespace

void ShadedFaces::begin()
{
    memory_.hasShadows = true;
    memory_.ownShapeCount = memory_.shapeCount;
    memory_.shadedShapes.count = 0;
    fill(memory_.shadowOutlines, 1);
    fill(memory_.faceShadows, memory_.runs.count);
    fill(memory_.firstUnclear, memory_.shapeCount);
}

void ShadedFaces::lookAt(std::uint32_t sun)
{
    sun_ = sun;
    fill(memory_.firstDark, memory_.shapeCount);
    for (std::uint32_t i = 0; i < memory_.faceShadows.count; ++i)
        memory_.faceShadows.items[i].shade = FaceShade::Unknown;
}

CellShade ShadedFaces::findShade(std::int32_t face, CellPlace cell)
{
    switch (findShade(face)) {
    case FaceShade::Dark:
        return {findDarkCopy(face)};
    case FaceShade::Divided:
        return findInCell(face, cell);
    default:
        return {face};
    }
}

FaceShade ShadedFaces::findShade(std::int32_t face)
{
    if (memory_.runs.items[face].shadows & (FaceRun::IsUnclear | sun()))
        return FaceShade::Lit; // it is dark already, or its samples will ask: nothing is left to be found
    const std::int32_t own = withoutShadows(memory_, face);
    FaceShade& shade = memory_.faceShadows.items[own].shade;
    if (shade == FaceShade::Unknown)
        shade = isFine(memory_.runs.items[own]) ? FaceShade::ByRays
                                                : findOutlines(frame_, tile_, sun_, own, memory_);
    return shade;
}

// What is round, or has many small faces, would have the same shadow on each of them.
bool ShadedFaces::isFine(const FaceRun& run) const
{
    return isSmooth(frame_, *run.shape) || (run.isSlim && hasManyFaces(*run.shape));
}

CellShade ShadedFaces::findInCell(std::int32_t face, CellPlace cell)
{
    bool isDivided = false;
    for (std::int32_t i = firstOutline(face); i; i = nextOutline(i)) {
        const OutlineFit fit(memory_.shadowOutlines.items[i], cell);
        if (fit.isOutside)
            continue;
        if (!fit.edges)
            return {findDarkCopy(face)};
        isDivided = true;
    }
    return {isDivided ? findDarkCopy(face) : face, isDivided};
}

std::int32_t ShadedFaces::findCopy(std::int32_t face, const TileArray<std::uint32_t>& firstCopies,
                                   std::uint8_t shadows)
{
    const std::uint32_t shape = memory_.runs.items[face].shapeNumber;
    if (!firstCopies.items[shape]) {
        const std::uint32_t copy = copyShape(shape, shadows);
        firstCopies.items[shape] = copy;
    }
    return static_cast<std::int32_t>(firstCopies.items[shape] - memory_.firstRuns.items[shape]) + face;
}

// All of a shape's faces together, since they have to follow one another. Answers the first.
std::uint32_t ShadedFaces::copyShape(std::uint32_t shape, std::uint8_t shadows)
{
    const std::uint32_t first = memory_.firstRuns.items[shape],
                        count = memory_.firstRuns.items[shape + 1] - first, copy = memory_.runs.count;
    makeRoom(memory_.runs, count);
    makeRoom(memory_.firstRuns, 2);
    makeRoom(memory_.shadedShapes, 1);
    makeRoom(memory_.firstDark, 1);
    makeRoom(memory_.firstUnclear, 1);
    for (std::uint32_t i = 0; i < count; ++i) {
        FaceRun& run = memory_.runs.items[copy + i] = memory_.runs.items[first + i];
        run.shapeNumber = memory_.shapeCount;
        run.shadows |= shadows;
    }
    memory_.runs.count = copy + count;
    const ShadedShape* const from = findShaded(memory_, static_cast<std::int32_t>(first));
    const auto step = static_cast<std::int32_t>(copy - first);
    memory_.shadedShapes.items[memory_.shadedShapes.count++] = {from ? from->shape : shape,
                                                                from ? from->step + step : step};
    memory_.firstDark.items[memory_.firstDark.count++] = 0;
    memory_.firstUnclear.items[memory_.firstUnclear.count++] = 0;
    ++memory_.shapeCount;
    memory_.firstRuns.items[++memory_.firstRuns.count] = memory_.runs.count;
    return copy;
}

} // namespace qorin::QORIN_LEVEL
