// Finds what touches a strip of tiles, and puts the nearest first. Each strip does so for itself: to sort all
// that is placed would keep one processor busy while the others wait.
#pragma once

#include "render/kernels/tile.h"

namespace qorin::QORIN_LEVEL {

// Some pixels of the picture, both ends included.
class PictureArea {
public:
    PictureArea(int left, int bottom, int right, int top)
        : lowest_(_mm_setr_epi16(Lowest, Lowest, toShort(left), toShort(bottom), 0, 0, 0, 0)),
          highest_(_mm_setr_epi16(toShort(right), toShort(top), Highest, Highest, 0, 0, 0, 0))
    {
    }

    bool touches(const PixelRectangle& rectangle) const
    {
        static_assert(offsetof(PixelRectangle, nearest) == 4 * sizeof(std::int16_t));
        const __m128i own = _mm_loadl_epi64(reinterpret_cast<const __m128i*>(&rectangle)); // its four sides
        const __m128i isBeyond = _mm_or_si128(_mm_cmpgt_epi16(own, highest_), _mm_cmplt_epi16(own, lowest_));
        return !_mm_movemask_epi8(isBeyond);
    }

private:
    static constexpr std::int16_t Lowest = INT16_MIN, Highest = INT16_MAX;
    static std::int16_t toShort(int pixel) { return static_cast<std::int16_t>(pixel); }

    const __m128i lowest_, highest_;
};

// Shapes are sorted in steps: a later one may be nearer by this part of its key.
constexpr int SortedBits = 8;
constexpr float SortingStep = 1.0f / (1 << SortedBits);

// Puts the greatest keys first. What lies in the same step stays in the order of the scene.
class StripSorter {
public:
    explicit StripSorter(TileArray<StripShape>& shapes) : shapes_(shapes)
    {
        for (std::uint32_t i = 0; i < shapes.count; ++i) {
            const std::uint32_t rank = rankOf(shapes[i]);
            lowest_ = rank < lowest_ ? rank : lowest_;
            highest_ = rank > highest_ ? rank : highest_;
        }
    }

    // By the lower half of the ranks' digits, and then by the upper one. The other list is only a place to
    // put them in between.
    void sort(TileArray<StripShape>& between) const
    {
        if (shapes_.count < 2 || highest_ == lowest_)
            return;
        between.count = 0;
        between.makeRoom(shapes_.count);
        const int digits = (33 - __builtin_clz(highest_ - lowest_)) / 2;
        distribute(shapes_.data(), between.data(), 0, digits);
        distribute(between.data(), shapes_.data(), digits, digits);
    }

private:
    static constexpr int DroppedBits = 23 - SortedBits, MostDigits = (32 - DroppedBits + 1) / 2;

    // Grows with the key, also below zero.
    static std::uint32_t rankOf(const StripShape& shape)
    {
        std::uint32_t bits;
        std::memcpy(&bits, &shape.nearest, sizeof bits);
        return (bits >> 31 ? ~bits : bits | 0x80000000u) >> DroppedBits;
    }

    void distribute(const StripShape* from, StripShape* to, int firstDigit, int digits) const
    {
        std::uint32_t places[1 << MostDigits];
        const std::uint32_t placeCount = 1u << digits;
        const auto placeOf = [&](const StripShape& shape) -> std::uint32_t& {
            return places[(highest_ - rankOf(shape)) >> firstDigit & (placeCount - 1)];
        };
        std::memset(places, 0, placeCount * sizeof places[0]);
        for (std::uint32_t i = 0; i < shapes_.count; ++i)
            ++placeOf(from[i]);
        std::uint32_t next = 0;
        for (std::uint32_t i = 0; i < placeCount; ++i) {
            const std::uint32_t count = places[i];
            places[i] = next;
            next += count;
        }
        for (std::uint32_t i = 0; i < shapes_.count; ++i)
            to[placeOf(from[i])++] = from[i];
    }

    TileArray<StripShape>& shapes_;
    std::uint32_t lowest_ = 0xFFFFFFFF, highest_ = 0;
};

inline void addGroup(const PlacedGroup& group, const PictureArea& area, TileMemory& memory)
{
    for (std::uint32_t i = 0; i < group.count; ++i) {
        const PixelRectangle& rectangle = group.rectangles[i];
        if (!area.touches(rectangle))
            continue;
        TileArray<StripShape>& list =
            rectangle.isTransparent ? memory.shapes.transparent : memory.shapes.opaque;
        list.makeRoom(1);
        list[list.count++] = {rectangle.left, rectangle.bottom,  rectangle.right,
                              rectangle.top,  rectangle.nearest, group.shapes + i};
    }
}

inline void pickShapes(const PlacedList& shapes, const PictureArea& area, TileMemory& memory)
{
    memory.shapes.opaque.count = memory.shapes.transparent.count = 0;
    for (std::uint32_t i = 0; i < shapes.groupCount; ++i)
        if (area.touches(shapes.groups[i].bounds))
            addGroup(shapes.groups[i], area, memory);
    for (TileArray<StripShape>* const list : {&memory.shapes.opaque, &memory.shapes.transparent})
        StripSorter(*list).sort(memory.shapes.unsorted);
}

} // namespace qorin::QORIN_LEVEL
