#include "pictures/picture_codec.h"

#include "os/job_queue.h"
#include "pictures/block_coder.h"
#include "pictures/color_planes.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

namespace qorin {

namespace {

constexpr int LongestSide = std::numeric_limits<std::int16_t>::max();

BlockArea blocksOf(int width, int height) { return {0, 0, (width + 7) / 8, (height + 7) / 8}; }

// About 64 tiles for a picture, but none so small that it costs more than it saves.
int tileSideFor(const BlockArea& picture)
{
    const float side = std::sqrt(static_cast<float>(picture.blockCount()) / 64);
    return std::max(5, static_cast<int>(std::floor(side + 0.5f)));
}

// In the order in which they are stored: rows from the bottom, each from left to right.
template <class Visit>
void forEachTile(const BlockArea& picture, int side, Visit visit)
{
    for (int row = 0; row < picture.endRow; row += side)
        for (int column = 0; column < picture.endColumn; column += side)
            visit(BlockArea{column, row, std::min(column + side, picture.endColumn),
                            std::min(row + side, picture.endRow)});
}

// Visits the blocks of a tile with the position of their lowest left pixel.
template <class Visit>
void forEachBlock(const BlockArea& tile, Visit visit)
{
    for (int row = tile.row; row < tile.endRow; ++row)
        for (int column = tile.column; column < tile.endColumn; ++column)
            visit(8 * column, 8 * row);
}

using TileWriters = std::array<PlaneWriters, 3>;
using TileReaders = std::array<PlaneReaders, 3>;

TileReaders readersOf(ByteReader& data)
{
    return {PlaneReaders(data), PlaneReaders(data), PlaneReaders(data)};
}

TileWriters encodeTile(const ConstPixelView& picture, const BlockArea& tile, const QuantTable& table)
{
    TileWriters writers;
    PlaneBlocks planes;
    forEachBlock(tile, [&](int x, int y) {
        rgbToPlanes(picture, x, y, planes);
        for (int plane = 0; plane < 3; ++plane)
            encodeBlock(table, planes[plane], writers[plane]);
    });
    return writers;
}

// A picture of one colour may be large, and has a single row in memory.
bool hasOneColor(const ConstPixelView& picture)
{
    const std::uint8_t* const row = picture.row(0);
    const int step = picture.pixelStep;
    return picture.stride == 0 && std::equal(row + step, row + std::ptrdiff_t{step} * picture.width, row);
}

} // namespace

bool encodePicture(const ConstPixelView& picture, float quality, int level, ByteWriter& out)
{
    const auto fits = [](int side) { return side >= 1 && side <= LongestSide; };
    if (level < 1 || level > 3 || !fits(picture.width) || !fits(picture.height))
        return false;

    const BlockArea blocks = blocksOf(picture.width, picture.height);
    const int side = level == 3 ? tileSideFor(blocks) : LongestSide;
    std::vector<BlockArea> tiles;
    forEachTile(blocks, side, [&](const BlockArea& tile) { tiles.push_back(tile); });
    const QuantTable table = makeQuantTable(quality, level);
    const bool areAlike = hasOneColor(picture);
    std::vector<int> likes(tiles.size()); // for each tile the first one that looks the same
    for (int i = 0; i < std::ssize(tiles); ++i)
        likes[i] = areAlike ? std::ranges::find(tiles, tiles[i].size(), &BlockArea::size) - tiles.begin() : i;
    std::vector<TileWriters> coded(tiles.size());
    const auto encode = [&](int tile, int) {
        if (likes[tile] == tile)
            coded[tile] = encodeTile(picture, tiles[tile], table);
    };
    if (!JobQueue::forEach(static_cast<int>(tiles.size()), encode))
        return false;

    out.write(static_cast<std::int16_t>(picture.width));
    out.write(static_cast<std::int16_t>(picture.height));
    out.write(quality);
    if (level == 3)
        out.write(std::int32_t{side});
    for (const int like : likes)
        for (const PlaneWriters& plane : coded[like])
            plane.store(out);
    return true;
}

CodedPicture::CodedPicture(ByteReader data, int level)
{
    if (level < 1 || level > 3)
        throw Exception("Unknown level of a coded picture");
    width_ = data.read<std::int16_t>();
    height_ = data.read<std::int16_t>();
    table_ = makeQuantTable(data.read<float>(), level);
    const int side = level == 3 ? data.read<std::int32_t>() : LongestSide;
    if (width_ < 1 || height_ < 1 || side < 1)
        throw Exception("A coded picture has no size");

    // A block takes one bit in each plane or more. So a small file cannot ask for a large picture, nor for
    // more tiles than it has data for.
    forEachTile(blocksOf(width_, height_), std::min(side, LongestSide), [&](const BlockArea& area) {
        tiles_.push_back({area, data});
        for (const PlaneReaders& plane : readersOf(data))
            if (plane.counts.left() < area.blockCount())
                throw Exception("A coded picture has fewer blocks than its size needs");
    });
}

std::optional<std::array<std::uint8_t, 3>> CodedPicture::findOnlyColor() const
{
    std::optional<std::array<std::uint8_t, 3>> only;
    for (const Tile& tile : tiles_) {
        ByteReader data = tile.data;
        TileReaders readers = readersOf(data);
        PlaneBlocks planes;
        for (int plane = 0; plane < 3; ++plane) {
            if (!areAllAlike(readers[plane], tile.area.blockCount()))
                return {};
            decodeBlock(table_, readers[plane], planes[plane]);
        }
        std::array<std::uint8_t, 3> color;
        planesToRgb(planes, {color.data(), 1, 1, 3}, 0, 0);
        if (only.value_or(color) != color)
            return {};
        only = color;
    }
    return only;
}

void CodedPicture::decodeTile(int index, const PixelView& picture) const
{
    const Tile& tile = tiles_[static_cast<std::size_t>(index)];
    ByteReader data = tile.data;
    TileReaders readers = readersOf(data);
    PlaneBlocks planes;
    forEachBlock(tile.area, [&](int x, int y) {
        for (int plane = 0; plane < 3; ++plane)
            decodeBlock(table_, readers[plane], planes[plane]);
        planesToRgb(planes, picture, x, y);
    });
}

std::unique_ptr<TruePicture> decodePicture(ByteReader data, int level)
{
    const CodedPicture coded(data, level);
    if (std::int64_t{coded.width()} * coded.height() > MaxPicturePixels)
        throw Exception("A coded picture is too large");
    const PictureSize size{coded.width(), coded.height()};
    if (const auto color = coded.findOnlyColor())
        return std::make_unique<TruePicture>(size, color->data());
    auto picture = std::make_unique<TruePicture>(size);
    const PixelView pixels = picture->pixels();
    if (!JobQueue::forEach(coded.tileCount(), [&](int tile, int) { coded.decodeTile(tile, pixels); }))
        throw Exception("A coded picture is damaged");
    picture->wrapBorder();
    return picture;
}

} // namespace qorin
