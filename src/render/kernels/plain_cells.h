// Colours the cells of a tile in which only plain faces are seen: a row of pixels at once, and each face only
// once for a pixel. Where nobody needs the colours of single samples they go straight into the picture.
//
//     PlainCells<Groups> cells(frame, samples, place, memory);
//     if (!cells.paint(row, column, part) && !cells.color(row, column))
//         ...                                   // something in it takes the general way
#pragma once

#include "render/kernels/cell_faces.h"
#include "render/kernels/tile_colors.h"

namespace qorin::QORIN_LEVEL {

// The pixels of a cell, or of several side by side, as far as they lie in the picture.
struct PicturePart {
    std::uint8_t* pixels; // the lower left one
    int width, height;
};

// Of the colours of some faces.
class LightRange {
public:
    void add(const FaceColor& color)
    {
        lowest_ = _mm_min_ps(lowest_, _mm_load_ps(color.light));
        highest_ = _mm_max_ps(highest_, _mm_load_ps(color.light));
    }

    // No light counts as more than white.
    bool isSharp(const Refinement& refinement) const
    {
        const float(&least)[3] = refinement.thresholds;
        const __m128 difference = _mm_sub_ps(_mm_min_ps(highest_, _mm_set1_ps(1)), lowest_);
        return _mm_movemask_ps(_mm_cmpge_ps(difference, _mm_setr_ps(least[0], least[1], least[2], 0))) & 7;
    }

private:
    __m128 lowest_ = _mm_set1_ps(1), highest_ = _mm_setzero_ps();
};

template <int Groups>
class PlainCells {
public:
    PlainCells(const FrameData& frame, const SampleGrid& samples, const TilePlace& place, ColorMemory& memory)
        : frame_(frame),
          samples_(samples),
          memory_(memory),
          colors_(frame, place, memory),
          cellFaces_(frame, memory.seen)
    {
        for (TileArray<float>& colors : memory.colors) {
            colors.count = 0;
            colors.makeRoom(CellsAcross * CellsAcross * Groups * 8);
        }
    }

    // Colours a cell in the picture. False when that is not possible.
    bool paint(int row, int column, const PicturePart& part)
    {
        if (part.width == 0 || part.height == 0)
            return true;
        const std::int32_t number = memory_.seen.cells.face[row][column];
        if constexpr (GroupsAcross > 1)
            if (number == TileCells::Shared)
                return paintShared(row, column, part);
        return number == TileCells::Mixed ? paintFaces(row, column, part)
                                          : paintFace(number, row, column, part);
    }

    // Colours a whole row of cells, in which only one colour is seen.
    bool paintRow(int row, const PicturePart& part)
    {
        const std::int32_t number = memory_.seen.cells.face[row][0];
        if (number < 0 || bits(load(memory_.seen.cells.face[row]) != number) ||
            bits(load(memory_.seen.cells.layer[row]) != 0))
            return false;
        const std::uint32_t pixel = colors_.colorOf(number).pixel;
        if (pixel == FaceColor::Varies)
            return false;
        for (int y = 0; y < part.height; ++y) {
            std::uint8_t* const to = part.pixels + frame_.stride * y;
            for (int x = 0; x < part.width; ++x)
                std::memcpy(to + std::ptrdiff_t{4} * x, &pixel, sizeof pixel);
        }
        return true;
    }

    // Colours the samples of a cell, among those of the tile.
    bool color(int row, int column)
    {
        const std::int32_t face = memory_.seen.cells.face[row][column];
        const int firstGroup = (row * CellsAcross + column) * Groups;
        const std::int32_t* const faces = memory_.seen.samples.data() + 8 * firstGroup;
        unsigned left[Groups]; // samples that have no colour yet, a bit for each
        const bool looksUp = face == TileCells::Mixed && showsMany(row, column);
        for (int group = 0; group < Groups; ++group) {
            left[group] = 0xFF;
            if (!looksUp)
                continue;
            const Columns colors = colors_.colorsOf(faces + 8 * group);
            left[group] = ~bits((I8)colors.w) & 0xFF;
            put(firstGroup + group, allInts(-1), {colors.x, colors.y, colors.z});
        }
        // Through dark glass one sees how far beyond white it is, and both eyes get a mean of the channels.
        const bool needsAllLight = memory_.seen.cells.layer[row][column] || frame_.eye != Eye::Only;
        return visitFaces(faces, left, row, column, [&](const SeenFace& seen, const SeenRows& rows) {
            const bool isOneOfMany = seen.face.isOneOfMany || (seen.face.isCutOff && needsAllLight);
            SampleQuads colors[CellSize];
            if (isOneOfMany)
                colors_.manyFaces().choose(seen.run);
            else
                colors_.plainRows().findColors(seen, rows.first, rows.last, colors);
            for (int y = rows.first; y < rows.last; ++y) {
                const int first = firstGroup + y * GroupsAcross;
                if (isOneOfMany)
                    colorRowOfMany(seen, y, first, rows.lanes[y]);
                else
                    putPixels(first, rows.lanes[y], toLight(colors[y]));
            }
        });
    }

private:
    static constexpr int GroupsAcross = Groups / CellSize; // of samples, in a row of pixels

