// Colours the cells of a tile in which only plain faces are seen: a row of pixels at once, and each face only
// once for a pixel. A cell that one face covers goes straight into the picture.
//
//     PlainCells<Groups> cells(frame, samples, place, memory);
//     if (!cells.paint(row, column, target) && !cells.colour(row, column))
//         ...                                   // something in it takes the general way
#pragma once

#include "render/kernels/pixels.h"
#include "render/kernels/plain_faces.h"
#include "render/kernels/tile_visibility.h"

namespace qorin::QORIN_LEVEL {

template <int Groups>
class PlainCells {
public:
    PlainCells(const FrameData& frame, const SampleGrid& samples, const TilePlace& place, TileMemory& memory)
        : frame_(frame),
          samples_(samples),
          place_(place),
          memory_(memory)
    {
        memory.plainFaces.count = 0;
        makeRoom(memory.plainFaces, 2);
        memory.plainFaces.items[1] = describeBackground(frame);
        memory.plainFaces.count = 2;
        memory.runs.items[TileCells::Empty].colour = 1;
        for (TileArray<float>& colours : memory.colours) {
            colours.count = 0;
            makeRoom(colours, CellsAcross * CellsAcross * Groups * 8);
        }
    }

    // A whole cell into the picture, from its lower left pixel on. False when that is not possible.
    bool paint(int row, int column, std::uint8_t* target, int width, int height)
    {
        const std::int32_t number = memory_.cells.face[row][column];
        if (number == TileCells::Mixed)
            return false;
        const PlainFace& face = faceOf(number);
        if (!face.isPlain)
            return false;
        const FaceRun& run = memory_.runs.items[number];
        const auto corner = TileVisibility<Groups>::placeOf(row, column);
        const CellShine shine = face.mayShine ? findShine(face, run, corner.x, corner.y) : CellShine{};
        const bool isEven = !face.hasPicture && !shine.isAny;
        const F8 x = LaneNumbers + (corner.x + 0.5f);
        I8 pixels = allInts(static_cast<std::int32_t>(face.pixel));
        for (int i = 0; i < height; ++i, target += frame_.stride) {
            if (!isEven) {
                const F8 y = all(corner.y + 0.5f + static_cast<float>(i));
                pixels = toPixels(
                    frame_, colourAt(face, run, x, y, shine.isEven ? shine.at(i) : shineAt(face, run, x, y)));
            }
            if (width == CellSize)
                std::memcpy(target, &pixels, sizeof pixels);
            else
                std::memcpy(target, &pixels, static_cast<std::size_t>(width) * 4);
        }
        return true;
    }

    // The samples of a cell, among the tile's colours.
    bool colour(int row, int column)
    {
        const std::int32_t face = memory_.cells.face[row][column];
        const auto corner = TileVisibility<Groups>::placeOf(row, column);
        const int first = (row * CellsAcross + column) * Groups;
        for (int y = 0; y < CellSize; ++y) {
            Row pixels{corner.x, corner.y, y, {}, first + y * GroupsAcross};
            for (int i = 0; i < GroupsAcross; ++i)
                pixels.faces[i] = face == TileCells::Mixed ? load(memory_.faces + 8 * (pixels.firstGroup + i))
                                                           : allInts(face);
            if (!colourRow(pixels))
                return false;
        }
        return true;
    }

private:
    // The groups of samples that lie in a row of pixels.
    static constexpr int GroupsAcross = Groups / CellSize;
    struct Row {
        float left, bottom;
        int number;
        I8 faces[GroupsAcross];
        int firstGroup;
    };

    // The highlight in a cell, from its corners.
    struct CellShine {
        bool isAny = false, isEven = true;
        float left = 0, right = 0, leftStep = 0, rightStep = 0; // in the lowest row, and upwards

        F8 at(int row) const
        {
            const float height = static_cast<float>(row) + 0.5f, low = left + leftStep * height,
                        high = right + rightStep * height;
            return low + (LaneNumbers + 0.5f) * ((high - low) / CellSize);
        }
    };

    const PlainFace& faceOf(std::int32_t number)
    {
        FaceRun& run = memory_.runs.items[number];
        if (!run.colour) {
            makeRoom(memory_.plainFaces, 1);
            run.colour = memory_.plainFaces.count++;
            memory_.plainFaces.items[run.colour] = describeFace(frame_, place_, run);
        }
        return memory_.plainFaces.items[run.colour];
    }

    F8 shineAt(const PlainFace& face, const FaceRun& run, F8 x, F8 y) const
    {
        const auto [nx, ny, nz] = face.normal;
        const F8 key = TileVisibility<Groups>::keyAt(run, x, y);
        return lightAt(frame_.workLights, &run.shape->look->highlights, {all(nx), all(ny), all(nz)},
                       viewFrom(frame_.view, x + place_.x, y + place_.y, key))
            .shine;
    }

    // Where the middle of the cell is as bright as the corners tell, so is all of it.
    CellShine findShine(const PlainFace& face, const FaceRun& run, float left, float bottom) const
    {
        constexpr F8 X{0, 1, 0, 1, 0.5f, 0.5f, 0.5f, 0.5f}, Y{0, 0, 1, 1, 0.5f, 0.5f, 0.5f, 0.5f};
        constexpr float Unseen = 0.003f;
        const F8 shine = shineAt(face, run, X * float{CellSize} + left, Y * float{CellSize} + bottom);
        const float difference = shine[4] - (shine[0] + shine[1] + shine[2] + shine[3]) / 4;
        CellShine cell;
        cell.isAny = bits(shine > 0.0f);
        cell.isEven = difference < Unseen && difference > -Unseen;
        cell.left = shine[0];
        cell.right = shine[1];
        cell.leftStep = (shine[2] - shine[0]) / CellSize;
        cell.rightStep = (shine[3] - shine[1]) / CellSize;
        return cell;
    }

