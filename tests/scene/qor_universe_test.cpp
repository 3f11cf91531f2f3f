#include "core/angles.h"
#include "scene/background.h"
#include "scene/event_scripts.h"
#include "scene/lighting.h"
#include "scene/multiverse.h"
#include "scene/qor_animation.h"
#include "scene/qor_color_map.h"
#include "scene/qor_light_source.h"
#include "scene/qor_material.h"
#include "scene/qor_object.h"
#include "scene/qor_picture.h"
#include "scene/qor_script.h"
#include "scene/qor_universe.h"
#include "scene/selection_box.h"

#include <gtest/gtest.h>

#include <cmath>

namespace qorin {
namespace {

class UniverseTest : public testing::Test {
protected:
    QorUniverse universe{"Shop"};
};

TEST_F(UniverseTest, StartsWithDefaultsThatNobodyFinds)
{
    EXPECT_EQ(universe.getDefaultColor().getRGB(), Vect3({1, 1, 1}));
    EXPECT_TRUE(universe.colors.isEmpty());
    EXPECT_TRUE(universe.materials.isEmpty());
}

TEST_F(UniverseTest, EverythingInItChangesIt)
{
    QorScript& script = universe.scripts.add("Script");
    const std::function<void()> changes[] = {
        [&] { universe.background.setBackPlane(true); },
        [&] { universe.workLighting.addLight().setIntensity(3); },
        [&] { universe.realLighting.setFog(true); },
        [&] { universe.animation.setFrameRate(25); },
        [&] { universe.setScript(SceneEvent::Load, &script); },
        [&] { script.setCode("Camera Reset"); },
        [&] { universe.setMetadata(QorUniverse::Title, "A shop"); },
        [&] {
            universe.makeSelectionBox().setCorner(0, {0.1f, 0.1f}, true);
        },
    };
    for (const auto& change : changes) {
        const auto id = universe.getChangeId();
        change();
        EXPECT_NE(universe.getChangeId(), id) << &change - changes;
        const auto after = universe.getChangeId();
        if (&change != &changes[1]) { // one more light is a change every time
            change();
            EXPECT_EQ(universe.getChangeId(), after) << &change - changes;
        }
    }
    EXPECT_EQ(script.remove(), UniNode::StillUsed);
}

TEST_F(UniverseTest, ObjectNumbersAreNeverGivenAgain)
{
    universe.objects.add("A");
    QorObject& second = universe.objects.add("B");
    EXPECT_EQ(second.getNumber(), 2);
    deleteObject(second);
    EXPECT_EQ(universe.objects.add("C").getNumber(), 3);
}

TEST_F(UniverseTest, TellsWhatIsInIt)
{
    universe.pictures.add("Nameless");
    QorPicture& wood = universe.pictures.add("Wood");
    wood.setFileName("wood.png");
    EXPECT_EQ(universe.findPictureByFile("wood.png"), &wood);
    EXPECT_EQ(universe.findPictureByFile(""), nullptr);

    EXPECT_FALSE(universe.hasMetadata());
    universe.setMetadata(QorUniverse::Title, "A shop");
    EXPECT_TRUE(universe.hasMetadata());

    QorUniverse other;
    QorObject &box = universe.objects.add("Box"), &shelf = universe.objects.add("Shelf");
    for (QorObject* holder : {&shelf, &shelf, &other.objects.add("Elsewhere")})
        holder->createSO(&box);
    EXPECT_EQ(box.countHolders(), 1u);
}

TEST_F(UniverseTest, MergingMovesEverythingAndLeavesNoTies)
{
    universe.objects.add("Bay");
    QorObject* bay = nullptr;
    SO* instance = nullptr;
    {
        QorUniverse other;
        bay = &other.objects.add("Bay");
        instance = other.objects.add("Shop").createSO(bay);
        instance->setMaterial(&other.getDefaultMaterial());
        QorColorMap& map = other.colorMaps.add("Map");
        map.addStrip(0, 1, &other.getDefaultColor(), &other.colors.add("Red"));
        other.animation.setRecording(true);
        other.animation.setCurrentFrame(10);
        instance->setPosition({5, 0, 0}, &other.animation);
        other.multiverse.add(std::make_unique<QorUniverse>("Inside"), "Model", 7);
        universe.mergeFrom(other);
    }
    EXPECT_EQ(bay->getName(), "Bay1");
    EXPECT_EQ(bay->getNumber(), 2);
    EXPECT_EQ(instance->getMaterial(), &universe.getDefaultMaterial());
    EXPECT_EQ(universe.colorMaps.getFirst()->getStrips().getFirst()->getStartColor(),
              &universe.getDefaultColor());
    EXPECT_EQ(universe.multiverse.findByValue(7)->universe->getName(), "Inside");
    universe.animation.setRecording(true);
    universe.animation.setCurrentFrame(10);
    EXPECT_EQ(instance->getPosition(), Vect3({5, 0, 0}));
}

TEST_F(UniverseTest, UniversesInsideStayInTheirPlaceWhileOthersCome)
{
    QorMultiverse& multiverse = universe.multiverse;
    multiverse.add(std::make_unique<QorUniverse>(), "Empty", 0);
    const QorUniRef& shelf = multiverse.add(std::make_unique<QorUniverse>(), "Shelf", 1);
    universe.objects.add("Shop").createSO(&shelf.universe->objects.add("Shelf"));
    for (int i = 2; i < 20; ++i)
        multiverse.add(std::make_unique<QorUniverse>(), "Empty", i);
    EXPECT_EQ(multiverse.findByName("Shelf"), &shelf);
    QorUniverse around;
    around.mergeFrom(universe);
    EXPECT_EQ(around.multiverse.findByName("Shelf"), &shelf);
}

TEST_F(UniverseTest, PurgingTakesWhatOnlyUnusedNodesNeeded)
{
    QorMaterial& unused = universe.materials.add("Unused");
    unused.setColor(QorMaterial::Diffuse, &universe.colors.add("Only here"));
    unused.setPicture(QorMaterial::Texture, &universe.pictures.add("Wood"));
    QorMaterial& used = universe.materials.add("Used");
    QorObject& object = universe.objects.add("Object");
    object.createSO(nullptr)->setMaterial(&used);
    QorUniverse& inside = *universe.multiverse.add(std::make_unique<QorUniverse>(), "Library", 0).universe;
    inside.materials.add("Unused");
    object.createSO(nullptr)->setMaterial(&inside.materials.add("Used out here"));
    universe.purgeUnused();
    EXPECT_EQ(inside.materials.count(), 1u);
    EXPECT_EQ(universe.materials.count(), 1u);
    EXPECT_TRUE(universe.colors.isEmpty());
    EXPECT_TRUE(universe.pictures.isEmpty());
    EXPECT_EQ(universe.objects.count(), 1u);
}

TEST_F(UniverseTest, AnotherPlayersPictureLeavesTheBackgroundWhenItGoes)
{
    auto owner = std::make_unique<QorUniverse>();
    universe.background.setPicture(&owner->pictures.add("Sky"));
    const auto id = universe.getChangeId();
    owner.reset();
    EXPECT_EQ(universe.background.getPicture(), nullptr);
    EXPECT_NE(universe.getChangeId(), id);
}

TEST_F(UniverseTest, TheCurrentInstanceIsForgottenWhenItGoes)
{
    SO* const instance = universe.objects.add("Object").createSO(nullptr);
    universe.setCurrentSO(instance);
    instance->releaseHookAssociations();
    EXPECT_EQ(universe.getCurrentSO(), nullptr);
}

TEST_F(UniverseTest, TheSelectionBoxStaysConvex)
{
    SelectionBox& box = universe.makeSelectionBox();
    EXPECT_FALSE(box.setCorner(0, {0.9f, 0.9f}, true));
    EXPECT_FALSE(box.setCorner(0, {0.8f, 0.2f}, true));
    EXPECT_EQ(box.getCorner(-1), Vect2({0.2f, 0.2f}));
    EXPECT_TRUE(box.setCorner(7, {0.9f, 0.9f}, false));
    EXPECT_EQ(box.getCorner(3), Vect2({0.9f, 0.9f}));
}

TEST_F(UniverseTest, LightsAndLightingsKeepTheirLimits)
{
    QorLightSource& lamp = universe.lightSources.add("Lamp");
    lamp.setAperture(0);
    EXPECT_FLOAT_EQ(lamp.getAperture(), toRadians(0.01f));
    lamp.setAttenuation({.range = -5, .quadratic = 20});
    EXPECT_EQ(lamp.getAttenuation().range, 0);
    EXPECT_EQ(lamp.getAttenuation().quadratic, 10);
    lamp.setFallOffFunctionByName("gaussian");
    EXPECT_NEAR(lamp.getFallOffFunction().value(1), 0.001f, 1e-4f);
    lamp.setFallOffFunctionByName("nothing");
    EXPECT_EQ(lamp.getFallOffFunction().name, "Flat");

    universe.realLighting.setMultiplier(0);
    EXPECT_FLOAT_EQ(universe.realLighting.getSaturation(), 1e6f);
    QorDirLight& sun = universe.workLighting.addLight();
    EXPECT_TRUE(vectorsNear(sun.lightVector(), {0.57735f, 0.57735f, 0.57735f}, 1e-5f));
    universe.workLighting.setCurrentLight(&sun);
    universe.workLighting.deleteLight(sun);
    EXPECT_EQ(universe.workLighting.getCurrentLight(), nullptr);
}

TEST_F(UniverseTest, MaterialsKeepTheirLimitsAndDerivedValues)
{
    QorMaterial& material = universe.materials.add("Material");
    EXPECT_NEAR(material.highlightExponent(), 45.28f, 0.01f);
    EXPECT_NEAR(material.bumpDepth(), 4.427f, 0.001f);
    material.setRoughness(1);
    EXPECT_NEAR(material.highlightExponent(), 2, 1e-4f);
    material.setAnisotropy(1);
    EXPECT_NEAR(material.anisotropyExponent(), 900, 1e-2f);
    material.setScales(QorMaterial::Texture, {0, -5e-7f});
    EXPECT_EQ(material.getSlot(QorMaterial::Texture).scales, Vect2({1e-6f, -1e-6f}));
    material.setScales(QorMaterial::Texture, {-3, 2e7f});
    EXPECT_EQ(material.getSlot(QorMaterial::Texture).scales, Vect2({-3, 1e6f}));

    QorMaterial& copy = universe.materials.add("Copy", &material);
    EXPECT_TRUE(material.isSameAs(copy));
    copy.setTiling(QorMaterial::BumpMap, false);
    EXPECT_FALSE(material.isSameAs(copy));
}

} // namespace
} // namespace qorin
