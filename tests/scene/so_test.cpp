#include "core/angles.h"
#include "scene/qor_material.h"
#include "scene/rotation.h"
#include "tests/scene/scene_fixture.h"

#include <cmath>

namespace qorin {
namespace {

class SOTest : public SceneTest {
protected:
    QorObject& room = addObject("Room");
    QorObject& box = addObject("Box", &addBox("Box"));
    SO& instance = *room.createSO(&box);
};

TEST_F(SOTest, PlacementIsScaledTurnedAndPutWithItsAnchor)
{
    instance.setSize(2);
    instance.setScales({1, 3, 1});
    instance.setPosition({5, 0, 0});
    instance.setAnchor({1, 0, 0});
    expectNear(Vect3{1, 0, 0} * instance.getMatrix(), {5, 0, 0});
    expectNear(Vect3{0, 1, 0} * instance.getMatrix(), {3, 6, 0});

    // A quarter turn about z takes the object's x axis to y.
    instance.setOrientation({Pi / 2, 0, 0});
    expectNear(Vect3{2, 0, 0} * instance.getMatrix(), {5, 2, 0});
}

TEST_F(SOTest, ValuesStayWithinTheirLimits)
{
    instance.setPosition({2e13f, -3e13f, 5});
    expectNear(instance.getPosition(), {1e13f, -1e13f, 5});
    instance.setSize(0);
    EXPECT_FLOAT_EQ(instance.getSize(), 1e-9f);
    instance.setScales({-20000, 0, 3});
    expectNear(instance.getScales(), {-10000, 0, 3});

    const auto id = instance.getChangeId();
    instance.setScales({-20000, std::nanf(""), 3});
    instance.setFrozen(false);
    EXPECT_TRUE(std::isfinite(instance.getScales().y));
    instance.setFrozen(true);
    instance.setPosition({});
    expectNear(instance.getPosition(), {1e13f, -1e13f, 5});
    EXPECT_NE(instance.getChangeId(), id);
}

TEST_F(SOTest, AFrameWithoutExtentGivesSizeZero)
{
    instance.setScales({2, 3, 4});
    instance.setFrame({Mat3{{}, {}, {}}, {1, 2, 3}});
    EXPECT_EQ(instance.getScales(), Vect3({1, 1, 1}));
    EXPECT_EQ(instance.getSize(), 0);
    expectNear(Vect3{5, 5, 5} * instance.getMatrix(), {1, 2, 3});
    instance.setFrame({Mat3() * 7, {}});
    expectNear(Vect3{1, 2, 3} * instance.getMatrix(), {7, 14, 21});
}

TEST_F(SOTest, AnObjectNeverContainsItself)
{
    QorObject& house = addObject("House");
    house.createSO(&room);
    EXPECT_EQ(instance.setObject(&room), SO::WouldContainItself);
    EXPECT_EQ(instance.setObject(&house), SO::WouldContainItself);
    EXPECT_EQ(room.createSO(&house), nullptr);
    EXPECT_EQ(room.getSOs().count(), 1u);
    EXPECT_EQ(instance.getObject(), &box);
    EXPECT_EQ(instance.setObject(nullptr), SO::ObjectSet);
    EXPECT_FALSE(box.isUsed());
}

TEST_F(SOTest, TheLatestInstanceOfAnObjectComesFirst)
{
    SO& later = *room.createSO(&box);
    EXPECT_EQ(box.getSOsShowingThis().front(), &later);
    instance.setObject(nullptr);
    instance.setObject(&box);
    EXPECT_EQ(box.getSOsShowingThis(), (std::vector<SO*>{&instance, &later}));
}

TEST_F(SOTest, AMaterialStaysUntilItIsTakenOff)
{
    QorMaterial& wood = universe.materials.add("Wood");
    instance.setMaterialScale(3);
    instance.setMaterial(&wood);
    EXPECT_EQ(instance.getMaterialInfo()->scale, 1);
    instance.setMaterialScale(0);
    instance.setMaterialOrientation({-Pi / 2, 0, 0});
    EXPECT_FLOAT_EQ(instance.getMaterialInfo()->scale, 1e-6f);
    EXPECT_FLOAT_EQ(instance.getMaterialInfo()->orientation.x, 3 * Pi / 2);
    EXPECT_EQ(wood.remove(), UniNode::StillUsed);

    const auto id = universe.getChangeId(), roomId = room.getChangeId();
    wood.setSpecular(1);
    EXPECT_NE(universe.getChangeId(), id);
    EXPECT_EQ(room.getChangeId(), roomId);
    instance.setMaterial(nullptr);
    EXPECT_EQ(instance.getMaterialInfo(), nullptr);
    EXPECT_EQ(wood.remove(), UniNode::Removed);
}

TEST_F(SOTest, AMaterialOfAnotherUniverseTellsThisOneToo)
{
    QorUniverse library;
    QorMaterial& wood = library.materials.add("Wood");
    instance.setMaterial(&wood);
    QorUniverse other;
    other.objects.add("Copy", &room);
    for (QorUniverse* wearer : {&universe, &other}) {
        const auto id = wearer->getChangeId();
        wood.setSpecular(wood.values().specular + 0.1f);
        EXPECT_NE(wearer->getChangeId(), id);
    }
}

TEST_F(SOTest, ADeletedMaterialTakesItsPlacementAlong)
{
    instance.setMaterial(&universe.materials.add("Wood"));
    instance.setMaterialScale(3);
    universe.materials.removeNode(*instance.getMaterial());
    EXPECT_EQ(instance.getMaterialInfo(), nullptr);
    instance.setMaterial(&universe.materials.add("Oak"));
    EXPECT_EQ(instance.getMaterialInfo()->scale, 1);
}

TEST(Rotation, AnglesComeBackFromTheirMatrices)
{
    for (const Vect3& angles : {Vect3{0.3f, -0.2f, 1.1f}, Vect3{-3, 1.5f, -2}, Vect3{}}) {
        EXPECT_TRUE(vectorsNear(frameMatrixToEuler(eulerToFrameMatrix(angles)), angles, 1e-4f));
        EXPECT_TRUE(vectorsNear(cameraMatrixToEuler(cameraEulerToMatrix(angles)), angles, 1e-4f));
    }
    // Looking straight up, only the difference of two angles can be told.
    const Mat3 upright = eulerToFrameMatrix({0.5f, Pi / 2, 0.7f});
    EXPECT_TRUE(matricesNear(eulerToFrameMatrix(frameMatrixToEuler(upright)), upright, 1e-3f));
    EXPECT_TRUE(vectorsNear(directionToEuler({-1, 0, 0}), {}, 1e-6f));
    EXPECT_TRUE(vectorsNear(directionToEuler({0, 0, -1}), {0, Pi / 2, 0}, 1e-6f));
    EXPECT_TRUE(vectorsNear(Vect3{0, 0, 1} * eulerToFrameMatrix(frameToEuler({0, 3, 0})), {0, 1, 0}, 1e-6f));
}

} // namespace
} // namespace qorin
