#include "scene/qor_color_map.h"
#include "scene/qor_material.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

namespace qorin {
namespace {

class UniNodeTest : public testing::Test {
protected:
    // A map that shows one colour at both ends.
    QorColorMap& addMap(QorUniverse& universe, const char* name, QorColor& color)
    {
        QorColorMap& map = universe.colorMaps.add(name);
        map.addStrip(0, 1, &color, &color);
        return map;
    }

    QorUniverse shop{"Shop"};
    QorColor& red = shop.colors.add("Red");
};

TEST_F(UniNodeTest, AChangeReachesUsersAndUniverse)
{
    QorColorMap& map = addMap(shop, "Map", red);
    QorColorMap& other = shop.colorMaps.add("Other");
    const auto mapId = map.getChangeId(), otherId = other.getChangeId(), shopId = shop.getChangeId();

    red.setRGB({1, 0, 0});
    EXPECT_NE(map.getChangeId(), mapId);
    EXPECT_EQ(other.getChangeId(), otherId);
    EXPECT_NE(shop.getChangeId(), shopId);
}

TEST_F(UniNodeTest, SettingWhatIsThereChangesNothing)
{
    red.setRGB({1, 0, 0});
    const auto id = shop.getChangeId();
    red.setRGB({1, -0.0f, 0});
    red.setName("Red");
    shop.colors.setCurrent(nullptr);
    EXPECT_EQ(shop.getChangeId(), id);
    EXPECT_EQ(red.getChangeId(), id);
}

TEST_F(UniNodeTest, OnlyFiniteNumbersAreStored)
{
    for (const float value : {std::numeric_limits<float>::infinity(), std::nanf("")}) {
        red.setRGB({value, 0, 0});
        EXPECT_EQ(red.getRGB(), Vect3({1, 1, 1}));
    }
}

TEST_F(UniNodeTest, OnlyUnusedNodesAreRemoved)
{
    QorColorMap& map = addMap(shop, "Map", red);
    EXPECT_EQ(red.remove(), UniNode::StillUsed);
    EXPECT_EQ(map.remove(), UniNode::Removed);

    shop.colors.setCurrent(&red);
    EXPECT_EQ(red.remove(), UniNode::StillUsed);
    shop.colors.setCurrent(nullptr);
    EXPECT_EQ(red.remove(), UniNode::Removed);
    EXPECT_TRUE(shop.colors.isEmpty());
}

TEST_F(UniNodeTest, ARemovedNodeIsNoLongerCurrentNorReferredTo)
{
    QorColorMap& map = addMap(shop, "Map", red);
    shop.colors.setCurrent(&red);
    const NodeWatch<QorColor> watch(&red);
    shop.colors.removeNode(red);
    EXPECT_EQ(shop.colors.getCurrent(), nullptr);
    EXPECT_EQ(map.getStrips().getFirst()->getStartColor(), nullptr);
    EXPECT_EQ(watch.get(), nullptr);
}

TEST_F(UniNodeTest, AnotherUniverseFollowsANodeAndKeepsIt)
{
    QorUniverse other;
    QorColorMap& map = addMap(other, "Map", red);
    const auto id = other.getChangeId();
    red.setRGB({1, 0, 0});
    EXPECT_NE(other.getChangeId(), id);
    EXPECT_EQ(red.remove(), UniNode::StillUsed);
    EXPECT_FALSE(shop.colors.hasUnreferenced());
    EXPECT_FALSE(shop.colors.deleteAllUnused());
    EXPECT_EQ(map.getStrips().getFirst()->getStartColor(), &red);
}

TEST_F(UniNodeTest, NoColorIsBrighterThanWhite)
{
    const std::pair<Vect3, Vect3> cases[] = {{{2, 1, -4}, {0.5f, 0.25f, -1}},
                                             {{0.5f, 0.2f, 1}, {0.5f, 0.2f, 1}},
                                             {{0, -3, 0}, {0, -3, 0}},
                                             {{4, 2, 0}, {1, 0.5f, 0}}};
    for (const auto& [set, dimmed] : cases) {
        red.setRGB(set);
        EXPECT_EQ(red.getRGB(), dimmed);
    }
}

TEST_F(UniNodeTest, EqualNodesAreMerged)
{
    QorColor& blue = shop.colors.add("Blue");
    blue.setRGB({0, 0, 1});
    QorColor& alsoRed = shop.colors.add("Also red", &red);
    QorColorMap& map = addMap(shop, "Map", alsoRed);
    shop.colors.setCurrent(&alsoRed);

    EXPECT_TRUE(shop.colors.hasDuplicates());
    EXPECT_TRUE(shop.colors.mergeDuplicates());
    EXPECT_EQ(shop.colors.count(), 2u);
    EXPECT_EQ(map.getStrips().getFirst()->getStartColor(), &red);
    EXPECT_EQ(shop.colors.getCurrent(), &red);
    EXPECT_FALSE(shop.colors.mergeDuplicates());

    QorMaterial& paint = shop.materials.add("Paint");
    paint.setColor(QorMaterial::Diffuse, &red);
    shop.materials.add("Same", &paint);
    shop.materials.add("Darker", &paint).setDiffuse(0.5f);
    EXPECT_TRUE(shop.materials.mergeDuplicates());
    EXPECT_EQ(shop.materials.count(), 2u);
}

TEST_F(UniNodeTest, ANodeOfAnotherKindReplacesByNothing)
{
    QorColorMap& map = addMap(shop, "Map", red);
    red.replaceBy(&map);
    EXPECT_EQ(map.getStrips().getFirst()->getStartColor(), nullptr);
    EXPECT_FALSE(red.isUsed());
}

TEST_F(UniNodeTest, ACopyBringsWhatItRefersTo)
{
    QorColorMap& map = addMap(shop, "Map", red);
    QorUniverse other;
    auto& copy = static_cast<QorColorMap&>(map.copyInto(other));
    ASSERT_EQ(other.colors.count(), 1u);
    EXPECT_EQ(copy.getStrips().getFirst()->getStartColor(), other.colors.getFirst());
    EXPECT_EQ(other.colors.getFirst()->getName(), "Red");

    // What is there already stays as it is, whatever it holds.
    red.setRGB({0, 0, 0});
    EXPECT_EQ(&red.copyInto(other), other.colors.getFirst());
    EXPECT_EQ(other.colors.getFirst()->getRGB(), Vect3({1, 1, 1}));
}

TEST_F(UniNodeTest, NamesakesThatAreCopiedTogetherStayApart)
{
    for (const char* name : {"OBJECT", ""}) {
        QorObject &box = shop.objects.add(name), &shelf = shop.objects.add(name);
        shelf.createSO(&box);
        shelf.createSO(&box);
        QorUniverse other;
        auto& copy = static_cast<QorObject&>(shelf.copyInto(other));
        EXPECT_EQ(other.objects.count(), 2u);
        EXPECT_NE(copy.getSOs().getFirst()->getObject(), &copy);
    }
}

TEST_F(UniNodeTest, ACopiedObjectBringsItsPartsAndFindsItsLook)
{
    QorObject &box = shop.objects.add("Box"), &shelf = shop.objects.add("Shelf");
    box.setShape(&shop.shapes.add("Mesh"));
    shelf.createSO(&box)->setMaterial(&shop.materials.add("Oak"));

    QorUniverse other;
    QorObject& otherBox = other.objects.add("Box");
    QorShape& otherMesh = other.shapes.add("Mesh");
    QorMaterial& otherOak = other.materials.add("Oak");
    EXPECT_EQ(&box.copyInto(other), &otherBox);
    const auto& copy = static_cast<QorObject&>(shelf.copyInto(other));
    EXPECT_EQ(copy.getName(), "Shelf");
    const SO& instance = *copy.getSOs().getFirst();
    EXPECT_EQ(instance.getMaterial(), &otherOak);
    EXPECT_EQ(instance.getObject()->getName(), "Box1");
    EXPECT_NE(instance.getObject()->getShape(), &otherMesh);
    EXPECT_EQ(instance.getObject()->getShape()->getUniverse(), &other);
}

TEST_F(UniNodeTest, AdoptedNodesGetFreeNames)
{
    QorUniverse other;
    QorColor& otherRed = other.colors.add("Red");
    QorColorMap& map = addMap(other, "Map", otherRed);
    shop.colors.adoptNodes(other.colors);
    EXPECT_TRUE(other.colors.isEmpty());
    EXPECT_EQ(otherRed.getName(), "Red1");
    EXPECT_EQ(shop.colors.findName("Red1"), &otherRed);
    EXPECT_EQ(otherRed.getUniverse(), &shop);
    EXPECT_EQ(map.getStrips().getFirst()->getStartColor(), &otherRed);
}

TEST_F(UniNodeTest, LongNamesAreCut)
{
    red.setName(Str(1200, 'x'));
    EXPECT_EQ(red.getName(), Str(999, 'x'));
}

} // namespace
} // namespace qorin