    void write(const PicturePart& part, int row, I8 pixels) const
    {
        writePixels(part.pixels + frame_.stride * row, pixels, part.width);
    }

    bool paintFace(std::int32_t number, int row, int column, const PicturePart& part)
    {
        const PlainFace& face = colors_.faceOf(number);
        const FaceRun& run = memory_.seen.runs[number];
        // What is round changes within a pixel, and needs the colours of all samples.
        if (!colors_.isPlain(face, run) ||
            (GroupsAcross > 1 && face.isOneOfMany && isSmooth(frame_, *run.shape)))
            return false;
        CellLight light;
        const SeenFace seen = colors_.plainRows().see(run, face, row, column, light);
        I8 pixels[CellSize];
        if (face.isOneOfMany)
            for (int y = 0; y < part.height; ++y)
                pixels[y] = pixelsOfMany(seen, y, allInts(number), allInts(-1));
        else
            colors_.plainRows().findPixels(seen, 0, CellSize, pixels);
        for (int y = 0; y < part.height; ++y)
            write(part, y, pixels[y]);
        return true;
    }

    bool paintFaces(int row, int column, const PicturePart& part)
    {
        const std::int32_t* const faces =
            memory_.seen.samples.data() + (row * CellsAcross + column) * Groups * 8;
        if constexpr (GroupsAcross == 1)
            return paintSamples(faces, row, column, part);
        else
            return !memory_.seen.cells.narrow[row][column] && showsMany(row, column) &&
                   paintMeans(faces, row, column, part);
    }

    struct SharingFace {
        const FaceRun* run;
        const PlainFace* face;
        const FaceColor* even; // if it has only one colour in the cell
        FaceColor here;        // where that one is different elsewhere
        CellLight light;
    };

    using FaceSet = std::uint64_t; // a bit for each of those that share the cell
    static_assert(CellFaces::Most <= 64);

    // Each face is coloured once for a pixel, and counts by its part of it.
    bool paintShared(int row, int column, const PicturePart& part)
    {
        if (!cellFaces_.choose(row, column))
            return false;
        for (int i = 0; i < cellFaces_.count(); ++i) {
            const std::int32_t number = cellFaces_.number(i);
            const PlainFace& face = colors_.faceOf(number);
            const FaceRun& run = memory_.seen.runs[number];
            if (!colors_.isPlain(face, run) || (face.isOneOfMany && isSmooth(frame_, *run.shape)))
                return false;
        }
        // Only now, since describing a face may move the others.
        for (int i = 0; i < cellFaces_.count(); ++i)
            describeSharing(cellFaces_.number(i), row, column, sharing_[i]);
        cellFaces_.findParts(areSharp());
        Vector<F8> pixels[CellSize] = {};
        FaceSet many = 0;
        for (int i = 0; i < cellFaces_.count(); ++i) {
            if (!sharing_[i].even && sharing_[i].face->isOneOfMany)
                many |= FaceSet{1} << i;
            else if (cellFaces_.rows(i))
                addPart(i, placeCell(row, column), pixels);
        }
        while (many)
            many = addMany(many, placeCell(row, column), pixels);
        for (int y = 0; y < part.height; ++y)
            write(part, y, toPixels(frame_, pixels[y]));
        return true;
    }

    static Vector<F8> withinWhite(const Vector<F8>& color)
    {
        return {clamp(color.x, 0, 1), clamp(color.y, 0, 1), clamp(color.z, 0, 1)};
    }

