// The faces of a tile under a sun: which lie in its light, which in shadows, and which in both. What is dark
// is the same face again, in a shape of its own: see ShadedShape.
//
//     ShadedFaces faces(frame, place, memory);
//     faces.begin();
//     faces.lookAt(sun);                         // all that follows is about this one
//     const CellShade shade = faces.findShade(face, placeCell(row, column));
#pragma once

#include "render/kernels/shadow_outlines.h"

namespace qorin::QORIN_LEVEL {

// What a face is in a cell: dark, or as it was, or both.
struct CellShade {
    std::int32_t face; // that takes its place, in part where it is divided
    bool isDivided = false;
};

class ShadedFaces {
public:
    ShadedFaces(const FrameData& frame, const TilePlace& tile, TileMemory& memory)
        : frame_(frame),
          tile_(tile),
          memory_(memory)
    {
    }

    void begin();
    void lookAt(std::uint32_t sun);

    CellShade findShade(std::int32_t face, CellPlace cell);

    // Whether rays have to go to its samples, as to those of round things. Nothing else is known of it.
    bool needsRays(std::int32_t face) { return findShade(face) == FaceShade::ByRays; }

    // As in FaceRun::shadows.
    std::uint8_t sun() const { return static_cast<std::uint8_t>(1u << sun_); }

    // The same face in the shadow of the sun, or where rays are to go to its samples when they get their
    // colours.
    std::int32_t findDarkCopy(std::int32_t face)
    {
        return findCopy(face, memory_.sunSearch.firstDark, sun());
    }
    std::int32_t findUnclearCopy(std::int32_t face)
    {
        return findCopy(face, memory_.sunSearch.firstUnclear, FaceRun::IsUnclear);
    }

    // The sun's shadows on a face; 0 where there are no more.
    std::int32_t firstOutline(std::int32_t face) const
    {
        return ofSun(memory_.seen.shadows.faces[withoutShadows(memory_.seen, face)].outlines);
    }
    std::int32_t nextOutline(std::int32_t outline) const
    {
        return ofSun(memory_.seen.shadows.outlines[outline].next);
    }

private:
    FaceShade findShade(std::int32_t face);
    CellShade findInCell(std::int32_t face, CellPlace cell);
    bool isFine(const FaceRun& run) const;

    // Those of the present sun come first.
    std::int32_t ofSun(std::int32_t outline) const
    {
        return memory_.seen.shadows.outlines[outline].sun == sun() ? outline : 0;
    }

    std::int32_t findCopy(std::int32_t face, TileArray<std::uint32_t>& firstCopies, std::uint8_t shadows);
    std::uint32_t copyShape(std::uint32_t shape, std::uint8_t shadows);

    const FrameData& frame_;
    const TilePlace tile_;
    TileMemory& memory_;
    std::uint32_t sun_ = 0;
};

} // namespace qorin::QORIN_LEVEL
