#include "pictures/picture24.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

// The pixels that are not black, row by row from the bottom: "0,0 1,0 ".
std::string drawn(const Picture24& picture)
{
    std::string points;
    for (int y = 0; y < picture.getSize().height; ++y)
        for (int x = 0; x < picture.getSize().width; ++x)
            if (picture.getPixel({x, y}) != Pixel24())
                points += std::to_string(x) + "," + std::to_string(y) + " ";
    return points;
}

TEST(Picture24, LiesInMemoryAsWindowsWantIt)
{
    Picture24 picture({2, 3});
    picture.setPixel({1, 2}, {1, 2, 3});
    const ConstPixelView pixels = picture.pixels();
    const std::uint8_t* topRow = pixels.row(2);
    EXPECT_LT(topRow, pixels.row(0));
    EXPECT_EQ(std::vector<int>(topRow, topRow + 8), (std::vector<int>{0, 0, 0, 255, 1, 2, 3, 255}));
}

TEST(Picture24, DrawsLines)
{
    const struct {
        PicturePoint from, to;
        std::string points;
    } cases[] = {
        {{0, 0}, {4, 1}, "0,0 1,0 2,0 3,0 4,1 "}, // 2.5 is still on the lower row
        {{2, 2}, {2, 2}, "2,2 "},
        {{1, 3}, {0, 0}, "0,0 1,1 1,2 1,3 "},
        {{3, 3}, {1, 1}, "1,1 2,2 3,3 "},
        {{0, 0}, {2, 1}, "0,0 1,0 2,1 "},
        {{-2, 1}, {1, 1}, "0,1 1,1 "},
    };
    for (const auto& line : cases) {
        Picture24 picture({5, 4});
        picture.drawLine(line.from, line.to, {0, 10, 20});
        EXPECT_EQ(drawn(picture), line.points);
    }
}

TEST(Picture24, TellsLinesFromBlackByTheirBlue)
{
    Picture24 picture({4, 2});
    EXPECT_TRUE(picture.rectHasZeroBlue({0, 0, 4, 2}));
    EXPECT_FALSE(picture.rectHasZeroBlue({0, 0, 4, 0}));
    picture.drawLine({0, 1}, {3, 1}, {0, 10, 20});
    EXPECT_EQ(picture.getPixel({3, 1}), (Pixel24{1, 10, 20}));
    EXPECT_FALSE(picture.rectHasZeroBlue({0, 1, 4, 1}));
    EXPECT_TRUE(picture.rectHasZeroBlue({0, 0, 1, 2}));
}

TEST(Picture24, ChangesRectanglesAndNothingAround)
{
    Picture24 picture({4, 4});
    picture.fillRect({1, 2, 2, 100}, {100, 100, 100});
    EXPECT_EQ(drawn(picture), "1,2 2,2 1,3 2,3 ");

    const Pixel24 color{200, 0, 50};
    picture.blendRect({1, 2, 1, 1}, color, 0);
    picture.blendRect({2, 2, 1, 1}, color, 1);
    picture.blendRect({1, 3, 1, 1}, color, 0.25f);
    EXPECT_EQ(picture.getPixel({1, 2}), (Pixel24{100, 100, 100}));
    EXPECT_EQ(picture.getPixel({2, 2}), color);
    EXPECT_EQ(picture.getPixel({1, 3}), (Pixel24{125, 75, 88}));

    picture.fillRect({-5, 0, 6, 1}, {255, 255, 255});
    picture.greyRect({0, 0, 4, 4});
    EXPECT_EQ(picture.getPixel({0, 0}), (Pixel24{255, 255, 255}));
    EXPECT_EQ(picture.getPixel({1, 2}), (Pixel24{100, 100, 100}));
    EXPECT_EQ(picture.getPixel({2, 2}), (Pixel24{37, 37, 37}));
}

TEST(Picture24, IsNotMadeInImpossibleSizes)
{
    for (const PictureSize size : {PictureSize{0, 5}, {5, -1}, {32768, 1}, {32767, 32767}})
        EXPECT_FALSE(createPicture(size)) << size.width << " x " << size.height;
    EXPECT_EQ(createPicture({32767, 1})->getSize().width, 32767);
}

} // namespace
} // namespace qorin
