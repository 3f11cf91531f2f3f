#include "render/kernels/sample_shadows.h"

#include "render/kernels/blocks.h"
#include "render/kernels/highlights.h"
#include "render/kernels/narrow_places.h"
#include "render/kernels/shadow_finder.h"

namespace qorin::QORIN_LEVEL {

void SampleShadows::begin()
{
    largeMeshCount_ = 0;
    memory_.sunSearch.rayPlaces.makeRoom(1);
    memory_.sunSearch.rayPlaces.count = 1;
    memory_.sunSearch.firstRayPlaces.count = 0;
    memory_.sunSearch.firstRayPlaces.makeRoom(memory_.seen.shapeCount);
    memory_.sunSearch.firstRayPlaces.count = memory_.seen.shapeCount;
    if (memory_.seen.shapeCount > 0)
        std::memset(memory_.sunSearch.firstRayPlaces.data(), 0,
                    memory_.seen.shapeCount * sizeof(std::uint32_t));
}

std::uint32_t SampleShadows::findWhole(std::uint32_t number)
{
    const PlacedShape& shape = shapeOf(number);
    if (shape.clusterCount == shape.mesh->clusterCount)
        return number;
    for (int i = 0; i < largeMeshCount_; ++i) {
        const PlacedShape& other = shapeOf(largeMeshes_[i]);
        if (other.mesh == shape.mesh && !std::memcmp(other.axes, shape.axes, sizeof shape.axes) &&
            !std::memcmp(other.origin, shape.origin, sizeof shape.origin))
            return largeMeshes_[i];
    }
    if (largeMeshCount_ < MostLargeMeshes)
        largeMeshes_[largeMeshCount_++] = number;
    return number;
}

void SampleShadows::add(std::uint32_t shape, int cell, int group, unsigned lanes)
{
    // Only parts of a large mesh may have come here before.
    const bool mayMeet = shapeOf(shape).clusterCount != shapeOf(shape).mesh->clusterCount;
    for (std::uint32_t i = mayMeet ? memory_.sunSearch.firstRayPlaces[shape] : 0; i;
         i = memory_.sunSearch.rayPlaces[i].next) {
        RayPlaces& other = memory_.sunSearch.rayPlaces[i];
        if (other.cell != cell)
            break;
        if (other.group == group && !other.narrow) {
            other.lanes = static_cast<std::uint8_t>(other.lanes | lanes);
            return;
        }
    }
    memory_.sunSearch.rayPlaces.makeRoom(1);
    std::uint32_t& first = memory_.sunSearch.firstRayPlaces[shape];
    memory_.sunSearch.rayPlaces[memory_.sunSearch.rayPlaces.count] = {first, static_cast<std::int16_t>(cell),
                                                                      static_cast<std::int16_t>(group),
                                                                      static_cast<std::uint8_t>(lanes), 0};
    first = memory_.sunSearch.rayPlaces.count++;
}

void SampleShadows::addNarrow(std::uint32_t shape, int cell, std::int32_t narrow, unsigned places)
{
    memory_.sunSearch.rayPlaces.makeRoom(1);
    std::uint32_t& first = memory_.sunSearch.firstRayPlaces[shape];
    memory_.sunSearch.rayPlaces[memory_.sunSearch.rayPlaces.count] = {
        first, static_cast<std::int16_t>(cell), 0, static_cast<std::uint8_t>(places), 0, narrow};
    first = memory_.sunSearch.rayPlaces.count++;
}

void SampleShadows::find(const RealLight& sun)
{
    for (std::uint32_t shape = 0; shape < memory_.sunSearch.firstRayPlaces.count; ++shape) {
        if (!memory_.sunSearch.firstRayPlaces[shape] || findOnShape(sun, shape))
            continue;
        for (std::uint32_t i = memory_.sunSearch.firstRayPlaces[shape]; i;
             i = memory_.sunSearch.rayPlaces[i].next)
            memory_.sunSearch.rayPlaces[i].dark = memory_.sunSearch.rayPlaces[i].lanes;
        memory_.sunSearch.firstRayPlaces[shape] = Unclear;
    }
}

bool SampleShadows::findOnShape(const RealLight& sun, std::uint32_t shape)
{
    for (std::uint32_t next = memory_.sunSearch.firstRayPlaces[shape]; next;)
        if (!findSome(sun, shape, next))
            return false;
    return true;
}

// With many narrow faces, there may be more than fit into the memory for rays.
bool SampleShadows::findSome(const RealLight& sun, std::uint32_t shape, std::uint32_t& next)
{
    constexpr int MostBlocks = TileSize * TileSize * 4 / SampleBlock::Most;
    lookAtTime(frame_);
    ShadowFinder finder(frame_, sun, shapeOf(shape), memory_.sunSearch.rays.data());
    SampleBlock& block = memory_.block;
    block.shape = &shapeOf(shape);
    const std::uint32_t start = next;
    for (int blocks = 0; next && blocks < MostBlocks; ++blocks) {
        SampleSet wanted;
        const std::uint32_t first = next;
        block.laneCount = 0;
        for (; next && block.laneCount < SampleBlock::Most; next = memory_.sunSearch.rayPlaces[next].next) {
            place(memory_.sunSearch.rayPlaces[next], block.laneCount);
            block.laneCount += 8;
        }
        block.count = block.laneCount;
        placeFineBlock(frame_, place_, memory_.seen.runs.data(), block);
        findRoundness(frame_, memory_.seen.runs.data(), block);
        std::uint32_t own = first;
        for (int i = 0; i < block.laneCount; i += 8, own = memory_.sunSearch.rayPlaces[own].next)
            wanted[i / 8] =
                static_cast<std::uint8_t>(memory_.sunSearch.rayPlaces[own].lanes & findReached(sun, i));
        finder.add(block, wanted);
        // Until one knows better, what looks to the sun is dark.
        own = first;
        for (int i = 0; i < block.laneCount; i += 8, own = memory_.sunSearch.rayPlaces[own].next)
            memory_.sunSearch.rayPlaces[own].dark = wanted[i / 8];
    }
    if (!finder.search())
        return false;
    int group = 0;
    for (std::uint32_t i = start; i != next; i = memory_.sunSearch.rayPlaces[i].next) {
        RayPlaces& places = memory_.sunSearch.rayPlaces[i];
        places.dark = static_cast<std::uint8_t>(places.dark & ~finder.lit(group++));
    }
    return true;
}

void SampleShadows::place(const RayPlaces& places, int first) const
{
    SampleBlock& block = memory_.block;
    const CellPlace cell = placeCell(places.cell / CellsAcross, places.cell % CellsAcross);
    if (places.narrow) {
        const NarrowFace& narrow = memory_.seen.narrowFaces[places.narrow];
        const NarrowPlaces onFace(memory_.seen.runs[narrow.face], narrow, cell);
        store(block.faces + first, allInts(narrow.face));
        store(block.tileX + first, onFace.x);
        store(block.tileY + first, onFace.y);
        return;
    }
    const std::int32_t face = (&memory_.seen.cells.face[0][0])[places.cell];
    const I8 faces =
        face < 0 ? load(memory_.seen.samples.data() + (places.cell * samples_.groups + places.group) * 8)
                 : allInts(face);
    // The others may show what is of no concern here.
    store(block.faces + first, lanesOf(places.lanes) ? faces : allInts(faces[__builtin_ctz(places.lanes)]));
    store(block.tileX + first, load(samples_.x[places.group]) + cell.x);
    store(block.tileY + first, load(samples_.y[places.group]) + cell.y);
}

unsigned SampleShadows::findReached(const RealLight& sun, int i) const
{
    const SampleBlock& block = memory_.block;
    const DrawnLook& look = *block.shape->look;
    const Vector<F8> way = vectorOf(sun.position) - load(block.x + i, block.y + i, block.z + i),
                     normal = load(block.normalX + i, block.normalY + i, block.normalZ + i);
    return bits(dot(normal, way) > leastFacing(frame_, look) * sqrt(dot(way, way)));
}

} // namespace qorin::QORIN_LEVEL
