// Divides what is seen in a tile into what the suns shine on and what lies in shadows. The dark part of a
// face is a face of its own from then on, in the same place: so who colours faces need not look for shadows,
// and their edges are smoothed like any others.
//
//     TileShadows<Groups>(frame, samples, place, memory).divide(leftOut);
#pragma once

#include "render/kernels/mixed_cells.h"
#include "render/kernels/narrow_places.h"
#include "render/kernels/sample_shadows.h"
#include "render/kernels/shaded_faces.h"
#include "render/kernels/shared_cells.h"
#include "render/real_lights.h"

namespace qorin::QORIN_LEVEL {

template <int Groups>
class TileShadows {
public:
    TileShadows(const FrameData& frame, const SampleGrid& samples, const TilePlace& place, TileMemory& memory)
        : frame_(frame),
          samples_(samples),
          place_(place),
          memory_(memory),
          mixed_(frame.view, samples, memory),
          shared_(frame.view, samples, nullptr, memory),
          faces_(frame, place, memory),
          rays_(frame, samples, place, memory)
    {
    }

    // All but some cells, a bit for each of a row.
    void divide(const std::uint8_t (&leftOut)[CellsAcross])
    {
        faces_.begin();
        std::memset(memory_.seen.shadows.hasShadedSamples, 0, sizeof memory_.seen.shadows.hasShadedSamples);
        const RealLights& lights = *frame_.realLights;
        for (std::uint32_t i = 0; i < lights.knownSuns; ++i) {
            const RealLight& sun = lights.lights[i];
            if (!sun.castsShadows || sun.softness >= 1)
                continue;
            faces_.lookAt(i);
            rays_.begin();
            for (int row = 0; row < CellsAcross; ++row)
                for (int column = 0; column < CellsAcross; ++column)
                    if (!(leftOut[row] >> column & 1))
                        divideCell(row, column);
            rays_.find(sun);
            darkenByRays();
            if (TileChecks::areOn)
                checkSun({frame_, samples_, place_, memory_, leftOut}, faces_.sun());
        }
    }

private:
    void divideCell(int row, int column)
    {
        const std::int32_t face = memory_.seen.cells.face[row][column];
        for (std::int32_t i = memory_.seen.cells.narrow[row][column]; i; i = memory_.seen.narrowFaces[i].next)
            shadeNarrow(i, row, column);
        if (face == TileCells::Mixed)
            return divideSamples(row, column);
        if (face == TileCells::Shared)
            return divideShares(row, column);
        if (face == TileCells::Empty)
            return;
        if (faces_.needsRays(face)) {
            const std::uint32_t whole = rays_.findWhole(memory_.seen.runs[face].shapeNumber);
            for (int group = 0; group < Groups; ++group)
                rays_.add(whole, row * CellsAcross + column, group, 0xFF);
            return;
        }
        const CellShade shade = faces_.findShade(face, placeCell(row, column));
        if (!shade.isDivided) {
            memory_.seen.cells.face[row][column] = shade.face;
        } else if (Groups == SampleGrid::RefinedGroups && shared_.accept(row, column)) {
            shared_.open(row, column);
            divideShares(row, column);
        } else {
            mixed_.openAtEnd(row, column);
            divideSamples(row, column);
        }
    }

    void divideShares(int row, int column)
    {
        const int count = memory_.seen.cells.shareCount[row][column];
        if (2 * count > TileCells::MostShares) {
            mixed_.openAtEnd(row, column);
            return divideSamples(row, column);
        }
        const CellPlace place = placeCell(row, column);
        bool isAnyByRays = false;
        for (int i = 0; i < count; ++i) {
            FaceShare& share = memory_.seen.shares[row][column][i];
            if (faces_.needsRays(share.face)) {
                isAnyByRays = true;
                continue;
            }
            const CellShade shade = faces_.findShade(share.face, place);
            if (!shade.isDivided)
                share.face = shade.face;
            else
                divideShare(row, column, i, shade.face);
        }
        if (isAnyByRays)
            addShares(row, column);
    }

    void addShares(int row, int column)
    {
        mixed_.writeShares(row, column);
        const int count = memory_.seen.cells.shareCount[row][column];
        for (int i = 0; i < count; ++i) {
            const std::int32_t face = memory_.seen.shares[row][column][i].face;
            const std::uint32_t shape = memory_.seen.runs[face].shapeNumber;
            bool isKnown = !faces_.needsRays(face);
            for (int other = 0; other < i && !isKnown; ++other) {
                const std::int32_t otherFace = memory_.seen.shares[row][column][other].face;
                isKnown = memory_.seen.runs[otherFace].shapeNumber == shape && faces_.needsRays(otherFace);
            }
            if (!isKnown)
                addShape(shape, row, column);
        }
    }

