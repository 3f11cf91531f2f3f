// Colours the cells of a tile in which only plain faces are seen: a row of pixels at once, and each face only
// once for a pixel. Where nobody needs the colours of single samples they go straight into the picture.
//
//     PlainCells<Groups> cells(frame, samples, place, memory);
//     if (!cells.paint(row, column, part) && !cells.color(row, column))
//         ...                                   // something in it takes the general way
#pragma once

#include "render/kernels/cell_faces.h"
#include "render/kernels/many_faces.h"
#include "render/kernels/pixels.h"
#include "render/kernels/plain_faces.h"

namespace qorin::QORIN_LEVEL {

// The pixels of a cell, or of several side by side, as far as they lie in the picture.
struct PicturePart {
    std::uint8_t* pixels; // the lower left one
    int width, height;
};

// Places in a square that tell what lies between: its corners, and some more to see whether that is true.
constexpr F8 SquareX{0, 1, 0, 1, 0.5f, 0.5f, 0, 0.75f}, SquareY{0, 0, 1, 1, 0.5f, 0, 0.5f, 0.75f};

// How far the values there are from what the corners tell.
QORIN_INLINE F8 findBend(F8 values)
{
    const F8 low = values[0] + SquareX * (values[1] - values[0]),
             high = values[2] + SquareX * (values[3] - values[2]);
    return abs(values - (low + SquareY * (high - low)));
}

// What changes evenly across a cell. The corners are the middles of the outermost pixels of a square, and the
// cell's lower left pixel is any pixel of it.
struct EvenRows {
    F8 lowest, step;

    EvenRows() = default;
    template <class Corners>
    EvenRows(const Corners& corners, int size, int x, int y)
    {
        const float part = 1 / static_cast<float>(size - 1);
        const F8 across = (LaneNumbers + static_cast<float>(x)) * part,
                 low = corners[0] + across * (corners[1] - corners[0]),
                 high = corners[2] + across * (corners[3] - corners[2]);
        step = (high - low) * part;
        lowest = low + step * static_cast<float>(y);
    }
    F8 at(int row) const { return lowest + step * static_cast<float>(row); }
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
    PlainCells(const FrameData& frame, const SampleGrid& samples, const TilePlace& place, TileMemory& memory)
        : frame_(frame),
          samples_(samples),
          place_(place),
          memory_(memory),
          manyFaces_(frame, place),
          cellFaces_(frame, memory)
    {
        memory.plainFaces.count = 0;
        makeRoom(memory.plainFaces, FirstFace);
        memory.plainFaces.items[1] = describeBackground(frame);
        memory.plainFaces.items[OneOfMany] = {};
        memory.plainFaces.items[OneOfMany].isOneOfMany = true;
        memory.plainFaces.count = FirstFace;
        memory.runs.items[TileCells::Empty].color = 1;
        memory.faceColors.count = 0;
        makeRoom(memory.faceColors, memory.runs.count);
        std::memset(memory.faceColors.items, 0, sizeof(FaceColor) * memory.runs.count);
        for (TileArray<float>& colors : memory.colors) {
            colors.count = 0;
            makeRoom(colors, CellsAcross * CellsAcross * Groups * 8);
        }
    }

    // Colours a cell in the picture. False when that is not possible.
    bool paint(int row, int column, const PicturePart& part)
    {
        if (part.width == 0 || part.height == 0)
            return true;
        const std::int32_t number = memory_.cells.face[row][column];
        if constexpr (GroupsAcross > 1)
            if (number == TileCells::Shared)
                return paintShared(row, column, part);
        return number == TileCells::Mixed ? paintFaces(row, column, part)
                                          : paintFace(number, row, column, part);
    }

