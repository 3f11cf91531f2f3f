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
    TileColors(const FrameData& frame, const TilePlace& tile, ColorMemory& memory)
        : frame_(frame),
          tile_(tile),
          memory_(memory),
          manyFaces_(frame, tile, memory),
          plainRows_(frame, tile)
    {
        memory.plainFaces.count = 0;
        memory.plainFaces.makeRoom(FirstFace);
        memory.plainFaces[1] = describeBackground(frame);
        memory.plainFaces[OneOfMany] = {};
        memory.plainFaces[OneOfMany].isOneOfMany = true;
        memory.plainFaces.count = FirstFace;
        memory.faceLooks.count = 0;
        memory.faceLooks.makeRoom(memory.seen.runs.count);
        std::memset(memory.faceLooks.data(), 0, sizeof(std::uint32_t) * memory.seen.runs.count);
        memory.faceLooks[TileCells::Empty] = 1;
        memory.faceColors.count = 0;
        memory.faceColors.makeRoom(memory.seen.runs.count);
        std::memset(memory.faceColors.data(), 0, sizeof(FaceColor) * memory.seen.runs.count);
    }

    // It may lie elsewhere after the next call.
    const PlainFace& faceOf(std::int32_t number)
    {
        std::uint32_t& look = memory_.faceLooks[number];
        if (!look)
            look = describe(memory_.seen.runs[number]);
        return memory_.plainFaces[look];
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
        const FaceColor& color = memory_.faceColors[number];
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
        memory_.plainFaces.makeRoom(1);
        const std::uint32_t number = memory_.plainFaces.count++;
        const PlainFace face = describeFace(frame_, tile_, run);
        memory_.plainFaces[number] = face;
        // Its colours do not follow from a few planes.
        return face.isPlain || face.isDeep ? number : OneOfMany;
    }

    void findColor(std::int32_t number)
    {
        const FaceRun& run = memory_.seen.runs[number];
        const PlainFace& face = faceOf(number);
        if (face.isOneOfMany && run.isSmall && !isSmooth(frame_, *run.shape) &&
            !showsPicture(frame_, *run.shape)) {
            manyFaces_.choose(run);
            return manyFaces_.findSmallColors();
        }
        const bool varies =
            !face.isPlain || face.isOneOfMany || face.hasPicture || face.change != LightChange::None;
        const auto& [red, green, blue] = face.channels;
        memory_.faceColors[number] = {{red.own, green.own, blue.own},
                                      varies ? std::uint32_t{FaceColor::Varies} : face.pixel};
    }

    const FrameData& frame_;
    const TilePlace tile_;
    ColorMemory& memory_;
    ManyFaces manyFaces_; // of the shape that was looked at last
    const PlainRows plainRows_;
};

} // namespace qorin::QORIN_LEVEL
