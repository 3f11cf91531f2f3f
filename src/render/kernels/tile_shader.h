// Colours the samples of a tile: sorts them by the face that they show, shades each shape's in blocks, and
// puts transparent layers over what lies behind them.
#pragma once

#include "render/kernels/blocks.h"
#include "render/kernels/color_backdrop.h"
#include "render/kernels/face_corners.h"
#include "render/kernels/mixed_cells.h"

namespace qorin::QORIN_LEVEL {

template <int Groups>
class TileShader {
public:
    static constexpr int CellSamples = Groups * 8, TileSamples = CellSamples * CellsAcross * CellsAcross;
    static constexpr std::uint32_t MostColors = 8 * TileSamples; // at a time

    TileShader(const FrameData& frame, const SampleGrid& samples, const TilePlace& place, ColorMemory& memory)
        : frame_(frame),
          samples_(samples),
          place_(place),
          memory_(memory)
    {
    }

    // Afterwards the first TileSamples colours of the memory are those of the tile's samples. A bit for each
    // cell of a row says which are left out, and which have all colours but those of transparent faces. Only
    // some pixels of the others may be wanted; null stands for all.
    void shade(const std::uint8_t (&leftOut)[CellsAcross], const std::uint8_t (&haveOpaque)[CellsAcross],
               const TilePixels* wanted)
    {
        wanted_ = wanted;
        begin();
        for (int row = 0; row < CellsAcross; ++row) {
            for (int column = 0; column < CellsAcross; ++column) {
                if (leftOut[row] >> column & 1)
                    continue;
                if (!(haveOpaque[row] >> column & 1))
                    addOpaque(row, column);
                if (memory_.seen.cells.layer[row][column])
                    addLayers(row, column);
            }
        }
        shadeEntries();
    }

private:
    template <class T>
    static void setSize(TileArray<T>& array, std::uint32_t size)
    {
        array.count = 0;
        array.makeRoom(size);
        array.count = size;
    }

    // Keeps the colours that the tile's samples have.
    void begin()
    {
        for (int channel = 0; channel < 3; ++channel) {
            setSize(memory_.colors[channel], TileSamples);
            setSize(memory_.transmissions[channel], TileSamples);
        }
        setSize(memory_.faceEnds, memory_.seen.runs.count);
        for (std::uint32_t i = 0; i < memory_.faceEnds.count; ++i)
            memory_.faceEnds[i] = 0;
        memory_.entries.count = memory_.blendedLayers.count = 0;
    }

    bool isWanted(int row, int column, int group) const
    {
        constexpr int GroupsAcross = Groups / CellSize, Pixels = CellSize / GroupsAcross;
        return !wanted_ || wanted_->rows[row][column][group / GroupsAcross] >> group % GroupsAcross * Pixels &
                               ((1 << Pixels) - 1);
    }

    static int firstSampleOf(int row, int column) { return (row * CellsAcross + column) * CellSamples; }

    void addEntry(std::int32_t place, std::int32_t sample, std::int32_t face)
    {
        memory_.entries[memory_.entries.count++] = {place, sample, face};
        ++memory_.faceEnds[face];
    }

    void addOpaque(int row, int column)
    {
        memory_.entries.makeRoom(CellSamples);
        const int first = firstSampleOf(row, column);
        for (int group = 0; group < Groups; ++group) {
            if (!isWanted(row, column, group))
                continue;
            const I8 faces = MixedCells<Groups>::facesAt(memory_.seen, row, column, group);
            for (int lane = 0; lane < 8; ++lane) {
                const int sample = first + 8 * group + lane;
                if (faces[lane] != TileCells::Empty)
                    addEntry(sample, sample, faces[lane]);
            }
            if (bits(faces == std::int32_t{TileCells::Empty}))
                showBackground(row, column, group);
        }
    }

