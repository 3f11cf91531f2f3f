#include "pictures/true_picture.h"
#include "tests/os/resident_memory.h"

#include <gtest/gtest.h>

#include <functional>
#include <vector>

namespace qorin {
namespace {

// Every pixel has a colour of its own: its column and row.
std::unique_ptr<TruePicture> numbered(int width, int height)
{
    auto picture = std::make_unique<TruePicture>(PictureSize{width, height});
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            picture->pixels().row(y)[3 * x] = static_cast<std::uint8_t>(x);
            picture->pixels().row(y)[3 * x + 1] = static_cast<std::uint8_t>(y);
        }
    picture->wrapBorder();
    return picture;
}

// Column and row as one number: 12 for column 1 of row 2.
int at(const ConstPixelView& view, int x, int y)
{
    const std::uint8_t* pixel = view.row(y) + x * view.pixelStep;
    return pixel[0] * 10 + pixel[1];
}

// A picture as the numbers of its rows, from the bottom.
std::vector<std::vector<int>> numbers(const ConstPixelView& view)
{
    std::vector<std::vector<int>> rows(static_cast<std::size_t>(view.height));
    for (int y = 0; y < view.height; ++y)
        for (int x = 0; x < view.width; ++x)
            rows[static_cast<std::size_t>(y)].push_back(at(view, x, y));
    return rows;
}

TEST(TruePicture, CountsItsMemory)
{
    const std::int64_t before = getPicturesMemory();
    {
        const TruePicture picture({100, 50});
        EXPECT_EQ(getPicturesMemory() - before, 15517);
    }
    EXPECT_EQ(getPicturesMemory(), before);
}

TEST(TruePicture, RepeatsItsFirstColumnAndRowBehindTheLast)
{
    const auto picture = numbered(3, 2);
    const ConstPixelView pixels = std::as_const(*picture).pixels();
    EXPECT_EQ(at(pixels, 3, 0), 0);
    EXPECT_EQ(at(pixels, 3, 1), 1);
    EXPECT_EQ(at(pixels, 2, 2), 20);
    EXPECT_EQ(at(pixels, 3, 2), 0);
}

TEST(TruePicture, CopiesRectanglesTurned)
{
    const auto picture = numbered(4, 3);
    const PictureRect rect{1, 1, 3, 2};
    using Rows = std::vector<std::vector<int>>;
    EXPECT_EQ(numbers(picture->copyRectFlipped(rect)->pixels()), (Rows{{12, 22, 32}, {11, 21, 31}}));
    EXPECT_EQ(numbers(picture->copyRectMirrored(rect)->pixels()), (Rows{{31, 21, 11}, {32, 22, 12}}));
    EXPECT_EQ(numbers(picture->copyRectTransposed(rect)->pixels()), (Rows{{11, 12}, {21, 22}, {31, 32}}));
    EXPECT_EQ(numbers(picture->copyRectRotated(rect)->pixels()), (Rows{{32, 31}, {22, 21}, {12, 11}}));
    for (const PictureRect outside : {PictureRect{2, 0, 3, 1}, {0, -1, 1, 1}, {0, 0, 1, 4}, {0, 0, -1, 1}})
        EXPECT_FALSE(picture->copyRectFlipped(outside));
}

TEST(TruePicture, DrawsItselfTurnedWhereItFits)
{
    const auto picture = numbered(3, 2);
    using Draw = void (TruePicture::*)(PicturePoint, Picture24&) const;
    const struct {
        Draw draw;
        std::vector<std::vector<int>> rows;
    } cases[] = {
        {&TruePicture::drawInto, {{0, 10, 20}, {1, 11, 21}}},
        {&TruePicture::drawIntoTurnedClockwise, {{20, 21}, {10, 11}, {0, 1}}},
        {&TruePicture::drawIntoTurnedHalf, {{21, 11, 1}, {20, 10, 0}}},
        {&TruePicture::drawIntoTurnedCounterClockwise, {{1, 0}, {11, 10}, {21, 20}}},
    };
    for (const auto& [draw, rows] : cases) {
        const PictureSize size{static_cast<int>(rows[0].size()), static_cast<int>(rows.size())};
        Picture24 exact(size);
        (*picture.*draw)({0, 0}, exact);
        EXPECT_EQ(numbers(exact.pixels()), rows);

        Picture24 shifted(size);
        (*picture.*draw)({1, 0}, shifted);
        EXPECT_EQ(shifted.getPixel({size.width - 1, size.height - 1}), Pixel24());
    }
}

TEST(TruePicture, MapsItsBumps)
{
    TruePicture picture({4, 2}); // black on the left, white on the right
    for (int y = 0; y < 2; ++y)
        std::fill_n(picture.pixels().row(y) + 6, 6, std::uint8_t{255});
    const auto map = TruePicture::makeBumpMap(picture);
    for (int y = 0; y < 2; ++y) {
        const std::uint8_t* row = map->pixels().row(y);
        EXPECT_EQ(std::vector<int>(row, row + 12),
                  (std::vector<int>{0, 127, 0, 0, 127, 127, 255, 127, 254, 255, 127, 127}));
    }
}

// A host may open one scene after the other for days.
TEST(TruePicture, GivesItsMemoryBackThoughOthersStay)
{
    const long before = countMegabytes();
    std::vector<std::unique_ptr<TruePicture>> pictures, labels;
    for (int round = 0; round < 2; ++round) {
        for (int i = 0; i < 50; ++i) {
            pictures.push_back(numbered(1000, 1000));
            labels.push_back(numbered(10, 10));
        }
        EXPECT_GT(countMegabytes(), before + 100);
        pictures.clear();
        EXPECT_LT(countMegabytes(), before + 20);
    }
}

} // namespace
} // namespace qorin