    // What a cell whose samples are known shows of a shape.
    void addShape(std::uint32_t shape, int row, int column)
    {
        const std::uint32_t whole = rays_.findWhole(shape);
        for (int group = 0; group < Groups; ++group)
            if (const unsigned own = bits(findOwn(shape, facesAt(row, column, group))))
                rays_.add(whole, row * CellsAcross + column, group, own);
    }
    I8 findOwn(std::uint32_t shape, I8 faces) const
    {
        return (faces >= static_cast<std::int32_t>(memory_.seen.firstRuns[shape])) &
               (faces < static_cast<std::int32_t>(memory_.seen.firstRuns[shape + 1]));
    }
    I8 facesAt(int row, int column, int group) const
    {
        return load(memory_.seen.samples.data() + ((row * CellsAcross + column) * Groups + group) * 8);
    }

    // The samples of each cell follow one another.
    void darkenByRays()
    {
        const auto end = memory_.sunSearch.rayPlaces.count;
        for (std::uint32_t first = 1, next = 1; first < end; first = next) {
            const int cell = memory_.sunSearch.rayPlaces[first].cell;
            unsigned dark = 0, left = 0;
            for (; next < end && memory_.sunSearch.rayPlaces[next].cell == cell; ++next) {
                const RayPlaces& places = memory_.sunSearch.rayPlaces[next];
                if (places.narrow) {
                    if (places.dark)
                        darkenNarrow(places);
                    continue;
                }
                dark |= places.dark;
                left |= places.lanes & ~places.dark;
            }
            if (dark)
                darkenCell(cell / CellsAcross, cell % CellsAcross, first, next, !left);
        }
    }

    void darkenNarrow(const RayPlaces& places)
    {
        const NarrowFace& narrow = memory_.seen.narrowFaces[places.narrow];
        const NarrowPlaces onFace(memory_.seen.runs[narrow.face], narrow,
                                  placeCell(places.cell / CellsAcross, places.cell % CellsAcross));
        darkenNarrow(places.narrow, onFace, places.dark, findCopyFor(narrow.face));
    }

    void darkenCell(int row, int column, std::uint32_t first, std::uint32_t end, bool isAll)
    {
        std::int32_t& face = memory_.seen.cells.face[row][column];
        if (face >= 0 && isAll) {
            face = findCopyFor(face);
            return;
        }
        if (face == TileCells::Shared && isAll) {
            for (int i = 0; i < memory_.seen.cells.shareCount[row][column]; ++i)
                if (std::int32_t& own = memory_.seen.shares[row][column][i].face; faces_.needsRays(own))
                    own = findCopyFor(own);
            return;
        }
        if (face == TileCells::Shared &&
            2 * memory_.seen.cells.shareCount[row][column] <= TileCells::MostShares)
            return darkenShares(row, column, first, end);
        mixed_.openAtEnd(row, column);
        for (std::uint32_t i = first; i < end; ++i) {
            const RayPlaces& places = memory_.sunSearch.rayPlaces[i];
            if (places.dark && !places.narrow)
                darkenSamples(row, column, places);
        }
    }

    void darkenShares(int row, int column, std::uint32_t first, std::uint32_t end)
    {
        I8 dark{};
        for (std::uint32_t i = first; i < end; ++i) {
            const RayPlaces& places = memory_.sunSearch.rayPlaces[i];
            if (!places.narrow)
                dark[places.group / 4] |= SharedCells::toSet(places.dark, places.group % 4);
        }
        const int count = memory_.seen.cells.shareCount[row][column];
        for (int i = 0; i < count; ++i) {
            const FaceShare& share = memory_.seen.shares[row][column][i];
            if (!faces_.needsRays(share.face))
                continue;
            if (const I8 own = dark & load(share.samples); isAny(own))
                shared_.divide(row, column, i, own, findCopyFor(share.face));
        }
    }

    void darkenSamples(int row, int column, const RayPlaces& places)
    {
        const I8 faces = facesAt(row, column, places.group);
        I8 changed = faces;
        for (unsigned left = places.dark; left;) {
            const std::int32_t face = faces[__builtin_ctz(left)];
            const I8 own = findOwn(memory_.seen.runs[face].shapeNumber, faces) & lanesOf(left);
            changed = own ? faces + (findCopyFor(face) - face) : changed;
            left &= ~bits(own);
        }
        mixed_.darken(row, column, places.group, changed, places.dark);
    }

    // What takes the place of a face where no ray arrives: its dark copy, or the one that gets rays once
    // more.
    std::int32_t findCopyFor(std::int32_t face)
    {
        const bool isUnclear = rays_.isUnclear(rays_.findWhole(memory_.seen.runs[face].shapeNumber));
        return isUnclear ? faces_.findUnclearCopy(face) : faces_.findDarkCopy(face);
    }