    // Also where there are faces, whose own colours come later.
    void showBackground(int row, int column, int group)
    {
        const float(&background)[3] = frame_.background;
        Vector<F8> color{all(background[0]), all(background[1]), all(background[2])};
        if (frame_.backdrop) {
            const auto place = placeCell(row, column);
            color = colorBackdrop(*frame_.backdrop, load(samples_.x[group]) + (place.x + place_.x),
                                  load(samples_.y[group]) + (place.y + place_.y));
        }
        const int first = firstSampleOf(row, column) + 8 * group;
        store(memory_.colors[0].data() + first, memory_.colors[1].data() + first,
              memory_.colors[2].data() + first, color);
    }

    // The farthest layer of each sample first, then the next nearer one, as long as any sample has one.
    void addLayers(int row, int column)
    {
        constexpr std::uint32_t LayersPerLook = 16;
        for (bool isAny = true; isAny;) {
            isAny = false;
            if (memory_.blendedLayers.count % LayersPerLook == LayersPerLook - 1)
                lookAtTime(frame_);
            memory_.blendedLayers.makeRoom(1);
            memory_.entries.makeRoom(CellSamples);
            BlendedLayer& blended = memory_.blendedLayers[memory_.blendedLayers.count];
            blended.firstSample = firstSampleOf(row, column);
            blended.firstPlace = static_cast<std::int32_t>(memory_.colors[0].count);
            for (int group = 0; group < Groups; ++group) {
                const I8 faces = isWanted(row, column, group) ? takeFarthest(row, column, group) : I8{};
                const unsigned found = bits(faces != 0);
                blended.samples[group] = static_cast<std::uint8_t>(found);
                for (unsigned left = found; left; left &= left - 1) {
                    const int sample = 8 * group + __builtin_ctz(left);
                    addEntry(blended.firstPlace + sample, blended.firstSample + sample, faces[sample & 7]);
                    isAny = true;
                }
            }
            if (!isAny)
                return;
            ++memory_.blendedLayers.count;
            for (int channel = 0; channel < 3; ++channel) {
                setSizeKeeping(memory_.colors[channel]);
                setSizeKeeping(memory_.transmissions[channel]);
            }
            // A thousand panes of glass behind each other have more samples than there is memory for.
            if (memory_.colors[0].count >= MostColors) {
                shadeEntries();
                begin();
            }
        }
    }

    // The farthest face in the layers of eight samples, which no longer have it then; 0 where none is left.
    I8 takeFarthest(int row, int column, int group)
    {
        const auto place = placeCell(row, column);
        const F8 x = load(samples_.x[group]) + place.x, y = load(samples_.y[group]) + place.y;
        F8 farthest = all(1e30f);
        I8 faces{}, layers{};
        for (std::int32_t i = memory_.seen.cells.layer[row][column]; i; i = memory_.layers[i].next) {
            const SampleLayer& layer = memory_.layers[i];
            if (!layer.samples[group])
                continue;
            const F8 key = keyAt(memory_.seen.runs[layer.face], x, y),
                     tolerance = toleranceOf(frame_.view, key);
            const I8 isOwn = lanesOf(layer.samples[group]);
            I8 isNext = isOwn & (key + tolerance < farthest);
            // Panes in one plane keep their order, whatever rounding makes of their distance.
            for (unsigned equal = bits(isOwn & ~isNext & (key - tolerance <= farthest)); equal;
                 equal &= equal - 1) {
                const int lane = __builtin_ctz(equal);
                isNext[lane] = comesFirst(memory_.seen, faces[lane], layer.face) ? -1 : 0;
            }
            farthest = isNext ? key : farthest;
            faces = isNext ? allInts(layer.face) : faces;
            layers = isNext ? allInts(i) : layers;
        }
        for (unsigned left = bits(faces != 0); left; left &= left - 1) {
            const int lane = __builtin_ctz(left);
            std::uint8_t& samples = memory_.layers[layers[lane]].samples[group];
            samples = static_cast<std::uint8_t>(samples & ~(1u << lane));
        }
        return faces;
    }

    static void setSizeKeeping(TileArray<float>& array)
    {
        array.makeRoom(CellSamples);
        array.count += CellSamples;
    }

