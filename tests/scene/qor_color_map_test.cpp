#include "core/numbers.h"
#include "scene/qor_color_map.h"
#include "scene/qor_universe.h"

#include <gtest/gtest.h>

#include <cmath>

namespace qorin {
namespace {

class ColorMapTest : public testing::Test {
protected:
    void fill(std::initializer_list<float> bounds)
    {
        const float* previous = bounds.begin();
        for (const float* bound = previous + 1; bound != bounds.end(); previous = bound++)
            map.addStrip(*previous, *bound, nullptr, nullptr);
    }

    ColorStrip& strip(std::size_t position) { return *map.getStrips().nodeAt(position); }

    Str ranges() const
    {
        Str text;
        for (const ColorStrip& each : map.getStrips())
            text += floatToText(each.getStart()) + "-" + floatToText(each.getEnd()) + " ";
        return text;
    }

    QorUniverse universe;
    QorColorMap& map = universe.colorMaps.add("Map");
};

TEST_F(ColorMapTest, StripsStayContiguous)
{
    fill({0, 0.5f, 1});
    strip(2).setStart(0.8f);
    EXPECT_EQ(ranges(), "0-0.8 0.8-1 ");
    strip(2).setEnd(0.6f);
    EXPECT_EQ(ranges(), "0-0.6 0.6-0.6 ");
    strip(1).setEnd(1.7f);
    EXPECT_EQ(ranges(), "0-1 1-1 ");
    strip(1).setEnd(std::nanf(""));
    EXPECT_EQ(ranges(), "0-1 1-1 ");
}

TEST_F(ColorMapTest, NeighboursShareTheRoomOfARemovedStrip)
{
    fill({0, 0.2f, 0.6f, 1});
    map.setCurrentStrip(&strip(2));
    map.removeStrip(strip(2));
    EXPECT_EQ(ranges(), "0-0.4 0.4-1 ");
    EXPECT_EQ(map.getCurrentStrip(), nullptr);
    map.removeStrip(strip(1));
    EXPECT_EQ(ranges(), "0-1 ");
}

TEST_F(ColorMapTest, StripsFromOutsideAreMadeToFit)
{
    map.addStrip(std::nanf(""), std::nanf(""), nullptr, nullptr);
    EXPECT_EQ(ranges(), "0-0 ");
    map.removeStrip(strip(1));
    map.addStrip(-1, 0.3f, nullptr, nullptr);
    map.addStrip(0.5f, 0.2f, nullptr, nullptr);
    map.addStrip(0.7f, 9, nullptr, nullptr);
    EXPECT_EQ(ranges(), "0-0.3 0.3-0.3 0.3-1 ");
}

TEST_F(ColorMapTest, ANewStripTakesHalfOfTheLastOne)
{
    QorColor& red = universe.colors.add("Red");
    map.splitLastStrip().setEndColor(&red);
    EXPECT_EQ(map.splitLastStrip().getStartColor(), &red);
    EXPECT_EQ(ranges(), "0-0.5 0.5-1 ");
}

TEST_F(ColorMapTest, BlendsWithinAStripAndStopsAtTheEnds)
{
    const Lanes values{-1, 0.25f, 0.375f, 0.5f, 0.75f, 1, 2, std::nanf("")};
    EXPECT_EQ(map.colorsAt(values).y[2], 0.375f); // grey

    QorColor &red = universe.colors.add("Red"), &green = universe.colors.add("Green");
    red.setRGB({1, 0, 0});
    green.setRGB({0, 1, 0});
    map.addStrip(0.25f, 0.5f, nullptr, &red);
    map.addStrip(0.5f, 0.5f, &green, &green); // which no value falls into
    map.addStrip(0.5f, 1, &green, &universe.colors.add("White"));
    const PointLanes colors = map.colorsAt(values);
    EXPECT_EQ(colors.x, (Lanes{0, 0, 0.5f, 1, 0.5f, 1, 1, 0}));
    EXPECT_EQ(colors.y, (Lanes{0, 0, 0, 0, 1, 1, 1, 0}));
    EXPECT_EQ(colors.z, (Lanes{0, 0, 0, 0, 0.5f, 1, 1, 0}));
}

} // namespace
} // namespace qorin
