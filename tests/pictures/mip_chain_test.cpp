#include "pictures/decimation.h"
#include "pictures/mip_chain.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace qorin {
namespace {

void fill(TruePicture& picture, int value)
{
    for (int y = 0; y < picture.height(); ++y)
        std::fill_n(picture.pixels().row(y), 3 * picture.width(), static_cast<std::uint8_t>(value));
}

std::vector<int> blues(const TruePicture& picture)
{
    std::vector<int> values;
    for (int y = 0; y < picture.height(); ++y)
        for (int x = 0; x < picture.width(); ++x)
            values.push_back(picture.pixels().row(y)[3 * x]);
    return values;
}

TEST(Decimation, AveragesBlocks)
{
    TruePicture picture({4, 4});
    for (int y = 0; y < 4; ++y)
        for (int x = 0; x < 4; ++x)
            picture.pixels().row(y)[3 * x] = static_cast<std::uint8_t>(10 * x + 40 * y);
    EXPECT_EQ(blues(*decimatePicture(picture.pixels(), {2, 2})), (std::vector<int>{25, 45, 105, 125}));
    EXPECT_EQ(blues(*decimatePicture(picture.pixels(), {1, 1})), (std::vector<int>{75}));
}

TEST(Decimation, KeepsAnEvenColor)
{
    TruePicture picture({37, 23});
    for (int value = 0; value < 256; ++value) {
        fill(picture, value);
        const std::vector<int> result = blues(*decimatePicture(picture.pixels(), {21, 9}));
        EXPECT_EQ(result, std::vector<int>(21 * 9, value));
    }
}

// Each pixel of the copy, worked out by itself: a pixel of the source counts where its middle falls.
TEST(Decimation, CountsEveryPixelOnceInLargePictures)
{
    const PictureSize from{701, 500};
    const PictureSize to{404, 289};
    TruePicture picture(from);
    std::mt19937 random(1);
    for (int y = 0; y < from.height; ++y)
        std::generate_n(picture.pixels().row(y), 3 * from.width,
                        [&] { return static_cast<std::uint8_t>(random()); });

    std::vector<int> sums(static_cast<std::size_t>(to.pixels()));
    std::vector<int> counts(sums.size());
    for (int y = 0; y < from.height; ++y)
        for (int x = 0; x < from.width; ++x) {
            const int column = (2 * x + 1) * to.width / (2 * from.width);
            const int row = (2 * y + 1) * to.height / (2 * from.height);
            const auto pixel = static_cast<std::size_t>(row * to.width + column);
            sums[pixel] += picture.pixels().row(y)[3 * x];
            ++counts[pixel];
        }
    const std::vector<int> result = blues(*decimatePicture(picture.pixels(), to));
    for (std::size_t i = 0; i < sums.size(); ++i)
        ASSERT_EQ(result[i], sums[i] * 25599 / (25500 * counts[i])) << i;
}

TEST(Decimation, BringsPicturesWithinLimits)
{
    const struct {
        PictureSize size, limited;
    } cases[] = {
        {{6000, 6000}, {6000, 6000}}, // just below 2.25 times the limit
        {{7000, 7000}, {3500, 3500}}, {{32767, 1}, {32767, 1}},
        {{65535, 3}, {32767, 1}},     {{1, 65536}, {1, 21845}},
    };
    for (const auto& [size, limited] : cases) {
        const PictureSize result = sizeWithinLimits(size, 1 << 24);
        EXPECT_EQ(result, limited) << size.width << " x " << size.height << " to " << result.width << " x "
                                   << result.height;
    }
}

TEST(MipChain, GivesTheLevelThatSuitsTheScale)
{
    const TruePicture picture({1024, 1024});
    const MipChain chain(picture);
    const struct {
        float asked;
        int width;
        float scale;
    } cases[] = {
        {1.0f, 1024, 1},       {0.995f, 1024, 1},     {0.95f, 591, 0.57735f},   {0.6f, 591, 0.57735f},
        {0.5f, 341, 0.33333f}, {0.3f, 197, 0.19245f}, {0.001f, 2, 0.00237594f}, {0.0f, 2, 0.00237594f},
    };
    for (const auto& [asked, width, scale] : cases) {
        const MipLevel level = chain.getLevel(asked);
        EXPECT_EQ(level.picture->width(), width) << asked;
        EXPECT_NEAR(level.scale, scale, 1e-5f) << asked;
    }
}

TEST(MipChain, EndsBeforeASideIsOnePixel)
{
    const TruePicture narrow({3, 1000});
    EXPECT_EQ(MipChain(narrow).getLevel(0).picture->getSize(), (PictureSize{2, 577}));
    const TruePicture tiny({2, 2});
    EXPECT_EQ(MipChain(tiny).getLevel(0).picture, &tiny);
}

TEST(PictureMips, HasOnlyTheChainsThatWereAskedFor)
{
    auto picture = std::make_unique<TruePicture>(PictureSize{8, 8});
    fill(*picture, 200);
    PictureMips mips(std::move(picture));
    EXPECT_FALSE(mips.getMipLevel(1).picture);
    mips.buildMips();
    EXPECT_EQ(mips.getMipLevel(1).picture, &mips.picture());
    EXPECT_FALSE(mips.getMipLevel2(1).picture);
    mips.buildBumpMips();
    EXPECT_EQ(mips.getMipLevel2(0.5f).picture->pixels().row(0)[1], 127);
}

} // namespace
} // namespace qorin
