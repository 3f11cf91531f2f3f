#include "render/tile_memory.h"

#include "core/exceptions.h"
#include "platform/work_limit.h"

#include <algorithm>

namespace qorin {

template <class T>
void TileArray<T>::grow(std::uint32_t more)
{
    const std::size_t capacity = std::max<std::size_t>(std::size_t{2} * capacity_, std::size_t{count} + more);
    budget_.take((capacity - capacity_) * sizeof(T));
    memory_.resize(capacity);
    items_ = memory_.data();
    capacity_ = static_cast<std::uint32_t>(memory_.size());
}

template void TileArray<StripShape>::grow(std::uint32_t);
template void TileArray<FaceRun>::grow(std::uint32_t);
template void TileArray<PlainFace>::grow(std::uint32_t);
template void TileArray<FaceColor>::grow(std::uint32_t);
template void TileArray<SampleLayer>::grow(std::uint32_t);
template void TileArray<NarrowFace>::grow(std::uint32_t);
template void TileArray<std::uint32_t>::grow(std::uint32_t);
template void TileArray<ShadedShape>::grow(std::uint32_t);
template void TileArray<FaceShadows>::grow(std::uint32_t);
template void TileArray<ShadowOutline>::grow(std::uint32_t);
template void TileArray<RayPlaces>::grow(std::uint32_t);
template void TileArray<SampleEntry>::grow(std::uint32_t);
template void TileArray<BlendedLayer>::grow(std::uint32_t);
template void TileArray<float>::grow(std::uint32_t);

TileBudget::~TileBudget() { limit_.giveBack(taken_); }

void TileBudget::take(std::size_t bytes)
{
    if (!limit_.take(bytes))
        throw Exception("It shows more things behind each other than there is memory for");
    taken_ += bytes;
}

SeenTile::SeenTile(TileBudget& budget, std::uint32_t sampleCount)
    : runs(budget),
      firstRuns(budget),
      samples(budget),
      narrowFaces(budget),
      shadows(budget)
{
    samples.makeRoom(sampleCount);
}

VisibilityMemory::VisibilityMemory(TileBudget& budget, std::uint32_t sampleCount) : keys(budget)
{
    keys.makeRoom(sampleCount);
}

SunSearch::SunSearch(TileBudget& budget, std::uint32_t sampleCount)
    : firstDark(budget),
      firstUnclear(budget),
      rayPlaces(budget),
      firstRayPlaces(budget),
      rays(sampleCount / RayBundle::Samples)
{
}

ColorMemory::ColorMemory(TileBudget& budget, std::uint32_t sampleCount, const SeenTile& tile,
                         TileArray<SampleLayer>& transparent, SampleBlock& samples)
    : seen(tile),
      layers(transparent),
      plainFaces(budget),
      faceLooks(budget),
      faceColors(budget),
      faceEnds(budget),
      entries(budget),
      sortedEntries(budget),
      blendedLayers(budget),
      colors{TileArray<float>(budget), TileArray<float>(budget), TileArray<float>(budget)},
      transmissions{TileArray<float>(budget), TileArray<float>(budget), TileArray<float>(budget)},
      sums{TileArray<float>(budget), TileArray<float>(budget), TileArray<float>(budget)},
      block(samples)
{
    for (TileArray<float>& sum : sums)
        sum.makeRoom(sampleCount);
}

namespace {

std::uint32_t samplesOfTile(int samplesPerPixel)
{
    return static_cast<std::uint32_t>(TileSize * TileSize * samplesPerPixel);
}

} // namespace

TileMemory::TileMemory(int samplesPerPixel, const WorkLimit& limit)
    : budget(limit),
      seen(budget, samplesOfTile(samplesPerPixel)),
      visibility(budget, samplesOfTile(samplesPerPixel)),
      sunSearch(budget, samplesOfTile(samplesPerPixel)),
      coloring(budget, samplesOfTile(samplesPerPixel), seen, layers, block)
{
}

} // namespace qorin
