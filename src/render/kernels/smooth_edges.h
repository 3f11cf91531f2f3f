// Gives pixels at the edges of faces twelve more samples each, without drawing anything again: which face a
// new sample shows is asked only of those that are seen in the same cell, and its colour is that which the
// face has next to it.
#pragma once

#include "render/kernels/tile_visibility.h"

namespace qorin::QORIN_LEVEL {

template <int Groups>
class EdgeSmoother {
public:
    EdgeSmoother(const FrameData& frame, TileMemory& memory) : frame_(frame), memory_(memory) {}

    // `pixels` has a bit for each pixel of a row of the cell. False when too much is seen in it, or so small
    // things that the new samples would miss them.
    bool smooth(int row, int column, const std::uint8_t (&pixels)[CellSize])
    {
        firstGroup_ = (row * CellsAcross + column) * Groups;
        if (!findFaces())
            return false;
        const auto corner = TileVisibility<Groups>::placeOf(row, column);
        for (int group = 0; group < Groups; ++group)
            if (pixels[group / GroupsAcross] >> group % GroupsAcross * 2 & 3)
                smoothGroup(group, corner.x, corner.y);
        // Only now, since colours are looked up among those that were there before.
        for (int group = 0; group < Groups; ++group)
            if (pixels[group / GroupsAcross] >> group % GroupsAcross * 2 & 3)
                for (int channel = 0; channel < 3; ++channel)
                    store(coloursOf(channel, group), load(memory_.sums[channel] + (firstGroup_ + group) * 8));
        return true;
    }

private:
    static constexpr int GroupsAcross = 4; // each holds two pixels
    static constexpr int MostFaces = 12;
    static constexpr std::int32_t None = -1;

    float* coloursOf(int channel, int group) const
    {
        return memory_.colours[channel].items + (firstGroup_ + group) * 8;
    }
    I8 facesOf(int group) const { return load(memory_.faces + (firstGroup_ + group) * 8); }

    // In the order of the scene, which decides where two are equally near.
    bool findFaces()
    {
        count_ = 0;
        seesBackground_ = false;
        for (int group = 0; group < Groups; ++group) {
            const I8 faces = facesOf(group);
            I8 isNew = faces != std::int32_t{TileCells::Empty};
            seesBackground_ |= bits(isNew) != 0xFF;
            for (int i = 0; i < count_; ++i)
                isNew &= faces != faces_[i];
            while (const unsigned left = bits(isNew)) {
                const std::int32_t face = faces[__builtin_ctz(left)];
                if (count_ == MostFaces || runOf(face).isSmall)
                    return false;
                int place = count_++;
                for (; place > 0 && runOf(faces_[place - 1]).shape->order > runOf(face).shape->order; --place)
                    faces_[place] = faces_[place - 1];
                faces_[place] = face;
                isNew &= faces != face;
            }
        }
        return true;
    }

    const FaceRun& runOf(std::int32_t face) const { return memory_.runs.items[face]; }

    void smoothGroup(int group, float left, float bottom)
    {
        constexpr float Share = 1.0f / (1 + Refinement::Passes);
        F8 sums[3];
        for (int channel = 0; channel < 3; ++channel)
            sums[channel] = min(load(coloursOf(channel, group)), all(1));
        for (const SampleGrid& samples : frame_.refinement.samples) {
            const F8 x = load(samples.x[group]) + left, y = load(samples.y[group]) + bottom;
            addColours(group, findSeen(x, y), sums);
        }
        for (int channel = 0; channel < 3; ++channel)
            store(memory_.sums[channel] + (firstGroup_ + group) * 8, sums[channel] * Share);
    }

    I8 findSeen(F8 x, F8 y) const
    {
        const FrameView& view = frame_.view;
        I8 seen = allInts(seesBackground_ ? std::int32_t{TileCells::Empty} : None);
        F8 nearest = all(view.farthestKey);
        for (int i = 0; i < count_; ++i) {
            const FaceRun& run = runOf(faces_[i]);
            const F8 key = TileVisibility<Groups>::keyAt(run, x, y);
            I8 wins =
                (key > nearest + abs(nearest) * view.keyTolerance + view.keySlack) & (key < view.nearestKey);
            for (int edge = 0; edge < 4; ++edge)
                wins &= run.edgeX[edge] * x + (run.edgeY[edge] * y + run.edgeC[edge]) >= 0.0f;
            nearest = wins ? key : nearest;
            seen = wins ? allInts(faces_[i]) : seen;
        }
        return seen;
    }

    void addColours(int group, I8 seen, F8 (&sums)[3]) const
    {
        // Most see what the first sample of the same quarter of the pixel has seen.
        const I8 isSame = (seen == facesOf(group)) | (seen == None);
        for (int channel = 0; channel < 3; ++channel)
            sums[channel] += isSame ? min(load(coloursOf(channel, group)), all(1)) : all(0);
        for (unsigned left = bits(~isSame); left; left &= left - 1) {
            const int lane = __builtin_ctz(left), sample = findSample(group * 8 + lane, seen[lane]);
            for (int channel = 0; channel < 3; ++channel) {
                const float colour = coloursOf(channel, 0)[sample];
                sums[channel][lane] += colour < 1 ? colour : 1;
            }
        }
    }

    // The nearest one that shows the face: in the same pixel, in those beside it, or anywhere in the cell.
    int findSample(int sample, std::int32_t face) const
    {
        const std::int32_t* const faces = memory_.faces + firstGroup_ * 8;
        const int pixel = sample / 4, column = pixel % CellSize, row = pixel / CellSize;
        const auto findIn = [&](int x, int y) {
            if (x >= 0 && x < CellSize && y >= 0 && y < CellSize)
                for (int i = 0; i < 4; ++i)
                    if (faces[(y * CellSize + x) * 4 + i] == face)
                        return (y * CellSize + x) * 4 + i;
            return None;
        };
        constexpr int Ways[][2] = {{0, 0}, {1, 0},  {-1, 0}, {0, 1},  {0, -1},
                                   {1, 1}, {-1, 1}, {1, -1}, {-1, -1}};
        for (const auto& way : Ways)
            if (const int found = findIn(column + way[0], row + way[1]); found != None)
                return found;
        for (int i = 0; i < Groups * 8; ++i)
            if (faces[i] == face)
                return i;
        return sample;
    }

    const FrameData& frame_;
    TileMemory& memory_;
    int firstGroup_ = 0;
    std::int32_t faces_[MostFaces];
    int count_ = 0;
    bool seesBackground_ = false;
};

} // namespace qorin::QORIN_LEVEL