    void addPart(int i, CellPlace place, Vector<F8> (&pixels)[CellSize])
    {
        const int first = __builtin_ctz(cellFaces_.rows(i)), last = 32 - __builtin_clz(cellFaces_.rows(i));
        const SharingFace& face = sharing_[i];
        const auto add = [&](int y, const Vector<F8>& color) {
            pixels[y] = pixels[y] + withinWhite(color) * cellFaces_.part(i, y);
        };
        if (face.even) {
            const auto& [red, green, blue] = face.even->light;
            for (int y = first; y < last; ++y)
                add(y, {all(red), all(green), all(blue)});
            return;
        }
        Vector<F8> colors[CellSize];
        findLight({*face.run, *face.face, face.light, place.x, place.y}, cellFaces_.number(i), first, last,
                  colors);
        for (int y = first; y < last; ++y)
            add(y, colors[y]);
    }

    // Small faces of one shape, a bit for each that is left. Most pixels have only one or two of them, so
    // those of a whole row get their colours together. Answers which faces are of other shapes.
    FaceSet addMany(FaceSet faces, CellPlace place, Vector<F8> (&pixels)[CellSize])
    {
        const FaceRun& run = *sharing_[__builtin_ctzll(faces)].run;
        FaceSet own = 0;
        for (FaceSet left = faces; left; left &= left - 1)
            if (const int i = __builtin_ctzll(left); sharing_[i].run->shapeNumber == run.shapeNumber)
                own |= FaceSet{1} << i;
        colors_.manyFaces().choose(run);
        const F8 x = LaneNumbers + (place.x + 0.5f);
        for (int y = 0; y < CellSize; ++y) {
            F8 parts[CellFaces::Most];
            for (FaceSet left = own; left; left &= left - 1)
                parts[__builtin_ctzll(left)] = cellFaces_.part(__builtin_ctzll(left), y);
            for (;;) {
                I8 numbers{};
                F8 part{};
                for (FaceSet left = own; left; left &= left - 1) {
                    const int i = __builtin_ctzll(left);
                    const I8 isNext = (parts[i] > 0.0f) & (numbers == 0);
                    numbers = isNext ? allInts(cellFaces_.number(i)) : numbers;
                    part = isNext ? parts[i] : part;
                    parts[i] = isNext ? F8{} : parts[i];
                }
                if (!bits(numbers != 0))
                    break;
                const F8 middle = all(place.y + 0.5f + static_cast<float>(y));
                pixels[y] = pixels[y] +
                            withinWhite(colors_.manyFaces().colorAt(numbers, numbers != 0, x, middle)) * part;
            }
        }
        return faces & ~own;
    }

    void describeSharing(std::int32_t number, int row, int column, SharingFace& sharing)
    {
        const FaceRun& run = memory_.seen.runs[number];
        const PlainFace& face = colors_.faceOf(number);
        const FaceColor& color = colors_.colorOf(number);
        sharing.run = &run;
        sharing.face = &face;
        sharing.even = &color;
        if (color.pixel != FaceColor::Varies)
            return;
        const SeenFace seen = colors_.plainRows().see(run, face, row, column, sharing.light);
        if (face.isOneOfMany || face.hasPicture || !seen.findOneColor(sharing.here))
            sharing.even = nullptr;
        else if (sharing.light.change != LightChange::None)
            sharing.even = &sharing.here;
    }

    // Whether the faces' colours differ by more than the threshold, or may do so.
    bool areSharp() const
    {
        if (!frame_.refinement.isOn)
            return false;
        LightRange range;
        for (int i = 0; i < cellFaces_.count(); ++i) {
            if (!sharing_[i].even)
                return true;
            range.add(*sharing_[i].even);
        }
        return range.isSharp(frame_.refinement);
    }