    // Colours a whole row of cells, in which only one colour is seen.
    bool paintRow(int row, const PicturePart& part)
    {
        const std::int32_t number = memory_.cells.face[row][0];
        if (number < 0 || bits(load(memory_.cells.face[row]) != number) ||
            bits(load(memory_.cells.layer[row]) != 0))
            return false;
        const std::uint32_t pixel = colorOf(number).pixel;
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
        const std::int32_t face = memory_.cells.face[row][column];
        const int firstGroup = (row * CellsAcross + column) * Groups;
        std::int32_t* const faces = memory_.faces + 8 * firstGroup;
        unsigned left[Groups]; // samples that have no colour yet, a bit for each
        const bool looksUp = face == TileCells::Mixed && showsMany(row, column);
        for (int group = 0; group < Groups; ++group) {
            left[group] = 0xFF;
            if (face != TileCells::Mixed)
                store(faces + 8 * group, allInts(face));
            if (!looksUp)
                continue;
            const Columns colors = colorsOf(faces + 8 * group);
            left[group] = ~bits((I8)colors.w) & 0xFF;
            put(firstGroup + group, allInts(-1), {colors.x, colors.y, colors.z});
        }
        // Through dark glass one sees how far beyond white it is, and both eyes get a mean of the channels.
        const bool needsAllLight = memory_.cells.layer[row][column] || frame_.eye != Eye::Only;
        return visitFaces(faces, left, row, column, [&](const Seen& seen, const SeenRows& rows) {
            const bool isOneOfMany = seen.face.isOneOfMany || (seen.face.isCutOff && needsAllLight);
            SampleQuads colors[CellSize];
            if (isOneOfMany)
                manyFaces_.choose(*seen.run.shape);
            else
                findColors(seen, rows.first, rows.last, colors);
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
    static constexpr int GroupsAcross = Groups / CellSize;       // of samples, in a row of pixels
    static constexpr std::uint32_t OneOfMany = 2, FirstFace = 3; // among the plain faces

    struct CellShine {
        bool isAny = false, isEven = true;
        EvenRows rows;
    };

    void write(const PicturePart& part, int row, I8 pixels) const
    {
        writePixels(part.pixels + frame_.stride * row, pixels, part.width);
    }

    bool paintFace(std::int32_t number, int row, int column, const PicturePart& part)
    {
        const PlainFace& face = faceOf(number);
        const FaceRun& run = memory_.runs.items[number];
        // What is round changes within a pixel, and needs the colours of all samples.
        if (!isPlain(face, run) || (GroupsAcross > 1 && face.isOneOfMany && isSmooth(frame_, *run.shape)))
            return false;
        const Seen seen = see(run, face, row, column);
        I8 pixels[CellSize];
        if (face.isOneOfMany)
            for (int y = 0; y < part.height; ++y)
                pixels[y] = pixelsOfMany(seen, y, allInts(number), allInts(-1));
        else
            findPixels(seen, 0, CellSize, pixels);
        for (int y = 0; y < part.height; ++y)
            write(part, y, pixels[y]);
        return true;
    }

    bool paintFaces(int row, int column, const PicturePart& part)
    {
        const std::int32_t* const faces = memory_.faces + (row * CellsAcross + column) * Groups * 8;
        if constexpr (GroupsAcross == 1)
            return paintSamples(faces, row, column, part);
        else
            return showsMany(row, column) && paintMeans(faces, row, column, part);
    }

    struct SharingFace {
        const FaceRun* run;
        const PlainFace* face;
        const FaceColor* even; // if it has only one colour in the cell
        CellShine shine;
    };

    // Each face is coloured once for a pixel, and counts by its part of it.
    bool paintShared(int row, int column, const PicturePart& part)
    {
        if (!cellFaces_.choose(row, column))
            return false;
        for (int i = 0; i < cellFaces_.count(); ++i) {
            const std::int32_t number = cellFaces_.number(i);
            const PlainFace& face = faceOf(number);
            const FaceRun& run = memory_.runs.items[number];
            if (!isPlain(face, run) || (face.isOneOfMany && isSmooth(frame_, *run.shape)))
                return false;
        }
        // Only now, since describing a face may move the others.
        for (int i = 0; i < cellFaces_.count(); ++i)
            describeSharing(cellFaces_.number(i), row, column, sharing_[i]);
        cellFaces_.findParts(areSharp());
        Vector<F8> pixels[CellSize] = {};
        unsigned many = 0;
        for (int i = 0; i < cellFaces_.count(); ++i) {
            if (!sharing_[i].even && sharing_[i].face->isOneOfMany)
                many |= 1u << i;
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
        findLight({*face.run, *face.face, face.shine, place.x, place.y}, cellFaces_.number(i), first, last,
                  colors);
        for (int y = first; y < last; ++y)
            add(y, colors[y]);
    }

    // Small faces of one shape, a bit for each that is left. Most pixels have only one or two of them, so
    // those of a whole row get their colours together. Answers which faces are of other shapes.
    unsigned addMany(unsigned faces, CellPlace place, Vector<F8> (&pixels)[CellSize])
    {
        const FaceRun& run = *sharing_[__builtin_ctz(faces)].run;
        unsigned own = 0;
        for (unsigned left = faces; left; left &= left - 1)
            if (const int i = __builtin_ctz(left); sharing_[i].run->shapeNumber == run.shapeNumber)
                own |= 1u << i;
        manyFaces_.choose(*run.shape);
        const F8 x = LaneNumbers + (place.x + 0.5f);
        for (int y = 0; y < CellSize; ++y) {
            F8 parts[CellFaces::Most];
            for (unsigned left = own; left; left &= left - 1)
                parts[__builtin_ctz(left)] = cellFaces_.part(__builtin_ctz(left), y);
            for (;;) {
                I8 numbers{};
                F8 part{};
                for (unsigned left = own; left; left &= left - 1) {
                    const int i = __builtin_ctz(left);
                    const I8 isNext = (parts[i] > 0.0f) & (numbers == 0);
                    numbers = isNext ? allInts(cellFaces_.number(i)) : numbers;
                    part = isNext ? parts[i] : part;
                    parts[i] = isNext ? F8{} : parts[i];
                }
                if (!bits(numbers != 0))
                    break;
                const F8 middle = all(place.y + 0.5f + static_cast<float>(y));
                pixels[y] = pixels[y] + withinWhite(colorMany(run, numbers, numbers != 0, x, middle)) * part;
            }
        }
        return faces & ~own;
    }

    void describeSharing(std::int32_t number, int row, int column, SharingFace& sharing)
    {
        const FaceRun& run = memory_.runs.items[number];
        const PlainFace& face = faceOf(number);
        const FaceColor& color = colorOf(number);
        sharing.run = &run;
        sharing.face = &face;
        sharing.even = &color;
        if (color.pixel != FaceColor::Varies)
            return;
        sharing.shine = see(run, face, row, column).shine;
        if (face.isOneOfMany || face.hasPicture || sharing.shine.isAny)
            sharing.even = nullptr;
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
            found[i] = static_cast<std::int32_t>(colorOf(faces[i]).pixel);
        for (int y = 0; y < CellSize; ++y) {
            left[y] = 0xFF;
            if (looksUp) {
                pixels[y] = load(found + CellSize * y);
                left[y] = ~bits(pixels[y]) & 0xFF;
            }
        }
        const bool isPlain =
            visitFaces(faces, left, row, column, [&](const Seen& seen, const SeenRows& rows) {
                I8 own[CellSize];
                if (!seen.face.isOneOfMany)
                    findPixels(seen, rows.first, rows.last, own);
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
        const FaceColor* const colors = memory_.faceColors.items;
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
        const int entries = memory_.cells.entries[row][column];
        if (entries >= TileCells::MostEntered)
            return false;
        const std::int32_t* const entered = memory_.cells.entered[row][column];
        // What was there first is often hidden by the others.
        I8 showsFirst{};
        for (int group = 0; group < Groups; ++group)
            showsFirst |= load(faces + 8 * group) == entered[0];
        LightRange range;
        for (int i = bits(showsFirst) ? 0 : 1; i <= entries; ++i) {
            const FaceColor& color = colorOf(entered[i]);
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
        const std::int32_t* const faces = memory_.faces + (row * CellsAcross + column) * Groups * 8;
        return memory_.cells.entries[row][column] > Few &&
               colorOf(faces[Groups * 4 + 4]).pixel != FaceColor::Varies;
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

    const FaceColor& colorOf(std::int32_t number)
    {
        const FaceColor& color = memory_.faceColors.items[number];
        if (color.pixel == FaceColor::Unknown)
            findColor(number);
        return color;
    }

    void findColor(std::int32_t number)
    {
        const FaceRun& run = memory_.runs.items[number];
        const PlainFace& face = faceOf(number);
        if (face.isOneOfMany && run.isSmall && !isSmooth(frame_, *run.shape) &&
            !showsPicture(frame_, *run.shape))
            return findSmallColors(run);
        const bool varies = !face.isPlain || face.isOneOfMany || face.hasPicture || face.mayShine;
        const auto& [red, green, blue] = face.channels;
        memory_.faceColors.items[number] = {{red.own, green.own, blue.own},
                                            varies ? std::uint32_t{FaceColor::Varies} : face.pixel};
    }

    // Of all small faces of the shape. Each is so small that a highlight hardly changes on it.
    void findSmallColors(const FaceRun& run)
    {
        const std::uint32_t* const runs = memory_.firstRuns.items + run.shapeNumber;
        manyFaces_.choose(*run.shape);
        const float mostSize = manyFaces_.arePlain() ? findEvenSize() : 0;
        for (std::uint32_t first = runs[0]; first < runs[1]; first += 8) {
            I8 numbers;
            F8 x, y;
            for (int lane = 0; lane < 8; ++lane) {
                const std::uint32_t i = first + static_cast<std::uint32_t>(lane);
                numbers[lane] = static_cast<std::int32_t>(i < runs[1] ? i : first);
                const FaceRun& face = memory_.runs.items[numbers[lane]];
                x[lane] = static_cast<float>(face.middleX);
                y[lane] = static_cast<float>(face.middleY);
            }
            const Vector<F8> light =
                manyFaces_.colorAt(memory_.runs.items, numbers, x * 0.5f - HalfTile, y * 0.5f - HalfTile);
            alignas(32) FaceColor colors[8];
            toRecords({light.x, light.y, light.z, (F8)toPixels(frame_, light)}, colors->light, 4);
            for (std::uint32_t i = first; i < first + 8 && i < runs[1]; ++i) {
                const FaceRun& face = memory_.runs.items[i];
                if (!face.isSmall)
                    continue;
                FaceColor& color = memory_.faceColors.items[i];
                color = colors[i - first];
                if (face.size > mostSize)
                    color.pixel = FaceColor::Varies;
            }
        }
    }

    // How many pixels a face of the present surface may measure for that.
    float findEvenSize() const
    {
        constexpr float Unseen = 0.004f, Everything = 255;
        const PlainSurface& surface = manyFaces_.surface();
        if (!surface.highlights)
            return Everything;
        if (frame_.view.isParallel)
            return 0;
        float shine = 0;
        for (int i = 0; i < 3; ++i)
            shine = max(shine, surface.color[i] * surface.shineOfSurface + surface.shine[i]);
        // A highlight moves half as fast as the eye, and no sample is farther from the middle than 0.7 times
        // the size.
        const float change = 0.4f * surface.highlights->steepness * strengthOf(frame_.workLights) * shine /
                             frame_.view.focalLength;
        return change * Everything > Unseen ? Unseen / change : Everything;
    }

    // One face in a cell, or all of one shape.
    struct Seen {
        const FaceRun& run;
        const PlainFace& face;
        CellShine shine;
        float left, bottom;

        // The middles of a row of pixels.
        F8 x() const { return LaneNumbers + (left + 0.5f); }
        F8 y(int row) const { return all(bottom + 0.5f + static_cast<float>(row)); }
    };

    Seen see(const FaceRun& run, const PlainFace& face, int row, int column) const
    {
        const auto corner = placeCell(row, column);
        CellShine shine;
        if (face.shine.isEven) {
            shine = {
                face.shine.isAny, true, {face.shine.corners, TileSize, column * CellSize, row * CellSize}};
        } else if (face.mayShine) {
            const SquareShine cell = findShine(face, run, corner.x, corner.y, CellSize);
            shine = {cell.isAny, cell.isEven, {cell.corners, CellSize, 0, 0}};
        }
        return {run, face, shine, corner.x, corner.y};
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
                const FaceRun& run = memory_.runs.items[number];
                const PlainFace& face = faceOf(number);
                if (!isPlain(face, run))
                    return false;
                SeenRows rows;
                rows.first = rows.last = first / GroupsAcross;
                for (int y = rows.first; y < CellSize; ++y) {
                    unsigned any = 0;
                    for (int i = 0; i < GroupsAcross; ++i) {
                        const I8 numbers = load(faces + 8 * (y * GroupsAcross + i));
                        rows.lanes[y][i] = face.isOneOfMany ? lanesOfShape(numbers, run) : numbers == number;
                        const unsigned found = bits(rows.lanes[y][i]);
                        left[y * GroupsAcross + i] &= ~found;
                        any |= found;
                    }
                    if (any)
                        rows.last = y + 1;
                }
                visit(see(run, face, row, column), rows);
            }
        }
        return true;
    }

    void colorRowOfMany(const Seen& seen, int row, int firstGroup, const I8 (&lanes)[GroupsAcross]) const
    {
        if constexpr (GroupsAcross > 1)
            if (!isSmooth(frame_, *seen.run.shape))
                return colorSamples(seen, row, firstGroup);
        for (int i = 0; i < GroupsAcross; ++i)
            if (bits(lanes[i]))
                put(firstGroup + i, lanes[i],
                    colorMany(seen.run, load(memory_.faces + 8 * (firstGroup + i)), lanes[i],
                              load(samples_.x[row * GroupsAcross + i]) + seen.left,
                              load(samples_.y[row * GroupsAcross + i]) + seen.bottom));
    }

    I8 pixelsOfMany(const Seen& seen, int row, I8 numbers, I8 lanes) const
    {
        return toPixels(frame_, colorMany(seen.run, numbers, lanes, seen.x(), seen.y(row)));
    }

    // Of a face, from the first row of a cell to before the last one.
    void findPixels(const Seen& seen, int first, int last, I8 (&pixels)[CellSize]) const
    {
        if (!seen.face.hasPicture && !seen.shine.isAny) {
            for (int y = first; y < last; ++y)
                pixels[y] = allInts(static_cast<std::int32_t>(seen.face.pixel));
            return;
        }
        SampleQuads colors[CellSize];
        findColors(seen, first, last, colors);
        for (int y = first; y < last; ++y)
            pixels[y] = toPixels(frame_, colors[y]);
    }

    void findColors(const Seen& seen, int first, int last, SampleQuads (&colors)[CellSize]) const
    {
        const PlainFace& face = seen.face;
        const LevelOfAll level(face.picture);
        // First all places and then all texels: to go from one to the other takes long, and rows need not
        // wait for each other.
        TexelPlaces places[CellSize];
        if (face.hasPicture && !placeEvenly(seen, level, first, last, places))
            placeExactly(seen, level, first, last, places);
        const PlainFace::Steps& steps = face.steps;
        const I8 own = repeat(steps.own), ofTexel = repeat(steps.ofTexel), shine = repeat(steps.shine),
                 ofTexelShine = repeat(steps.ofTexelShine);
        for (int y = first; y < last; ++y) {
            const SampleQuads texels = face.hasPicture ? readTexels(level, places[y]) : SampleQuads{};
            SampleQuads& color = colors[y];
            color = texels.changed([&](I8 texel) { return addWithin(own, multiplyParts(texel, ofTexel)); });
            if (!seen.shine.isAny)
                continue;
            const F8 strength =
                seen.shine.isEven ? seen.shine.rows.at(y) : shineAt(face, seen.run, seen.x(), seen.y(y));
            const SampleQuads shown = SampleQuads::spread(truncate(strength * float{PlainFace::LightSteps}));
            const auto add = [&](I8 light, I8 texel, I8 part) {
                const I8 answer = addWithin(shine, multiplyParts(texel, ofTexelShine));
                return addWithin(light, multiplyParts(answer, part));
            };
            color = {add(color.low, texels.low, shown.low), add(color.high, texels.high, shown.high)};
        }
    }

    // The light of a face in rows of pixels in which others may be seen, too.
    void findLight(const Seen& seen, std::int32_t number, int first, int last, Vector<F8> (&colors)[CellSize])
    {
        if (seen.face.isOneOfMany) {
            manyFaces_.choose(*seen.run.shape);
            for (int y = first; y < last; ++y)
                colors[y] = manyFaces_.colorAt(memory_.runs.items, allInts(number), seen.x(), seen.y(y));
            return;
        }
        SampleQuads quads[CellSize];
        findColors(seen, first, last, quads);
        for (int y = first; y < last; ++y)
            colors[y] = toLight(quads[y]);
    }

    F8 depthAt(const FaceRun& run, F8 x, F8 y) const
    {
        return frame_.view.isParallel ? all(1) : 1.0f / keyAt(run, x, y);
    }

    void placeExactly(const Seen& seen, const LevelOfAll& level, int first, int last,
                      TexelPlaces (&places)[CellSize]) const
    {
        const PlainFace& face = seen.face;
        const F8 x = seen.x();
        for (int row = first; row < last; ++row) {
            const F8 y = seen.y(row), depth = depthAt(seen.run, x, y);
            const auto place = [&](const float(&plane)[3], float lowest, float highest) {
                return clamp((plane[0] * x + (plane[1] * y + plane[2])) * depth, lowest, highest);
            };
            places[row] = placeTexels(level, place(face.u, face.lowestU, face.highestU),
                                      place(face.v, face.lowestV, face.highestV));
        }
    }

    // From the corners of the cell, as most faces are so flat in it that this shows no difference. Else
    // false.
    bool placeEvenly(const Seen& seen, const LevelOfAll& level, int first, int last,
                     TexelPlaces (&places)[CellSize]) const
    {
        constexpr float Unseen = TexelSteps / 16.0f, Across = CellSize - 1;
        const PlainFace& face = seen.face;
        if (face.highestU > 1 || face.highestV > 1)
            return false;
        const F8 x = SquareX * Across + (seen.left + 0.5f), y = SquareY * Across + (seen.bottom + 0.5f),
                 depth = depthAt(seen.run, x, y);
        const float columns = level.columns * TexelSteps, rows = level.rows * TexelSteps;
        const F8 u = (face.u[0] * x + (face.u[1] * y + face.u[2])) * depth * columns,
                 v = (face.v[0] * x + (face.v[1] * y + face.v[2])) * depth * rows;
        // Also no number is a reason.
        if (bits((findBend(u) < Unseen) & (findBend(v) < Unseen)) != 0xFF)
            return false;
        const EvenRows right(u, CellSize, 0, 0), up(v, CellSize, 0, 0);
        const float left = face.lowestU * columns, rightmost = face.highestU * columns,
                    lowest = face.lowestV * rows, highest = face.highestV * rows;
        for (int row = first; row < last; ++row)
            places[row] = placeTexels(level, truncate(clamp(right.at(row), left, rightmost)),
                                      truncate(clamp(up.at(row), lowest, highest)));
        return true;
    }

    const PlainFace& faceOf(std::int32_t number)
    {
        FaceRun& run = memory_.runs.items[number];
        if (!run.color && isOneOfMany(run))
            run.color = OneOfMany;
        if (!run.color) {
            makeRoom(memory_.plainFaces, 1);
            run.color = memory_.plainFaces.count++;
            PlainFace face = describeFace(frame_, place_, run);
            findTileShine(run, face);
            memory_.plainFaces.items[run.color] = face;
            // Its colours do not follow from a few planes.
            if (!face.isPlain && !face.isDeep)
                run.color = OneOfMany;
        }
        return memory_.plainFaces.items[run.color];
    }

    F8 shineAt(const PlainFace& face, const FaceRun& run, F8 x, F8 y) const
    {
        const auto [nx, ny, nz] = face.normal;
        const F8 key = keyAt(run, x, y);
        return lightAt(frame_.workLights, &run.shape->look->highlights, {all(nx), all(ny), all(nz)},
                       viewFrom(frame_.view, x + place_.x, y + place_.y, key))
            .shine;
    }

    // Where the corners of a square tell how bright it is elsewhere, nobody looks at its pixels.
    SquareShine findShine(const PlainFace& face, const FaceRun& run, float left, float bottom, int size) const
    {
        constexpr float Unseen = 0.003f;
        const float across = static_cast<float>(size - 1);
        const F8 shine =
            shineAt(face, run, SquareX * across + (left + 0.5f), SquareY * across + (bottom + 0.5f));
        return {bits(shine > 0.0f) != 0,
                !bits(findBend(shine) * face.mostShine > Unseen),
                {shine[0], shine[1], shine[2], shine[3]}};
    }

    // All of the tile, if no highlight is small enough to hide between the places that are looked at.
    void findTileShine(const FaceRun& run, PlainFace& face) const
    {
        constexpr float Wide = 0.25f;
        if (!face.mayShine || frame_.view.isParallel ||
            run.shape->look->highlights.steepness * HalfTile > Wide * frame_.view.focalLength)
            return;
        face.shine = findShine(face, run, -HalfTile, -HalfTile, TileSize);
        face.mayShine = face.shine.isAny || !face.shine.isEven;
    }

    // The small faces of a shape are coloured together, since each has only a few samples.
    bool isOneOfMany(const FaceRun& run) const
    {
        constexpr std::uint32_t FewFaces = 12;
        const PlacedShape& shape = *run.shape;
        const MeshArrays& mesh = *shape.mesh;
        return isSmooth(frame_, shape) ||
               (run.isSmall && (mesh.clusterCount > 1 || mesh.clusters->faceCount > FewFaces ||
                                !showsPicture(frame_, shape)));
    }

    bool isPlain(const PlainFace& face, const FaceRun& run)
    {
        if (!face.isOneOfMany)
            return face.isPlain;
        manyFaces_.choose(*run.shape);
        return manyFaces_.arePlain();
    }

    I8 lanesOfShape(I8 numbers, const FaceRun& run) const
    {
        const std::uint32_t* const first = memory_.firstRuns.items + run.shapeNumber;
        return (numbers >= static_cast<std::int32_t>(first[0])) &
               (numbers < static_cast<std::int32_t>(first[1]));
    }

    Vector<F8> colorMany(const FaceRun& run, I8 numbers, I8 lanes, F8 x, F8 y) const
    {
        // The others may show what has no place among the faces of the shape.
        const std::uint32_t first = memory_.firstRuns.items[run.shapeNumber];
        numbers = lanes ? numbers : allInts(static_cast<std::int32_t>(first));
        return manyFaces_.colorAt(memory_.runs.items, numbers, x, y);
    }

    // A row of pixels with four samples each, of flat faces. Every one is coloured once for a pixel, in the
    // middle of its samples there, and one of each pixel at a time.
    void colorSamples(const Seen& seen, int row, int firstGroup) const
    {
        I8 numbers[4], left[4];
        toColumns(memory_.faces + 8 * firstGroup, numbers);
        for (int i = 0; i < 4; ++i)
            left[i] = lanesOfShape(numbers[i], seen.run);
        Columns colors[3];
        for (int i = 0; i < 3; ++i)
            colors[i] = toColumns(memory_.colors[i].items + 8 * firstGroup);
        const Columns x = toColumns(samples_.x[row * GroupsAcross]),
                      y = toColumns(samples_.y[row * GroupsAcross]);
        const F8 places[4][2]{{x.x, y.x}, {x.y, y.y}, {x.z, y.z}, {x.w, y.w}};
        while (bits(left[0] | left[1] | left[2] | left[3])) {
            I8 next{};
            for (int i = 0; i < 4; ++i)
                next = left[i] ? numbers[i] : next;
            I8 areNext[4];
            F8 count{}, sumX{}, sumY{};
            for (int i = 0; i < 4; ++i) {
                areNext[i] = left[i] & (numbers[i] == next);
                left[i] &= ~areNext[i];
                count += areNext[i] ? all(1) : F8{};
                sumX += areNext[i] ? places[i][0] : F8{};
                sumY += areNext[i] ? places[i][1] : F8{};
            }
            const F8 share = 1.0f / max(count, all(1));
            const Vector<F8> color =
                colorMany(seen.run, next, next != 0, seen.left + sumX * share, seen.bottom + sumY * share);
            for (int i = 0; i < 4; ++i) {
                const auto take = [&](Columns& channel, F8 light) {
                    F8& sample = i == 0 ? channel.x : i == 1 ? channel.y : i == 2 ? channel.z : channel.w;
                    sample = areNext[i] ? light : sample;
                };
                take(colors[0], color.x);
                take(colors[1], color.y);
                take(colors[2], color.z);
            }
        }
        for (int i = 0; i < 3; ++i)
            toRecords(colors[i], memory_.colors[i].items + 8 * firstGroup, 4);
    }

    void put(int group, I8 lanes, const Vector<F8>& color) const
    {
        const F8 channels[3]{color.x, color.y, color.z};
        for (int i = 0; i < 3; ++i)
            putChannel(i, group, lanes, channels[i]);
    }
    void putChannel(int channel, int group, I8 lanes, F8 light) const
    {
        float* const to = memory_.colors[channel].items + 8 * group;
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
    const TilePlace place_;
    TileMemory& memory_;
    ManyFaces manyFaces_; // of the shape that was looked at last
    CellFaces cellFaces_;
    SharingFace sharing_[CellFaces::Most];
};

} // namespace qorin::QORIN_LEVEL
