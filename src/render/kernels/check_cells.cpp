// What holds of the cells of a tile once one knows what is seen, and after shadows have divided it.
#include "render/kernels/sample_sets.h"
#include "render/kernels/stage_check.h"

namespace qorin::QORIN_LEVEL {

namespace {

class CellCheck {
public:
    CellCheck(const CheckedTile& tile, StageCheck& check, int row, int column)
        : tile_(tile),
          seen_(tile.memory.seen),
          check_(check),
          row_(row),
          column_(column),
          face_(seen_.cells.face[row][column]),
          shareCount_(seen_.cells.shareCount[row][column]),
          narrow_(seen_.cells.narrow[row][column]),
          layer_(seen_.cells.layer[row][column]),
          hasShadedSamples_(seen_.shadows.areKnown && seen_.shadows.hasShadedSamples[row] >> column & 1)
    {
    }

    void checkAll() const
    {
        if (check_.isLeftOut(row_, column_))
            return check_.demand(face_ == TileCells::Empty && !narrow_ && !layer_,
                                 "a cell that is left out shows nothing");
        checkNarrow();
        checkLayers();
        if (face_ == TileCells::Shared)
            checkShared();
        else if (face_ == TileCells::Mixed)
            checkMixed();
        else
            check_.demand(face_ == TileCells::Empty || check_.isOpaque(face_),
                          "a cell that is not mixed or shared shows nothing, or one opaque face");
        check_.demand(!hasShadedSamples_ || face_ == TileCells::Mixed,
                      "only in mixed cells samples know of shadows of which shares do not");
    }

private:
    void checkNarrow() const
    {
        check_.demand(!narrow_ || face_ < 0, "a cell that one face covers has no narrow ones");
        check_.demand(!narrow_ || tile_.samples.groups == SampleGrid::RefinedGroups,
                      "only refined frames have narrow faces");
        std::uint32_t steps = 0;
        for (std::int32_t i = narrow_; i; i = seen_.narrowFaces[i].next) {
            check_.demand(static_cast<std::uint32_t>(i) < seen_.narrowFaces.count &&
                              ++steps < seen_.narrowFaces.count,
                          "the list of narrow faces has an end");
            const NarrowFace& narrow = seen_.narrowFaces[i];
            check_.demand(check_.isOpaque(narrow.face) && seen_.runs[narrow.face].isNarrow,
                          "what stands among narrow faces is an opaque one that is narrow");
            std::uint64_t pixels;
            std::memcpy(&pixels, narrow.pixels, sizeof pixels);
            check_.demand(pixels != 0, "a narrow face has pixels");
        }
    }

    void checkLayers() const
    {
        for (std::int32_t i = layer_; i; i = tile_.memory.layers[i].next) {
            check_.demand(static_cast<std::uint32_t>(i) < tile_.memory.layers.count &&
                              tile_.memory.layers[i].next < i,
                          "the list of layers has an end, and the last one comes first");
            const SampleLayer& layer = tile_.memory.layers[i];
            check_.demand(check_.isFace(layer.face) && !check_.isOpaque(layer.face),
                          "a layer is a transparent face");
            unsigned any = 0;
            for (int group = 0; group < tile_.samples.groups; ++group)
                any |= layer.samples[group];
            check_.demand(any, "a layer has samples");
        }
    }

    void checkShared() const
    {
        check_.demand(tile_.samples.groups == SampleGrid::RefinedGroups && tile_.samples.isRegular,
                      "only refined frames whose pixels are all alike have shared cells");
        check_.demand(shareCount_ <= TileCells::MostShares, "a shared cell has room for all its shares");
        check_.demand(shareCount_ > 0 || narrow_, "a shared cell has shares or narrow faces");
        I8 covered{};
        for (int i = 0; i < shareCount_; ++i) {
            const FaceShare& share = seen_.shares[row_][column_][i];
            const I8 own = load(share.samples);
            check_.demand(isAny(own), "each share has samples");
            check_.demand(!isAny(own & covered), "no sample is in two shares");
            covered |= own;
            check_.demand(check_.isOpaque(share.face), "a share is that of an opaque face");
            const FaceRun& run = seen_.runs[share.face];
            check_.demand(share.keyX == run.keyX && share.keyY == run.keyY && share.keyC == run.keyC &&
                              share.shape == run.shape,
                          "a share is as near as its face, and of the same shape");
        }
    }

    void checkMixed() const
    {
        const int entries = seen_.cells.entries[row_][column_];
        const std::int32_t* const entered = seen_.cells.entered[row_][column_];
        for (int group = 0; group < tile_.samples.groups; ++group) {
            const I8 faces = check_.facesAt(group);
            StageCheck::visitFaces(faces, [&](std::int32_t face, I8) {
                check_.demand(face == TileCells::Empty || check_.isOpaque(face),
                              "a sample shows nothing, or an opaque face");
            });
            I8 known = allInts(entries < TileCells::MostEntered ? 0 : -1);
            for (int i = 0; i <= entries && i < TileCells::MostEntered; ++i)
                known |= faces == entered[i];
            check_.demand(bits(known) == 0xFF,
                          "a mixed cell knows who has entered it, as long as there is room");
            if (shareCount_ == TileCells::NoShares)
                continue;
            const I8 shares = check_.sharesAt(group);
            check_.demand(!bits(hasShadedSamples_
                                    ? check_.withoutShadows(shares) != check_.withoutShadows(faces)
                                    : shares != faces),
                          "where a mixed cell has shares, they tell the same as its samples");
        }
    }

    const CheckedTile& tile_;
    const SeenTile& seen_;
    const StageCheck& check_;
    const int row_, column_;
    const std::int32_t face_;
    const int shareCount_;
    const std::int32_t narrow_, layer_;
    const bool hasShadedSamples_;
};

} // namespace

void checkCells(const CheckedTile& tile, StageCheck& check)
{
    for (int row = 0; row < CellsAcross; ++row) {
        for (int column = 0; column < CellsAcross; ++column) {
            check.lookAt(row, column);
            CellCheck(tile, check, row, column).checkAll();
        }
    }
}

} // namespace qorin::QORIN_LEVEL
