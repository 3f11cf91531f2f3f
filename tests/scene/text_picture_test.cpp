#include "platform/desktop.h"
#include "scene/text_picture.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

constexpr Pixel24 Paper{200, 210, 220};
constexpr Pixel24 Ink{10, 20, 30};

// From the lowest to the highest row that holds another colour than the background.
std::pair<int, int> inkRows(const ConstPixelView& view)
{
    std::pair<int, int> rows{-1, -1};
    for (int y = 0; y < view.height; ++y)
        for (int x = 0; x < view.width; ++x) {
            const std::uint8_t* pixel = view.row(y) + x * view.pixelStep;
            if (Pixel24{pixel[0], pixel[1], pixel[2]} != Paper)
                rows = {rows.first < 0 ? y : rows.first, y};
        }
    return rows;
}

class TextPicture : public testing::Test {
protected:
    static void SetUpTestSuite() { ASSERT_TRUE(joinDesktop()); }
};

TEST_F(TextPicture, MovesInkToTheMiddle)
{
    const struct {
        int first, count, moved;
    } cases[] = {{10, 10, 15}, {0, 40, 0}, {39, 1, 20}, {0, 1, 20}, {0, 39, 1}};
    for (const auto& [first, count, moved] : cases) {
        Picture24 picture({5, 40});
        picture.fillRect({0, 0, 5, 40}, Paper);
        picture.fillRect({1, first, 1, count}, Ink);
        centerInk(picture, Paper);
        EXPECT_EQ(inkRows(picture.pixels()), std::pair(moved, moved + count - 1)) << first << " " << count;
    }
}

TEST_F(TextPicture, ShowsTheTextInItsSize)
{
    const PictureSize size{300, 200};
    const auto small = makeTextPicture("H", Paper, Ink, size, "DejaVu Sans", 10, true);
    const auto large = makeTextPicture("H", Paper, Ink, size, "DejaVu Sans", 20, true);
    ASSERT_TRUE(small && large);
    const auto [bottom, top] = inkRows(small->pixels());
    const auto [largeBottom, largeTop] = inkRows(large->pixels());
    // 10 mm are 37.8 pixels. The capitals of common fonts have some 0.6 to 0.8 of that.
    EXPECT_NEAR(top - bottom + 1, 27, 5);
    EXPECT_NEAR(largeTop - largeBottom + 1, 54, 9);
    EXPECT_NEAR(top + bottom, 199, 1);

    const auto empty = makeTextPicture("", Paper, Ink, size, "DejaVu Sans", 10, true);
    ASSERT_TRUE(empty);
    EXPECT_EQ(inkRows(empty->pixels()).first, -1);
    EXPECT_FALSE(makeTextPicture("H", Paper, Ink, {0, 5}, "DejaVu Sans", 10, true));
}

TEST_F(TextPicture, ShortensWhatHasNoRoom)
{
    const PictureSize size{120, 50};
    for (const char* const text :
         {"Wholewheatcrackers", "Rye bread with seeds from the baker's own mill", "W\nW\nW"}) {
        const auto picture = makeTextPicture(text, Paper, Ink, size, "DejaVu Sans", 5, false);
        ASSERT_TRUE(picture);
        const auto isPaper = [&](int x, int y) {
            const std::uint8_t* const pixel = picture->pixels().row(y) + x * picture->pixels().pixelStep;
            return Pixel24{pixel[0], pixel[1], pixel[2]} == Paper;
        };
        for (int x = 0; x < size.width; ++x)
            EXPECT_TRUE(isPaper(x, 0) && isPaper(x, size.height - 1)) << text << " " << x;
        for (int y = 0; y < size.height; ++y)
            EXPECT_TRUE(isPaper(0, y) && isPaper(size.width - 1, y)) << text << " " << y;
        EXPECT_GE(inkRows(picture->pixels()).first, 0) << text;
    }
}

} // namespace
} // namespace qorin
