#include "render/tile_memory.h"

#include "core/exceptions.h"
#include "platform/work_limit.h"

#include <algorithm>

namespace qorin {

namespace {

template <class T>
void grow(TileArray<T>& array, std::uint32_t more)
{
    const std::size_t capacity =
        std::max<std::size_t>(std::size_t{2} * array.capacity, std::size_t{array.count} + more);
    array.budget.take((capacity - array.capacity) * sizeof(T));
    array.memory.resize(capacity);
    array.items = array.memory.data();
    array.capacity = static_cast<std::uint32_t>(array.memory.size());
}

} // namespace

void growMemory(TileArray<StripShape>& array, std::uint32_t more) { grow(array, more); }
void growMemory(TileArray<FaceRun>& array, std::uint32_t more) { grow(array, more); }
void growMemory(TileArray<PlainFace>& array, std::uint32_t more) { grow(array, more); }
void growMemory(TileArray<FaceColor>& array, std::uint32_t more) { grow(array, more); }
void growMemory(TileArray<SampleLayer>& array, std::uint32_t more) { grow(array, more); }
void growMemory(TileArray<NarrowFace>& array, std::uint32_t more) { grow(array, more); }
void growMemory(TileArray<std::uint32_t>& array, std::uint32_t more) { grow(array, more); }
void growMemory(TileArray<ShadedShape>& array, std::uint32_t more) { grow(array, more); }
void growMemory(TileArray<FaceShadows>& array, std::uint32_t more) { grow(array, more); }
void growMemory(TileArray<ShadowOutline>& array, std::uint32_t more) { grow(array, more); }
void growMemory(TileArray<RayPlaces>& array, std::uint32_t more) { grow(array, more); }
void growMemory(TileArray<SampleEntry>& array, std::uint32_t more) { grow(array, more); }
void growMemory(TileArray<BlendedLayer>& array, std::uint32_t more) { grow(array, more); }
void growMemory(TileArray<float>& array, std::uint32_t more) { grow(array, more); }

TileBudget::~TileBudget() { limit_.giveBack(taken_); }

void TileBudget::take(std::size_t bytes)
{
    if (!limit_.take(bytes))
        throw Exception("It shows more things behind each other than there is memory for");
    taken_ += bytes;
}

TileMemory::TileMemory(int samplesPerPixel, const WorkLimit& limit)
    : budget(limit),
      keyMemory(static_cast<std::size_t>(TileSize * TileSize * samplesPerPixel)),
      faceMemory(keyMemory.size()),
      keys(keyMemory.data()),
      faces(faceMemory.data()),
      rays(keyMemory.size() / RayBundle::Samples),
      sumMemory(3 * keyMemory.size()),
      sums{sumMemory.data(), sumMemory.data() + keyMemory.size(), sumMemory.data() + 2 * keyMemory.size()}
{
}

} // namespace qorin