    // Where each pixel has one sample.
    bool paintSamples(const std::int32_t* faces, int row, int column, const PicturePart& part)
    {
        I8 pixels[CellSize];
        unsigned left[Groups]; // samples that have no colour yet, a bit for each
        const bool looksUp = showsMany(row, column);
        // The whole cell first: to read eight pixels that were just written one by one takes long.
        alignas(32) std::int32_t found[CellSize * CellSize];
        for (int i = 0; looksUp && i < CellSize * CellSize; ++i)
            found[i] = static_cast<std::int32_t>(colors_.colorOf(faces[i]).pixel);
        for (int y = 0; y < CellSize; ++y) {
            left[y] = 0xFF;
            if (looksUp) {
                pixels[y] = load(found + CellSize * y);
                left[y] = ~bits(pixels[y]) & 0xFF;
            }
        }
        const bool isPlain =
            visitFaces(faces, left, row, column, [&](const SeenFace& seen, const SeenRows& rows) {
                I8 own[CellSize];
                if (!seen.face.isOneOfMany)
                    colors_.plainRows().findPixels(seen, rows.first, rows.last, own);
                for (int y = rows.first; y < rows.last; ++y) {
                    const I8 lanes = rows.lanes[y][0];
                    if (seen.face.isOneOfMany && bits(lanes))
                        own[y] = pixelsOfMany(seen, y, load(faces + 8 * y), lanes);
                    pixels[y] = lanes ? own[y] : pixels[y];
                }
            });
        for (int y = 0; isPlain && y < part.height; ++y)
            write(part, y, pixels[y]);
        return isPlain;
    }

    // Where each pixel has four, all on faces of one colour, and none differ so much that more samples would
    // show it.
    bool paintMeans(const std::int32_t* faces, int row, int column, const PicturePart& part)
    {
        if (!areAlike(faces, row, column))
            return false;
        const FaceColor* const colors = memory_.faceColors.data();
        // No sample counts as more than white.
        const auto lightOf = [&](std::int32_t face) {
            return _mm_min_ps(_mm_load_ps(colors[face].light), _mm_set1_ps(1));
        };
        for (int y = 0; y < part.height; ++y) {
            alignas(16) float sums[CellSize][4];
            for (int x = 0; x < CellSize; ++x) {
                const std::int32_t* const own = faces + (y * CellSize + x) * 4;
                _mm_store_ps(sums[x], _mm_add_ps(_mm_add_ps(lightOf(own[0]), lightOf(own[1])),
                                                 _mm_add_ps(lightOf(own[2]), lightOf(own[3]))));
            }
            const Columns light = toColumns(sums[0]);
            write(part, y, toPixels(frame_, {light.x * 0.25f, light.y * 0.25f, light.z * 0.25f}));
        }
        return true;
    }

    // Whether all faces of a mixed cell have one colour each, and those hardly differ.
    bool areAlike(const std::int32_t* faces, int row, int column)
    {
        const int entries = memory_.seen.cells.entries[row][column];
        if (entries >= TileCells::MostEntered)
            return false;
        const std::int32_t* const entered = memory_.seen.cells.entered[row][column];
        // What was there first is often hidden by the others.
        I8 showsFirst{};
        for (int group = 0; group < Groups; ++group)
            showsFirst |= load(faces + 8 * group) == entered[0];
        LightRange range;
        for (int i = bits(showsFirst) ? 0 : 1; i <= entries; ++i) {
            const FaceColor& color = colors_.colorOf(entered[i]);
            if (color.pixel == FaceColor::Varies)
                return false;
            range.add(color);
        }
        return !frame_.refinement.isOn || !range.isSharp(frame_.refinement);
    }

    // Few faces are coloured sooner one by one, and there is nothing to look up where colours vary.
    bool showsMany(int row, int column)
    {
        constexpr int Few = 4;
        const std::int32_t* const faces =
            memory_.seen.samples.data() + (row * CellsAcross + column) * Groups * 8;
        return memory_.seen.cells.entries[row][column] > Few &&
               colors_.colorOf(faces[Groups * 4 + 4]).pixel != FaceColor::Varies;
    }

    // The rows of pixels from the first one that shows a face to the last, and which samples do.
    struct SeenRows {
        int first, last;
        I8 lanes[CellSize][GroupsAcross];
    };

    // Tells `visit` where each face is seen, until no sample is left that has a bit. False when a face is not
    // plain.
    template <class Visit>
    bool visitFaces(const std::int32_t* faces, unsigned (&left)[Groups], int row, int column,
                    const Visit& visit)
    {
        for (int first = 0; first < Groups; ++first) {
            while (left[first]) {
                const std::int32_t number = faces[8 * first + __builtin_ctz(left[first])];
                const FaceRun& run = memory_.seen.runs[number];
                const PlainFace& face = colors_.faceOf(number);
                if (!colors_.isPlain(face, run))
                    return false;
                SeenRows rows;
                rows.first = rows.last = first / GroupsAcross;
                for (int y = rows.first; y < CellSize; ++y) {
                    unsigned any = 0;
                    for (int i = 0; i < GroupsAcross; ++i) {
                        const I8 numbers = load(faces + 8 * (y * GroupsAcross + i));
                        rows.lanes[y][i] =
                            face.isOneOfMany ? colors_.manyFaces().findOwn(numbers) : numbers == number;
                        const unsigned found = bits(rows.lanes[y][i]);
                        left[y * GroupsAcross + i] &= ~found;
                        any |= found;
                    }
                    if (any)
                        rows.last = y + 1;
                }
                CellLight light;
                visit(colors_.plainRows().see(run, face, row, column, light), rows);
            }
        }
        return true;
    }

