// The shadows of a sun on what is round or has many small faces. There each sample of a tile asks for itself,
// but together with others of its shape:
//
//     SampleShadows<Groups> asking(frame, samples, place, memory);
//     asking.begin();
//     asking.add(shape, row, column, group, lanes);
//     asking.find(sun);                          // tells memory.askingSamples which of them are dark
#pragma once

#include "render/kernels/blocks.h"
#include "render/kernels/highlights.h"
#include "render/kernels/real_light.h"

namespace qorin::QORIN_LEVEL {

template <int Groups>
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

    void begin()
    {
        largeMeshCount_ = 0;
        makeRoom(memory_.askingSamples, 1);
        memory_.askingSamples.count = 1;
        memory_.firstAsking.count = 0;
        makeRoom(memory_.firstAsking, memory_.shapeCount);
        memory_.firstAsking.count = memory_.shapeCount;
        std::memset(memory_.firstAsking.items, 0, memory_.shapeCount * sizeof(std::uint32_t));
    }

    // The parts of a large mesh ask together, as one of them: see findAsking.
    void add(std::uint32_t shape, int row, int column, int group, unsigned lanes)
    {
        const int cell = row * CellsAcross + column;
        for (std::uint32_t i = memory_.firstAsking.items[shape]; i; i = memory_.askingSamples.items[i].next) {
            AskingSamples& other = memory_.askingSamples.items[i];
            if (other.cell != cell)
                break;
            if (other.group == group) {
                other.samples = static_cast<std::uint8_t>(other.samples | lanes);
                return;
            }
        }
        makeRoom(memory_.askingSamples, 1);
        std::uint32_t& first = memory_.firstAsking.items[shape];
        memory_.askingSamples.items[memory_.askingSamples.count] = {first,
                                                                    shape,
                                                                    static_cast<std::int16_t>(cell),
                                                                    static_cast<std::int16_t>(group),
                                                                    static_cast<std::uint8_t>(lanes),
                                                                    0};
        first = memory_.askingSamples.count++;
    }

    // The shape together with which another one asks.
    std::uint32_t findAsking(std::uint32_t number)
    {
        const PlacedShape* const shape = shapeOf(number);
        if (shape->clusterCount == shape->mesh->clusterCount)
            return number;
        for (int i = 0; i < largeMeshCount_; ++i) {
            const PlacedShape* const other = shapeOf(largeMeshes_[i]);
            if (other->mesh == shape->mesh && !std::memcmp(other->axes, shape->axes, sizeof shape->axes) &&
                !std::memcmp(other->origin, shape->origin, sizeof shape->origin))
                return largeMeshes_[i];
        }
        if (largeMeshCount_ < MostLargeMeshes)
            largeMeshes_[largeMeshCount_++] = number;
        return number;
    }

    // Where glass stands before a shape, all of its samples are told to be dark, and the shape is marked in
    // firstAsking.
    void find(const RealLight& sun)
    {
        for (std::uint32_t shape = 0; shape < memory_.firstAsking.count; ++shape)
            if (memory_.firstAsking.items[shape] && !findOnShape(sun, memory_.firstAsking.items[shape]))
                setUnclear(shape);
    }

    static constexpr std::uint32_t Unclear = ~0u;

private:
    const PlacedShape* shapeOf(std::uint32_t number) const
    {
        return memory_.runs.items[memory_.firstRuns.items[number]].shape;
    }

    static constexpr int MostGroups = 16;

    bool findOnShape(const RealLight& sun, std::uint32_t next)
    {
        SampleBlock& block = memory_.block;
        while (next) {
            AskingSamples* own[MostGroups];
            int count = 0;
            for (; next && count < MostGroups; next = own[count++]->next) {
                own[count] = memory_.askingSamples.items + next;
                place(*own[count], 8 * count);
            }
            block.count = block.laneCount = 8 * count;
            block.shape = memory_.runs.items[block.faces[0]].shape;
            placeBlock(frame_, place_, memory_.runs.items, block);
            findRoundness(frame_, memory_.runs.items, block);
            SampleSet asked, dark;
            unsigned any = 0;
            for (int i = 0; i < count; ++i) {
                asked[i] = static_cast<std::uint8_t>(own[i]->samples & findReached(sun, 8 * i));
                any |= asked[i];
            }
            if (!any)
                continue;
            lookAtTime(frame_);
            if (!findDark(frame_, sun, block, asked, dark))
                return false;
            for (int i = 0; i < count; ++i)
                own[i]->dark = dark[i];
        }
        return true;
    }

    void place(const AskingSamples& asking, int first) const
    {
        SampleBlock& block = memory_.block;
        const std::int32_t face = (&memory_.cells.face[0][0])[asking.cell];
        const I8 faces =
            face < 0 ? load(memory_.faces + (asking.cell * Groups + asking.group) * 8) : allInts(face);
        // The others may show what is of no concern here.
        store(block.faces + first,
              lanesOf(asking.samples) ? faces : allInts(faces[__builtin_ctz(asking.samples)]));
        const CellPlace cell = placeCell(asking.cell / CellsAcross, asking.cell % CellsAcross);
        store(block.tileX + first, load(samples_.x[asking.group]) + cell.x);
        store(block.tileY + first, load(samples_.y[asking.group]) + cell.y);
    }

    // What looks away from the light gets none, but that a highlight may reach round the edge.
    unsigned findReached(const RealLight& sun, int i) const
    {
        const SampleBlock& block = memory_.block;
        const DrawnLook& look = *block.shape->look;
        const Vector<F8> way = vectorOf(sun.position) - load(block.x + i, block.y + i, block.z + i),
                         normal = load(block.normalX + i, block.normalY + i, block.normalZ + i);
        const F8 facing = dot(normal, way);
        if (!look.hasHighlights || !frame_.options.specularLighting)
            return bits(facing > 0.0f);
        return bits(1.0f + fadeBehind(facing / sqrt(dot(way, way))) > look.highlights.start);
    }

    void setUnclear(std::uint32_t shape)
    {
        for (std::uint32_t i = memory_.firstAsking.items[shape]; i; i = memory_.askingSamples.items[i].next)
            memory_.askingSamples.items[i].dark = memory_.askingSamples.items[i].samples;
        memory_.firstAsking.items[shape] = Unclear;
    }

    const FrameData& frame_;
    const SampleGrid& samples_;
    const TilePlace place_;
    TileMemory& memory_;

    static constexpr int MostLargeMeshes = 8;
    std::uint32_t largeMeshes_[MostLargeMeshes]; // one part of each
    int largeMeshCount_ = 0;
};

} // namespace qorin::QORIN_LEVEL