    void shadeEntries()
    {
        sortEntries();
        const SampleEntry* entry = memory_.sortedEntries.data();
        for (std::uint32_t shape = 0; shape < memory_.seen.shapeCount; ++shape) {
            const std::uint32_t lastRun = memory_.seen.firstRuns[shape + 1] - 1;
            const SampleEntry* const end = memory_.sortedEntries.data() + memory_.faceEnds[lastRun];
            while (entry != end)
                entry = shadeBlock(entry, end);
        }
        blendLayers();
    }

    // By face, so that each is looked at once. The faces of a shape follow one another.
    void sortEntries()
    {
        setSize(memory_.sortedEntries, memory_.entries.count);
        std::uint32_t* const ends = memory_.faceEnds.data();
        std::uint32_t start = 0;
        for (std::uint32_t face = 0; face < memory_.faceEnds.count; ++face) {
            const std::uint32_t count = ends[face];
            ends[face] = start;
            start += count;
        }
        for (std::uint32_t i = 0; i < memory_.entries.count; ++i) {
            const SampleEntry& entry = memory_.entries[i];
            memory_.sortedEntries[ends[entry.face]++] = entry;
        }
    }

    const SampleEntry* shadeBlock(const SampleEntry* entries, const SampleEntry* end)
    {
        SampleBlock& block = memory_.block;
        block.count = end - entries < SampleBlock::Most ? static_cast<int>(end - entries) : SampleBlock::Most;
        block.laneCount = (block.count + 7) & ~7;
        const FaceRun& first = memory_.seen.runs[entries->face];
        block.shape = first.shape;
        block.shadows = first.shadows;
        block.hasShadows = memory_.seen.shadows.areKnown && !first.shape->isTransparent &&
                           !(first.shadows & FaceRun::IsUnclear);
        for (int i = 0; i < block.laneCount; ++i) {
            const SampleEntry& entry = entries[i < block.count ? i : block.count - 1];
            const int cell = entry.sample / CellSamples, sample = entry.sample % CellSamples;
            const auto place = placeCell(cell / CellsAcross, cell % CellsAcross);
            block.faces[i] = entry.face;
            block.tileX[i] = place.x + samples_.x[sample / 8][sample % 8];
            block.tileY[i] = place.y + samples_.y[sample / 8][sample % 8];
        }
        placeBlock(frame_, place_, memory_.seen.runs.data(), block);
        findCornerValues(frame_, memory_.seen.runs.data(), block);
        colorSurface(frame_, block);
        if (block.shape->isTransparent) {
            SampleBlock::Values r, g, b;
            findTransmission(frame_, block, r, g, b);
            put(entries, {r, g, b}, memory_.transmissions);
        }
        lightBlock(frame_, block);
        put(entries, {block.r, block.g, block.b}, memory_.colors);
        return entries + block.count;
    }

    struct Planes {
        const float *r, *g, *b;
    };
    void put(const SampleEntry* entries, const Planes& from, TileArray<float> (&to)[3])
    {
        for (int i = 0; i < memory_.block.count; ++i) {
            to[0][entries[i].place] = from.r[i];
            to[1][entries[i].place] = from.g[i];
            to[2][entries[i].place] = from.b[i];
        }
    }

    void blendLayers()
    {
        for (std::uint32_t i = 0; i < memory_.blendedLayers.count; ++i) {
            const BlendedLayer& layer = memory_.blendedLayers[i];
            for (int channel = 0; channel < 3; ++channel) {
                float* const colors = memory_.colors[channel].data();
                const float* const transmissions = memory_.transmissions[channel].data();
                for (int group = 0; group < Groups; ++group) {
                    float* const below = colors + layer.firstSample + 8 * group;
                    const int place = layer.firstPlace + 8 * group;
                    const F8 blended = load(below) * load(transmissions + place) + load(colors + place);
                    store(below, lanesOf(layer.samples[group]) ? blended : load(below));
                }
            }
        }
    }

    const FrameData& frame_;
    const SampleGrid& samples_;
    const TilePlace place_;
    ColorMemory& memory_;
    const TilePixels* wanted_ = nullptr;
};

} // namespace qorin::QORIN_LEVEL