    Vector<F8> colourAt(const PlainFace& face, const FaceRun& run, F8 x, F8 y, F8 shine) const
    {
        const auto& [red, green, blue] = face.channels;
        if (!face.hasPicture)
            return {red.own + red.shine * shine, green.own + green.shine * shine,
                    blue.own + blue.shine * shine};
        const F8 depth = frame_.view.isParallel ? all(1) : 1.0f / TileVisibility<Groups>::keyAt(run, x, y);
        const auto place = [&](const float(&plane)[3], float lowest, float highest) {
            return clamp((plane[0] * x + (plane[1] * y + plane[2])) * depth, lowest, highest);
        };
        const Vector<F8> texels = readTexels(face, place(face.u, face.lowestU, face.highestU),
                                             place(face.v, face.lowestV, face.highestV));
        const auto light = [&](const PlainFace::Channel& channel, F8 texel) {
            return channel.own + texel * channel.ofTexel +
                   (channel.shine + texel * channel.ofTexelShine) * shine;
        };
        return {light(red, texels.x), light(green, texels.y), light(blue, texels.z)};
    }

    bool colourRow(const Row& row)
    {
        unsigned left[GroupsAcross];
        for (unsigned& lanes : left)
            lanes = 0xFF;
        for (int group = 0; group < GroupsAcross; ++group) {
            while (left[group]) {
                const std::int32_t number = row.faces[group][__builtin_ctz(left[group])];
                const FaceRun& run = memory_.runs.items[number];
                const bool isOk =
                    number != TileCells::Empty && run.isSmall && !run.shape->look->texture.picture.levelCount
                        ? colourShape(row, run, left)
                        : colourFace(row, number, left);
                if (!isOk)
                    return false;
            }
        }
        return true;
    }

    // One face, once for each pixel.
    bool colourFace(const Row& row, std::int32_t number, unsigned (&left)[GroupsAcross])
    {
        const PlainFace& face = faceOf(number);
        if (!face.isPlain)
            return false;
        const FaceRun& run = memory_.runs.items[number];
        const F8 x = LaneNumbers + (row.left + 0.5f),
                 y = all(row.bottom + 0.5f + static_cast<float>(row.number));
        const Vector<F8> colour =
            colourAt(face, run, x, y, face.mayShine ? shineAt(face, run, x, y) : all(0));
        for (int group = 0; group < GroupsAcross; ++group)
            put(row, group, row.faces[group] == number,
                {spread(colour.x, group), spread(colour.y, group), spread(colour.z, group)}, left);
        return true;
    }

    // The pixels of a group, for each of its samples.
    static F8 spread(F8 pixels, int group)
    {
        if constexpr (GroupsAcross == 1)
            return pixels;
        const float low = pixels[2 * group], high = pixels[2 * group + 1];
        return F8{low, low, low, low, high, high, high, high};
    }

    // All small faces of a shape together, since each has only a few samples.
    bool colourShape(const Row& row, const FaceRun& first, unsigned (&left)[GroupsAcross])
    {
        if (shape_ != first.shape) {
            shape_ = first.shape;
            surface_ = PlainSurface(frame_, *shape_);
        }
        if (!surface_.isPlain)
            return false;
        const auto begin = static_cast<std::int32_t>(memory_.firstRuns.items[first.shapeNumber]),
                   end = static_cast<std::int32_t>(memory_.firstRuns.items[first.shapeNumber + 1]);
        for (int group = 0; group < GroupsAcross; ++group) {
            const I8 lanes = (row.faces[group] >= begin) & (row.faces[group] < end);
            if (!bits(lanes))
                continue;
            const I8 faces = lanes ? row.faces[group] : allInts(begin);
            const float* planes[8];
            for (int lane = 0; lane < 8; ++lane)
                planes[lane] = &memory_.runs.items[faces[lane]].keyX;
            const Columns plane = toColumns(planes);
            const auto grid = static_cast<std::size_t>(row.number * GroupsAcross + group);
            const F8 x = load(samples_.x[grid]) + row.left, y = load(samples_.y[grid]) + row.bottom;
            const Vector<F8> normal = findFlatNormal(frame_.view, place_, plane.x, plane.y, plane.z),
                             view = viewFrom(frame_.view, x + place_.x, y + place_.y,
                                             plane.x * x + (plane.y * y + plane.z));
            const FaceLight light = lightAt(frame_.workLights, surface_.highlights, normal, view);
            const auto channel = [&](int i) {
                const F8 answer =
                    surface_.colour[i] * (surface_.evenLight + surface_.diffuse * light.straight +
                                          surface_.shineOfSurface * light.shine) +
                    surface_.own[i] + surface_.shine[i] * light.shine;
                return answer * surface_.factor[i] + surface_.added[i];
            };
            put(row, group, lanes, {channel(0), channel(1), channel(2)}, left);
        }
        return true;
    }

    void put(const Row& row, int group, I8 lanes, const Vector<F8>& colour, unsigned (&left)[GroupsAcross])
    {
        left[group] &= ~bits(lanes);
        const int place = 8 * (row.firstGroup + group);
        const F8 channels[3]{colour.x, colour.y, colour.z};
        for (int i = 0; i < 3; ++i) {
            float* const to = memory_.colours[i].items + place;
            store(to, lanes ? channels[i] : load(to));
        }
    }

    const FrameData& frame_;
    const SampleGrid& samples_;
    const TilePlace place_;
    TileMemory& memory_;
    const PlacedShape* shape_ = nullptr;
    PlainSurface surface_; // of that shape
};

} // namespace qorin::QORIN_LEVEL
