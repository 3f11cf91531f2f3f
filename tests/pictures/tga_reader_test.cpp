#include "core/byte_writer.h"
#include "core/exceptions.h"
#include "pictures/tga_reader.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace qorin {
namespace {

// A file of 2 x 2 pixels unless it says otherwise.
struct File {
    const char* what;
    std::uint8_t type = 2, depth = 24, descriptor = 0;
    std::vector<std::uint8_t> data{}; // all behind the header
    std::uint8_t mapType = 0, mapDepth = 0, idLength = 0;
    std::uint16_t mapFirst = 0, mapLength = 0;
    std::uint16_t width = 2, height = 2;

    std::vector<std::uint8_t> bytes() const
    {
        ByteWriter out;
        out.append(std::vector<std::uint8_t>{idLength, mapType, type});
        out.write(mapFirst);
        out.write(mapLength);
        out.write(mapDepth);
        out.write(std::uint32_t{0x01020304});
        out.write(width);
        out.write(height);
        out.append(std::vector<std::uint8_t>{depth, descriptor});
        out.append(data);
        return out.bytes();
    }
};

// The blue, green and red of the pixels, from the lowest left one to the highest right one.
std::vector<int> colorsOf(const TgaImage& image)
{
    const ConstPixelView pixels = image.pixels();
    std::vector<int> colors;
    for (int y = 0; y < pixels.height; ++y)
        for (int x = 0; x < pixels.width; ++x) {
            const std::uint8_t* pixel = pixels.row(y) + x * pixels.pixelStep;
            colors.push_back(pixel[0] << 16 | pixel[1] << 8 | pixel[2]);
        }
    return colors;
}

TEST(TgaReader, ReadsEveryKind)
{
    const std::vector<std::uint8_t> grey{1, 2, 3, 4};
    const struct {
        File file;
        std::vector<int> colors;
    } cases[] = {
        {{.what = "24 bits, with an id",
          .data = {9, 9, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12},
          .idLength = 2},
         {0x010203, 0x040506, 0x070809, 0x0a0b0c}},
        {{.what = "32 bits", .depth = 32, .data = {1, 2, 3, 255, 4, 5, 6, 0}, .height = 1},
         {0x010203, 0x040506}},
        {{.what = "16 bits", .depth = 16, .data = {0x41, 0x0c, 0xff, 0x7f}, .height = 1},
         {0x081018, 0xf8f8f8}},
        {{.what = "grey", .type = 3, .depth = 8, .data = grey}, {0x010101, 0x020202, 0x030303, 0x040404}},
        {{.what = "top row first", .type = 3, .depth = 8, .descriptor = 32, .data = grey},
         {0x030303, 0x040404, 0x010101, 0x020202}},
        {{.what = "right to left", .type = 3, .depth = 8, .descriptor = 16, .data = grey},
         {0x020202, 0x010101, 0x040404, 0x030303}},
        {{.what = "a colour map that starts at 3",
          .type = 1,
          .depth = 8,
          .data = {1, 2, 3, 4, 5, 6, /**/ 4, 3, 4, 0},
          .mapType = 1,
          .mapDepth = 24,
          .mapFirst = 3,
          .mapLength = 2},
         {0x040506, 0x010203, 0x040506, 0}},
        {{.what = "runs", .type = 10, .data = {0x82, 1, 2, 3, 0x00, 4, 5, 6, /* the file's end */ 99}},
         {0x010203, 0x010203, 0x010203, 0x040506}},
        {{.what = "runs that break off", .type = 11, .depth = 8, .data = {0x01, 1, 2}},
         {0x010101, 0x020202, 0, 0}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(colorsOf(readTga(c.file.bytes())), c.colors) << c.file.what;

    const File cut{.what = "", .type = 11, .depth = 8, .data = {0xFF, 7}, .width = 100, .height = 100};
    std::vector<int> colors(100 * 100);
    std::fill_n(colors.begin(), 128, 0x070707);
    EXPECT_EQ(colorsOf(readTga(cut.bytes())), colors);
}

TEST(TgaReader, RefusesWhatItCannotRead)
{
    const std::vector<std::uint8_t> data(12);
    const File cases[] = {
        {.what = "no picture", .type = 0, .data = data},
        {.what = "unknown type", .type = 32, .data = data},
        {.what = "colours with a map", .data = data, .mapType = 1, .mapDepth = 24, .mapLength = 1},
        {.what = "mapped without a map", .type = 1, .depth = 8, .data = data},
        {.what = "an empty map", .type = 1, .depth = 8, .data = data, .mapType = 1, .mapDepth = 24},
        {.what = "a map of 15 bits",
         .type = 1,
         .depth = 8,
         .data = data,
         .mapType = 1,
         .mapDepth = 15,
         .mapLength = 1},
        {.what = "mapped with 16 bits",
         .type = 1,
         .depth = 16,
         .data = data,
         .mapType = 1,
         .mapDepth = 16,
         .mapLength = 1},
        {.what = "an index behind the map",
         .type = 1,
         .depth = 8,
         .data = {0, 0, 0, 0, 0, 0, 1},
         .mapType = 1,
         .mapDepth = 24,
         .mapLength = 1},
        {.what = "no width", .data = data, .width = 0},
        {.what = "15 bits", .depth = 15, .data = data},
        {.what = "pixels missing", .data = std::vector<std::uint8_t>(11)},
        {.what = "a run too long", .type = 11, .depth = 8, .data = {0x84, 1}},
        {.what = "too many single pixels", .type = 11, .depth = 8, .data = {0x04, 1, 2, 3, 4, 5}},
        {.what = "a run without its pixel", .type = 10, .data = {0x83, 1, 2}},
        {.what = "a size out of all proportion",
         .type = 11,
         .depth = 8,
         .data = data,
         .width = 40000,
         .height = 40000},
        {.what = "more than 2 GB", .type = 10, .depth = 32, .data = data, .width = 65535, .height = 65535},
    };
    for (const File& file : cases)
        EXPECT_THROW(readTga(file.bytes()), Exception) << file.what;

    const std::vector<std::uint8_t> header = File{.what = ""}.bytes();
    for (std::size_t size = 0; size < header.size(); ++size)
        EXPECT_THROW(readTga(std::span(header).first(size)), Exception) << size;
}

} // namespace
} // namespace qorin
