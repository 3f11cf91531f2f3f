// What the faces of a tile look like. Each is worked out once, when somebody first asks.
//
//     TileColors colors(frame, place, memory);
//     const PlainFace& face = colors.faceOf(number);    // how it is coloured
//     const FaceColor& color = colors.colorOf(number);  // where it has only one
#pragma once

#include "render/kernels/many_faces.h"
#include "render/kernels/plain_rows.h"

namespace qorin::QORIN_LEVEL {

class TileColors {
public:
    TileColors(const FrameData& frame, const TilePlace& tile, TileMemory& memory)
        : frame_(frame),
          tile_(tile),
          memory_(memory),
          manyFaces_(frame, tile, memory),
          plainRows_(frame, tile)
    {
        memory.plainFaces.count = 0;
        makeRoom(memory.plainFaces, FirstFace);
        memory.plainFaces.items[1] = describeBackground(frame);
        memory.plainFaces.items[OneOfMany] = {};
        memory.plainFaces.items[OneOfMany].isOneOfMany = true;
        memory.plainFaces.count = FirstFace;
        memory.faceLooks.count = 0;
        makeRoom(memory.faceLooks, memory.runs.count);
        std::memset(memory.faceLooks.items, 0, sizeof(std::uint32_t) * memory.runs.count);
        memory.faceLooks.items[TileCells::Empty] = 1;
        memory.faceColors.count = 0;
        makeRoom(memory.faceColors, memory.runs.count);
        std::memset(memory.faceColors.items, 0, sizeof(FaceColor) * memory.runs.count);
    }

    // It may lie elsewhere after the next call.
    const PlainFace& faceOf(std::int32_t number)
    {
        std::uint32_t& look = memory_.faceLooks.items[number];
        if (!look)
            look = describe(memory_.runs.items[number]);
        return memory_.plainFaces.items[look];
    }

    // Or else the general way colours it.
    bool isPlain(const PlainFace& face, const FaceRun& run)
    {
        if (!face.isOneOfMany)
            return face.isPlain;
        manyFaces_.choose(run);
        return manyFaces_.arePlain();
    }

    const FaceColor& colorOf(std::int32_t number)
    {
        const FaceColor& color = memory_.faceColors.items[number];
        if (color.pixel == FaceColor::Unknown)
            findColor(number);
        return color;
    }

    // Of eight samples, by their faces: the light, and as the fourth the pixels, which are negative only
    // where the colour does not vary.
    Columns colorsOf(const std::int32_t* faces)
    {
        const float* colors[8];
        for (int lane = 0; lane < 8; ++lane)
            colors[lane] = colorOf(faces[lane]).light;
        return toColumns(colors);
    }

    // Those who colour a face, together with the others of its shape or by itself.
    ManyFaces& manyFaces() { return manyFaces_; }
    const ManyFaces& manyFaces() const { return manyFaces_; }
    const PlainRows& plainRows() const { return plainRows_; }

private:
    static constexpr std::uint32_t OneOfMany = 2, FirstFace = 3; // among the plain faces

    std::uint32_t describe(const FaceRun& run)
    {
        if (manyFaces_.include(run))
            return OneOfMany;
        makeRoom(memory_.plainFaces, 1);
        const std::uint32_t number = memory_.plainFaces.count++;
        const PlainFace face = describeFace(frame_, tile_, run);
        memory_.plainFaces.items[number] = face;
        // Its colours do not follow from a few planes.
        return face.isPlain || face.isDeep ? number : OneOfMany;
    }

    void findColor(std::int32_t number)
    {
        const FaceRun& run = memory_.runs.items[number];
        const PlainFace& face = faceOf(number);
        if (face.isOneOfMany && run.isSmall && !isSmooth(frame_, *run.shape) &&
            !showsPicture(frame_, *run.shape)) {
            manyFaces_.choose(run);
            return manyFaces_.findSmallColors();
        }
        const bool varies =
            !face.isPlain || face.isOneOfMany || face.hasPicture || face.change != LightChange::None;
        const auto& [red, green, blue] = face.channels;
        memory_.faceColors.items[number] = {{red.own, green.own, blue.own},
                                            varies ? std::uint32_t{FaceColor::Varies} : face.pixel};
    }

    const FrameData& frame_;
    const TilePlace tile_;
    TileMemory& memory_;
    ManyFaces manyFaces_; // of the shape that was looked at last
    const PlainRows plainRows_;
};

} // namespace qorin::QORIN_LEVEL
