// The shadows of a sun on what is round or has many small faces. There a ray goes to each sample of a tile,
// and those of a shape go together:
//
//     SampleShadows rays(frame, samples, place, memory);
//     rays.begin();
//     rays.add(rays.findWhole(shape), cell, group, lanes);
//     rays.find(sun);                            // tells memory.sunSearch.rayPlaces which of them are dark
#pragma once

#include "render/frame_data.h"
#include "render/kernels/tile.h"
#include "render/real_lights.h"

namespace qorin::QORIN_LEVEL {

class SampleShadows {
public:
    SampleShadows(const FrameData& frame, const SampleGrid& samples, const TilePlace& place,
                  TileMemory& memory)
        : frame_(frame),
          samples_(samples),
          place_(place),
          memory_(memory)
    {
    }

    void begin();

    // The shape in whose list another one's places stand: all parts of a large mesh go with one of them.
    std::uint32_t findWhole(std::uint32_t shape);

    // Samples of a cell, a bit for each lane of a group. Those of a cell come one after the other.
    void add(std::uint32_t shape, int cell, int group, unsigned lanes);

    // A narrow face of a cell, which has no sample there, and some of its NarrowPlaces.
    void addNarrow(std::uint32_t shape, int cell, std::int32_t narrow, unsigned places);

    void find(const RealLight& sun);

    // Whether glass stands before a shape. Then all of its samples are told to be dark, and get rays again
    // with their colours.
    bool isUnclear(std::uint32_t shape) const { return memory_.sunSearch.firstRayPlaces[shape] == Unclear; }

private:
    static constexpr std::uint32_t Unclear = ~0u;

    const PlacedShape& shapeOf(std::uint32_t number) const
    {
        return *memory_.seen.runs[memory_.seen.firstRuns[number]].shape;
    }
    bool findOnShape(const RealLight& sun, std::uint32_t shape);
    bool findSome(const RealLight& sun, std::uint32_t shape, std::uint32_t& next);
    void place(const RayPlaces& places, int first) const;
    unsigned findReached(const RealLight& sun, int first) const;

    const FrameData& frame_;
    const SampleGrid& samples_;
    const TilePlace place_;
    TileMemory& memory_;

    static constexpr int MostLargeMeshes = 8;
    std::uint32_t largeMeshes_[MostLargeMeshes]; // one part of each
    int largeMeshCount_ = 0;
};

} // namespace qorin::QORIN_LEVEL
