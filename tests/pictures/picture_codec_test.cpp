#include "pictures/color_planes.h"
#include "pictures/picture_codec.h"
#include "tests/bit_text.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <cmath>
#include <limits>

namespace qorin {
namespace {

// A picture of its own with a byte of slack in each row.
struct Pixels {
    std::vector<std::uint8_t> bytes;
    PixelView view;

    Pixels(int width, int height, int step = 3)
        : bytes(std::size_t(height) * std::size_t(width * step + 1), 77)
    {
        view = {bytes.data(), width, height, width * step + 1, step};
    }
};

void decode(const CodedPicture& coded, const PixelView& picture)
{
    for (int tile = 0; tile < coded.tileCount(); ++tile)
        coded.decodeTile(tile, picture);
}

// The chunk of a white picture of one pixel, put together by hand.
ByteWriter whitePixel()
{
    ByteWriter chunk;
    chunk.write(std::int16_t{1});
    chunk.write(std::int16_t{1});
    chunk.write(1.0f);
    chunk.write(std::int32_t{5});
    // A mean of 8 at 512 steps makes 4096; its code is that of 4095 = 11 + 4084.
    for (const char* bits : {"010", "", "", "", "1 0  000 0011 001011111111"})
        storeBits(chunk, bits);
    for (const char* bits : {"1", "", "", "", "", "1", "", "", "", ""})
        storeBits(chunk, bits);
    return chunk;
}

TEST(PictureCodec, WritesAndReadsAWhitePixel)
{
    Pixels white(1, 1);
    white.bytes = {255, 255, 255, 77};
    white.view.bytes = white.bytes.data();
    ByteWriter chunk;
    ASSERT_TRUE(encodePicture(white.view, 1, 3, chunk));
    EXPECT_EQ(chunk.bytes(), whitePixel().bytes());

    Pixels decoded(1, 1);
    decode(CodedPicture(ByteReader(chunk.bytes()), 3), decoded.view);
    EXPECT_EQ(decoded.bytes, white.bytes);
}

TEST(PictureCodec, MakesAPictureWithItsBorder)
{
    ByteWriter chunk = whitePixel();
    const std::unique_ptr<TruePicture> picture = decodePicture(ByteReader(chunk.bytes()), 3);
    ASSERT_EQ(picture->getSize(), (PictureSize{1, 1}));
    const PixelView pixels = picture->pixels();
    EXPECT_EQ(std::vector<std::uint8_t>(pixels.row(0), pixels.row(0) + 6), std::vector<std::uint8_t>(6, 255));

    std::vector<std::uint8_t> cut(chunk.bytes().begin(), chunk.bytes().end() - 1);
    EXPECT_THROW(decodePicture(ByteReader(cut), 3), Exception);
}

TEST(PictureCodec, GivesBackPicturesOfAllShapes)
{
    const struct {
        int width, height, level, tiles, step;
    } cases[] = {
        {100, 60, 3, 6, 3}, // rows of tiles with a narrower and a lower one at the ends
        {9, 17, 3, 1, 4},   //
        {83, 1, 2, 1, 3},   //
        {1, 83, 1, 1, 3},   //
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.width << " x " << c.height);
        Pixels picture(c.width, c.height, c.step), decoded(c.width, c.height, c.step);
        for (int y = 0; y < c.height; ++y)
            for (int x = 0; x < c.width; ++x) {
                std::uint8_t* pixel = picture.view.row(y) + x * c.step;
                pixel[0] = static_cast<std::uint8_t>(x * 255 / c.width);
                pixel[1] = static_cast<std::uint8_t>(y * 255 / c.height);
                pixel[2] = static_cast<std::uint8_t>((x / 5 + y / 3) % 2 * 200);
            }

        ByteWriter chunk;
        ASSERT_TRUE(encodePicture(picture.view, 1, c.level, chunk));
        const CodedPicture coded(ByteReader(chunk.bytes()), c.level);
        ASSERT_EQ(coded.width(), c.width);
        ASSERT_EQ(coded.height(), c.height);
        ASSERT_EQ(coded.tileCount(), c.tiles);
        decode(coded, decoded.view);
        const int tolerance = c.level == 3 ? 2 : 5;
        for (std::size_t i = 0; i < picture.bytes.size(); ++i)
            ASSERT_NEAR(decoded.bytes[i], picture.bytes[i], tolerance) << i;
    }
}

// A shop has dozens of swatches, each of some thousand pixels square.
TEST(PictureCodec, KeepsOneRowOfPicturesOfOneColor)
{
    for (const int level : {1, 3})
        for (const int odd : {0, 100}) { // how far one pixel in the last tile is from all others
            Pixels picture(100, 60), decoded(100, 60);
            for (int y = 0; y < 60; ++y)
                for (int x = 0; x < 100; ++x)
                    std::copy_n(std::array<std::uint8_t, 3>{10, 200, 90}.data(), 3,
                                picture.view.row(y) + 3 * x);
            picture.view.row(59)[3 * 99] = static_cast<std::uint8_t>(10 + odd);
            ByteWriter chunk;
            ASSERT_TRUE(encodePicture(picture.view, 1, level, chunk));
            decode(CodedPicture(ByteReader(chunk.bytes()), level), decoded.view);
            const auto made = decodePicture(ByteReader(chunk.bytes()), level);
            EXPECT_EQ(made->hasOneRow(), odd == 0);
            for (int y = 0; y < 60; ++y)
                EXPECT_TRUE(
                    std::equal(decoded.view.row(y), decoded.view.row(y) + 300, made->pixels().row(y)));

            ByteWriter whole, row;
            ASSERT_TRUE(encodePicture(decoded.view, 1, level, whole));
            ASSERT_TRUE(encodePicture(made->pixels(), 1, level, row));
            EXPECT_EQ(row.bytes(), whole.bytes());
        }
}

TEST(PictureCodec, DropsWhatLiesBeyondTheEdges)
{
    PlaneBlocks planes{};
    for (int i = 0; i < 64; ++i)
        planes[0].values[i] = static_cast<float>(i) / 255;
    Pixels picture(10, 3);
    planesToRgb(planes, picture.view, 8, 0);
    const std::vector<std::uint8_t> row(24, 77);
    for (int y = 0; y < 3; ++y) {
        std::vector<std::uint8_t> expected = row;
        const std::uint8_t first = std::uint8_t(8 * (y == 2 ? 7 : y)), second = first + 1;
        expected.insert(expected.end(), {first, first, first, second, second, second, 77});
        EXPECT_EQ(std::vector(picture.view.row(y), picture.view.row(y) + 31), expected) << y;
    }
}

TEST(PictureCodec, WritesNothingThatItCannotRead)
{
    const std::uint8_t pixel[3]{};
    const struct {
        int width, height, level;
    } cases[] = {{0, 1, 3}, {1, 0, 3}, {32768, 1, 3}, {1, 32768, 3}, {1, 1, 0}, {1, 1, 4}};
    for (const auto& c : cases) {
        ByteWriter chunk;
        EXPECT_FALSE(encodePicture({pixel, c.width, c.height, 0}, 1, c.level, chunk))
            << c.width << " " << c.height;
        EXPECT_TRUE(chunk.bytes().empty());
    }
}

long peakMemoryInKilobytes()
{
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    return usage.ru_maxrss;
}

TEST(PictureCodec, RefusesDamagedChunks)
{
    const long memoryBefore = peakMemoryInKilobytes();
    const std::vector<std::uint8_t> whole = whitePixel().bytes();
    for (std::size_t size = 0; size < whole.size(); ++size)
        EXPECT_THROW((CodedPicture{ByteReader(std::span(whole).first(size)), 3}), Exception) << size;
    for (const int level : {0, 4})
        EXPECT_THROW((CodedPicture{ByteReader(whole), level}), Exception) << level;

    const struct {
        const char* fault;
        int width, height, tileSide;
    } cases[] = {
        {"no width", 0, 1, 5},
        {"a height below 0", 1, -1, 5},
        {"no tile side", 1, 1, 0},
        {"a tile side below 0", 1, 1, std::numeric_limits<std::int32_t>::min()},
        {"more blocks than bits", 32, 8, std::numeric_limits<std::int32_t>::max()},
        {"more tiles than bytes", 32767, 32767, 1},
    };
    for (const auto& c : cases) {
        ByteWriter chunk;
        chunk.write(static_cast<std::int16_t>(c.width));
        chunk.write(static_cast<std::int16_t>(c.height));
        chunk.write(1.0f);
        chunk.write(std::int32_t{c.tileSide});
        chunk.append(std::span(whole).subspan(12));
        EXPECT_THROW(CodedPicture(ByteReader(chunk.bytes()), 3), Exception) << c.fault;
    }
    EXPECT_LT(peakMemoryInKilobytes() - memoryBefore, 100'000);
}

} // namespace
} // namespace qorin