    void colorRowOfMany(const SeenFace& seen, int row, int firstGroup, const I8 (&lanes)[GroupsAcross]) const
    {
        if constexpr (GroupsAcross > 1)
            if (!colors_.manyFaces().areSmooth())
                return colors_.manyFaces().colorRow(firstGroup, toColumns(samples_.x[row * GroupsAcross]),
                                                    toColumns(samples_.y[row * GroupsAcross]),
                                                    {seen.left, seen.bottom});
        for (int i = 0; i < GroupsAcross; ++i)
            if (bits(lanes[i]))
                put(firstGroup + i, lanes[i],
                    colors_.manyFaces().colorAt(load(memory_.seen.samples.data() + 8 * (firstGroup + i)),
                                                lanes[i],
                                                load(samples_.x[row * GroupsAcross + i]) + seen.left,
                                                load(samples_.y[row * GroupsAcross + i]) + seen.bottom));
    }

    I8 pixelsOfMany(const SeenFace& seen, int row, I8 numbers, I8 lanes) const
    {
        return toPixels(frame_, colors_.manyFaces().colorAt(numbers, lanes, seen.x(), seen.y(row)));
    }

    // The light of a face in rows of pixels in which others may be seen, too.
    void findLight(const SeenFace& seen, std::int32_t number, int first, int last,
                   Vector<F8> (&colors)[CellSize])
    {
        if (seen.face.isOneOfMany) {
            colors_.manyFaces().choose(seen.run);
            for (int y = first; y < last; ++y)
                colors[y] = colors_.manyFaces().colorAt(allInts(number), allInts(-1), seen.x(), seen.y(y));
            return;
        }
        SampleQuads quads[CellSize];
        colors_.plainRows().findColors(seen, first, last, quads);
        for (int y = first; y < last; ++y)
            colors[y] = toLight(quads[y]);
    }

    void put(int group, I8 lanes, const Vector<F8>& color) const
    {
        const F8 channels[3]{color.x, color.y, color.z};
        for (int i = 0; i < 3; ++i)
            putChannel(i, group, lanes, channels[i]);
    }
    void putChannel(int channel, int group, I8 lanes, F8 light) const
    {
        float* const to = memory_.colors[channel].data() + 8 * group;
        store(to, lanes ? light : load(to));
    }

    // A row of pixels, each for all of its samples in these lanes.
    void putPixels(int firstGroup, const I8 (&lanes)[GroupsAcross], const Vector<F8>& color) const
    {
        if constexpr (GroupsAcross == 1) {
            put(firstGroup, lanes[0], color);
        } else {
            const F8 channels[3]{color.x, color.y, color.z};
            for (int i = 0; i < 3; ++i) {
                const F8 v = channels[i];
                putChannel(i, firstGroup, lanes[0], __builtin_shufflevector(v, v, 0, 0, 0, 0, 1, 1, 1, 1));
                putChannel(i, firstGroup + 1, lanes[1],
                           __builtin_shufflevector(v, v, 2, 2, 2, 2, 3, 3, 3, 3));
                putChannel(i, firstGroup + 2, lanes[2],
                           __builtin_shufflevector(v, v, 4, 4, 4, 4, 5, 5, 5, 5));
                putChannel(i, firstGroup + 3, lanes[3],
                           __builtin_shufflevector(v, v, 6, 6, 6, 6, 7, 7, 7, 7));
            }
        }
    }

    const FrameData& frame_;
    const SampleGrid& samples_;
    ColorMemory& memory_;
    TileColors colors_;
    CellFaces cellFaces_;
    SharingFace sharing_[CellFaces::Most];
};

} // namespace qorin::QORIN_LEVEL
