#include "core/angles.h"
#include "scene/qor_light_source.h"
#include "tests/scene/scene_fixture.h"

namespace qorin {
namespace {

class ObjectTest : public SceneTest {
protected:
    QorObject& room = addObject("Room");
    QorObject& box = addObject("Box", &addBox("Box"));
};

TEST_F(ObjectTest, CountsEveryAppearance)
{
    QorObject& pair = addObject("Pair");
    pair.createSO(&box);
    pair.createSO(&box);
    room.createSO(&pair);
    room.createSO(&pair);
    box.setLightSource(&universe.lightSources.add("Lamp"));
    EXPECT_EQ(room.getCounts().polygons, 24);
    EXPECT_EQ(room.getCounts().quads, 24);
    EXPECT_EQ(room.getCounts().vertices, 32);
    EXPECT_EQ(room.getCounts().pointLights, 4);
    pair.setFlag(QorObject::Hidden, true);
    EXPECT_EQ(room.getCounts().polygons, 0);
    EXPECT_EQ(room.getCounts().pointLights, 4);
}

TEST_F(ObjectTest, TheBoxFollowsEveryChange)
{
    SO& instance = *room.createSO(&box);
    instance.setPosition({10, 0, 0});
    expectNear(room.getBox().min, {9, -1, -1});
    instance.setOrientation({Pi / 4, 0, 0});
    expectNear(room.getBox().size(), {2 * std::sqrt(2.0f), 2 * std::sqrt(2.0f), 2});
    box.getShape()->scale(2);
    expectNear(room.getBox().size(), {4 * std::sqrt(2.0f), 4 * std::sqrt(2.0f), 4});
    instance.releaseHookAssociations();
    EXPECT_FALSE(room.getBox().valid());
}

TEST_F(ObjectTest, ATurnedBoxInATurnedRoomIsMeasuredExactly)
{
    room.createSO(&box)->setOrientation({Pi / 4, 0, 0});
    QorObject& house = addObject("House");
    house.createSO(&room)->setOrientation({-Pi / 4, 0, 0});
    expectNear(house.getBox().size(), {2, 2, 2});
}

TEST_F(ObjectTest, ABoxIsFiniteHoweverFarSizesMultiply)
{
    QorObject* object = &box;
    for (int level = 0; level < 8; ++level) {
        QorObject& holder = addObject("Level");
        holder.createSOAt({1, 2, 3}, {1, 1, 1}, {10000, 10000, 10000}, 1e9f, object);
        object = &holder;
    }
    EXPECT_GT(object->getBox().size().x, 1e20f);
    EXPECT_TRUE(std::isfinite(object->computeBox(false).largestExtent()));
}

TEST_F(ObjectTest, CentringKeepsTheMeshWithinItsLimits)
{
    room.createSO(&box)->setSize(1e9f);
    box.getShape()->translate({1e12f, 0, 0});
    room.setShape(&addBox("Floor"));
    room.move(room.movementToOrigin());
    EXPECT_EQ(room.getShape()->getBox().min.x, QorShape::Coordinates.low);
}

TEST_F(ObjectTest, MeasuringGoesThroughEachObjectOnce)
{
    // 2 to the power of 60 ways lead from the top to the empty object at the bottom.
    QorObject* object = &addObject("Empty");
    for (int level = 0; level < 60; ++level) {
        QorObject& holder = addObject("Level");
        holder.createSO(object);
        holder.createSO(object);
        object = &holder;
    }
    EXPECT_FALSE(object->getBox().valid());
    EXPECT_EQ(object->withContents().size(), 61u);
    EXPECT_TRUE(deleteObject(*object));
}

TEST_F(ObjectTest, NestsAsDeepAsItHasTo)
{
    QorObject* object = &box;
    for (int level = 0; level < 20000; ++level) {
        QorObject& holder = addObject("Level");
        holder.createSO(object);
        object = &holder;
    }
    expectNear(object->getBox().size(), {2, 2, 2});
    const auto id = object->getChangeId();
    box.getShape()->scale(2);
    EXPECT_NE(object->getChangeId(), id);
    expectNear(object->getBox().size(), {4, 4, 4});
    EXPECT_TRUE(deleteObject(*object));
    EXPECT_EQ(universe.objects.count(), 1u);
}

TEST_F(ObjectTest, IsCenteredScaledAndTurnedWithWhatItHolds)
{
    SO& instance = *room.createSO(&box);
    SO& frozen = *room.createSO(&box);
    instance.setPosition({1, 0, 0});
    frozen.setFrozen(true);

    room.move(quarterTurn(2));
    expectNear(instance.getPosition(), {0, 1, 0});
    expectNear(Vect3{1, 0, 0} * instance.getMatrix(), {0, 2, 0});
    expectNear(frozen.getPosition(), {});
    room.move({.factor = 3});
    expectNear(instance.getPosition(), {0, 3, 0});
    EXPECT_FLOAT_EQ(instance.getSize(), 3);
    EXPECT_FLOAT_EQ(frozen.getSize(), 1);

    frozen.releaseHookAssociations();
    room.move(room.movementToOrigin());
    expectNear(room.getBox().center(), {});
}

TEST_F(ObjectTest, IsScaledWithinWhatCanBeMeasured)
{
    room.createSO(&box);
    for (int i = 0; i < 3; ++i)
        box.move({.factor = 1e30f});
    EXPECT_FLOAT_EQ(room.getBox().size().x, 2e13f);
}

TEST_F(ObjectTest, CopiesOnlyWhatMayStandThere)
{
    QorObject& house = addObject("House");
    SO &shown = *house.createSO(&room), &other = *house.createSO(&box);
    EXPECT_EQ(room.duplicateSO(shown), nullptr);
    EXPECT_NE(room.duplicateSO(other), nullptr);
    room = house;
    EXPECT_EQ(room.getSOs().count(), 1u);
    EXPECT_EQ(room.getSOs().getFirst()->getObject(), &box);
}

TEST_F(ObjectTest, DeletingTakesWhatOnlyItHeld)
{
    QorObject& shared = addObject("Shared");
    QorObject& own = addObject("Own", &addBox("Own box"));
    QorObject& other = addObject("Other");
    room.createSO(&own);
    room.createSO(&own);
    room.createSO(&shared);
    own.createSO(&box);
    other.createSO(&shared);
    universe.objects.setCurrent(&own);

    EXPECT_FALSE(deleteObject(own));
    EXPECT_TRUE(deleteObject(room));
    EXPECT_EQ(universe.objects.count(), 2u);
    EXPECT_EQ(universe.objects.getFirst(), &shared);
    EXPECT_TRUE(universe.shapes.isEmpty());
    EXPECT_EQ(universe.objects.getCurrent(), nullptr);
}

TEST_F(ObjectTest, ASharedMeshStays)
{
    universe.shapes.setCurrent(box.getShape());
    addObject("Another", box.getShape());
    EXPECT_TRUE(deleteObject(box));
    EXPECT_EQ(universe.shapes.count(), 1u);
    EXPECT_TRUE(deleteObject(*universe.objects.findName("Another")));
    EXPECT_TRUE(universe.shapes.isEmpty());
}

TEST_F(ObjectTest, ADeepCopyKeepsTheOrderOfTheInstances)
{
    for (int i = 0; i < 20; ++i) {
        QorObject& shelf = addObject("Shelf");
        shelf.createSO(&box);
        room.createSO(&shelf);
    }
    const QorObject& copy = room.duplicateDeep();
    std::vector<SO*> shelves =
        copy.getSOs().getFirst()->getObject()->getSOs().getFirst()->getObject()->getSOsShowingThis();
    for (const SO& shelf : copy.getSOs()) {
        EXPECT_EQ(&shelves.back()->getHolder(), shelf.getObject());
        shelves.pop_back();
    }
}

TEST_F(ObjectTest, UserDataBelongsToTheModel)
{
    universe.setModified(false);
    box.setUserData("Aisle 7");
    EXPECT_TRUE(universe.isModified());
}

TEST_F(ObjectTest, TheTreeVersionFollowsNamesAndInstances)
{
    SO& instance = *room.createSO(&box);
    const auto version = universe.treeViewVersion.getChangeId();
    instance.setPosition({1, 2, 3});
    EXPECT_EQ(universe.treeViewVersion.getChangeId(), version);
    box.setName("Crate");
    EXPECT_NE(universe.treeViewVersion.getChangeId(), version);
    EXPECT_EQ(room.getTreeVersion(), universe.treeViewVersion.getChangeId());
}

} // namespace
} // namespace qorin
