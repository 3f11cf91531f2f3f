#include "render/kernels/shaded_faces.h"

#include "render/kernels/blocks.h"

namespace qorin::QORIN_LEVEL {

namespace {

template <class T>
void fill(TileArray<T>& array, std::uint32_t count)
{
    array.count = 0;
    array.makeRoom(count);
    array.count = count;
    if (count > 0)
        std::memset(array.data(), 0, count * sizeof(T));
}

} // namespace

void ShadedFaces::begin()
{
    memory_.seen.shadows.areKnown = true;
    memory_.seen.shadows.ownShapeCount = memory_.seen.shapeCount;
    memory_.seen.shadows.shapes.count = 0;
    fill(memory_.seen.shadows.outlines, 1);
    fill(memory_.seen.shadows.faces, memory_.seen.runs.count);
    fill(memory_.sunSearch.firstUnclear, memory_.seen.shapeCount);
}

void ShadedFaces::lookAt(std::uint32_t sun)
{
    sun_ = sun;
    fill(memory_.sunSearch.firstDark, memory_.seen.shapeCount);
    for (std::uint32_t i = 0; i < memory_.seen.shadows.faces.count; ++i)
        memory_.seen.shadows.faces[i].shade = FaceShade::Unknown;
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
    if (memory_.seen.runs[face].shadows & (FaceRun::IsUnclear | sun()))
        return FaceShade::Lit; // it is dark already, or its samples will ask: nothing is left to be found
    const std::int32_t own = withoutShadows(memory_.seen, face);
    FaceShade& shade = memory_.seen.shadows.faces[own].shade;
    if (shade == FaceShade::Unknown)
        shade = isFine(memory_.seen.runs[own]) ? FaceShade::ByRays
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
        const OutlineFit fit(memory_.seen.shadows.outlines[i], cell);
        if (fit.isOutside)
            continue;
        if (!fit.edges)
            return {findDarkCopy(face)};
        isDivided = true;
    }
    return {isDivided ? findDarkCopy(face) : face, isDivided};
}

std::int32_t ShadedFaces::findCopy(std::int32_t face, TileArray<std::uint32_t>& firstCopies,
                                   std::uint8_t shadows)
{
    const std::uint32_t shape = memory_.seen.runs[face].shapeNumber;
    if (!firstCopies[shape]) {
        const std::uint32_t copy = copyShape(shape, shadows);
        firstCopies[shape] = copy;
    }
    return static_cast<std::int32_t>(firstCopies[shape] - memory_.seen.firstRuns[shape]) + face;
}

// All of a shape's faces together, since they have to follow one another. Answers the first.
std::uint32_t ShadedFaces::copyShape(std::uint32_t shape, std::uint8_t shadows)
{
    const std::uint32_t first = memory_.seen.firstRuns[shape],
                        count = memory_.seen.firstRuns[shape + 1] - first, copy = memory_.seen.runs.count;
    memory_.seen.runs.makeRoom(count);
    memory_.seen.firstRuns.makeRoom(2);
    memory_.seen.shadows.shapes.makeRoom(1);
    memory_.sunSearch.firstDark.makeRoom(1);
    memory_.sunSearch.firstUnclear.makeRoom(1);
    for (std::uint32_t i = 0; i < count; ++i) {
        FaceRun& run = memory_.seen.runs[copy + i] = memory_.seen.runs[first + i];
        run.shapeNumber = memory_.seen.shapeCount;
        run.shadows |= shadows;
    }
    memory_.seen.runs.count = copy + count;
    const ShadedShape* const from = findShaded(memory_.seen, static_cast<std::int32_t>(first));
    const auto step = static_cast<std::int32_t>(copy - first);
    memory_.seen.shadows.shapes[memory_.seen.shadows.shapes.count++] = {from ? from->shape : shape,
                                                                        from ? from->step + step : step};
    memory_.sunSearch.firstDark[memory_.sunSearch.firstDark.count++] = 0;
    memory_.sunSearch.firstUnclear[memory_.sunSearch.firstUnclear.count++] = 0;
    ++memory_.seen.shapeCount;
    memory_.seen.firstRuns[++memory_.seen.firstRuns.count] = memory_.seen.runs.count;
    return copy;
}

} // namespace qorin::QORIN_LEVEL