    void divideShare(int row, int column, int number, std::int32_t darkFace)
    {
        const FaceShare& share = memory_.seen.shares[row][column][number];
        I8 dark[1];
        findDarkSamples(memory_.seen, withoutShadows(memory_.seen, share.face), faces_.sun(), shared_.sets(),
                        placeCell(row, column), dark);
        if (const I8 own = dark[0] & load(share.samples); isAny(own))
            shared_.divide(row, column, number, own, darkFace);
    }

    void divideSamples(int row, int column)
    {
        const CellPlace place = placeCell(row, column);
        const std::int32_t* const faces =
            memory_.seen.samples.data() + (row * CellsAcross + column) * Groups * 8;
        I8 left[Groups];
        for (int group = 0; group < Groups; ++group)
            left[group] = load(faces + 8 * group) != std::int32_t{TileCells::Empty};
        for (int first = 0; first < Groups; ++first) {
            while (const unsigned lanes = bits(left[first])) {
                const std::int32_t face = faces[8 * first + __builtin_ctz(lanes)];
                if (faces_.needsRays(face)) {
                    const std::uint32_t shape = memory_.seen.runs[face].shapeNumber;
                    addShape(shape, row, column);
                    for (int group = first; group < Groups; ++group)
                        left[group] &= ~findOwn(shape, load(faces + 8 * group));
                    continue;
                }
                I8 own[Groups];
                for (int group = 0; group < Groups; ++group) {
                    own[group] = group < first ? I8{} : left[group] & (load(faces + 8 * group) == face);
                    left[group] &= ~own[group];
                }
                const CellShade shade = faces_.findShade(face, place);
                if (shade.face == face || (shade.isDivided && !keepDark(face, place, own)))
                    continue;
                mixed_.darken(row, column, own, shade.face);
            }
        }
    }

    // Leaves those of a face's samples that lie in its shadows. False when there are none.
    bool keepDark(std::int32_t face, CellPlace place, I8 (&samples)[Groups]) const
    {
        I8 dark[Groups] = {};
        for (std::int32_t i = faces_.firstOutline(face); i; i = faces_.nextOutline(i)) {
            const ShadowOutline& outline = memory_.seen.shadows.outlines[i];
            const OutlineFit fit(outline, place);
            if (fit.isOutside)
                continue;
            for (int group = 0; group < Groups; ++group)
                if (bits(samples[group]))
                    dark[group] |=
                        samples[group] & areWithin(outline, fit.edges, load(samples_.x[group]) + place.x,
                                                   load(samples_.y[group]) + place.y);
        }
        I8 any{};
        for (int group = 0; group < Groups; ++group) {
            samples[group] = dark[group];
            any |= dark[group];
        }
        return bits(any);
    }

    void shadeNarrow(std::int32_t number, int row, int column)
    {
        const NarrowFace& narrow = memory_.seen.narrowFaces[number];
        const std::int32_t face = narrow.face;
        const CellPlace cell = placeCell(row, column);
        if (faces_.needsRays(face)) {
            const std::uint32_t shape = memory_.seen.runs[face].shapeNumber;
            const NarrowPlaces places(memory_.seen.runs[face], narrow, cell);
            rays_.addNarrow(rays_.findWhole(shape), row * CellsAcross + column, number, places.lanes);
            return;
        }
        const CellShade shade = faces_.findShade(face, cell);
        if (shade.face == face)
            return;
        const NarrowPlaces places(memory_.seen.runs[face], narrow, cell);
        darkenNarrow(number, places, shade.isDivided ? findDarkPlaces(face, places) : places.lanes,
                     shade.face);
    }

    // Some of the places on it, or all, are dark.
    void darkenNarrow(std::int32_t number, const NarrowPlaces& places, unsigned dark, std::int32_t darkFace)
    {
        dark &= places.lanes;
        if (!dark)
            return;
        if (dark == places.lanes) {
            memory_.seen.narrowFaces[number].face = darkFace;
            return;
        }
        memory_.seen.narrowFaces.makeRoom(1);
        NarrowFace &narrow = memory_.seen.narrowFaces[number],
                   &part = memory_.seen.narrowFaces[memory_.seen.narrowFaces.count];
        places.divide(narrow, dark, part);
        part.face = darkFace;
        part.next = narrow.next;
        narrow.next = static_cast<std::int32_t>(memory_.seen.narrowFaces.count++);
    }

    unsigned findDarkPlaces(std::int32_t face, const NarrowPlaces& places) const
    {
        I8 dark{};
        constexpr unsigned All = (1u << ShadowOutline::Lines) - 1;
        for (std::int32_t i = faces_.firstOutline(face); i; i = faces_.nextOutline(i))
            dark |= areWithin(memory_.seen.shadows.outlines[i], All, places.x, places.y);
        return bits(dark);
    }

    const FrameData& frame_;
    const SampleGrid& samples_;
    const TilePlace place_;
    TileMemory& memory_;
    MixedCells<Groups> mixed_;
    SharedCells shared_;
    ShadedFaces faces_;
    SampleShadows rays_;
};

} // namespace qorin::QORIN_LEVEL
