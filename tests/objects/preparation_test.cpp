#include "objects/preparation.h"
#include "pictures/qor_picture.h"
#include "scene/lighting.h"
#include "scene/multiverse.h"
#include "scene/qor_light_source.h"
#include "scene/qor_material.h"
#include "tests/objects/scene_fixture.h"

namespace qorin {
namespace {

using PreparationTest = SceneTest;

TEST_F(PreparationTest, AnObjectKeepsItsMeshBesideWhatItHolds)
{
    QorShape& mesh = addBox("Box");
    QorObject& shelf = addObject("Shelf", &mesh);
    QorObject& product = addObject("Product", &mesh);
    shelf.createSO(&product)->setPosition({5, 0, 0});
    const Vect3 size = shelf.getBox().size();

    prepareUniverseShapes(universe);
    prepareUniverseShapes(universe);
    EXPECT_EQ(shelf.getShape(), nullptr);
    ASSERT_EQ(shelf.getSOs().count(), 2u);
    QorObject& part = *shelf.getSOs().getLast()->getObject();
    EXPECT_EQ(part.getShape(), &mesh);
    EXPECT_EQ(product.getShape(), &mesh);
    expectNear(shelf.getBox().size(), size);

    shelf.setHiddenByName(true);
    EXPECT_TRUE(part.hasFlag(QorObject::HiddenByName));
    EXPECT_FALSE(product.hasFlag(QorObject::HiddenByName));
}

TEST_F(PreparationTest, LightsThatShowNothingShareAMarker)
{
    QorLightSource& lamp = universe.lightSources.add("Lamp");
    lamp.setColor(&universe.colors.add("Yellow"));
    QorObject &first = addObject("First"), &second = addObject("Second"),
              &box = addObject("Box", &addBox("Box"));
    for (QorObject* object : {&first, &second, &box})
        object->setLightSource(&lamp);
    prepareUniverseShapes(universe);
    prepareUniverseShapes(universe);

    ASSERT_EQ(first.getSOs().count(), 1u);
    const SO& shown = *first.getSOs().getFirst();
    EXPECT_EQ(shown.getObject()->getName(), "light");
    EXPECT_EQ(shown.getObject(), second.getSOs().getFirst()->getObject());
    EXPECT_EQ(shown.getMaterial()->getColor(QorMaterial::Diffuse), lamp.getColor());
    EXPECT_NEAR(first.getBox().height(), 1, 0.02f);
    EXPECT_TRUE(box.getSOs().isEmpty());
}

TEST_F(PreparationTest, ThereIsAlwaysAWorkLight)
{
    prepareUniverseShapes(universe);
    prepareUniverseShapes(universe);
    ASSERT_EQ(universe.workLighting.getLights().count(), 1u);
    EXPECT_FLOAT_EQ(universe.workLighting.getLights().getFirst()->getIntensity(), 0.88f);
}

TEST_F(PreparationTest, NoColourIsBrighterThanWhite)
{
    const std::pair<Vect3, Vect3> cases[] = {{{2, 1, -4}, {0.5f, 0.25f, -1}},
                                             {{0.5f, 0.2f, 1}, {0.5f, 0.2f, 1}},
                                             {{0, -3, 0}, {0, -3, 0}},
                                             {{4, 2, 0}, {1, 0.5f, 0}}};
    for (const auto& [stored, prepared] : cases) {
        QorColor& color = universe.colors.add("Colour");
        color.setRGB(stored);
        prepareUniverseShapes(universe);
        expectNear(color.getRGB(), prepared);
    }
}

TEST_F(PreparationTest, AFrameIsPreparedAfterEachChange)
{
    QorUniverse& inside = *universe.multiverse.add(std::make_unique<QorUniverse>(), "Model", 1).universe;
    SO& instance = *addObject("Room").createSO(&addObject("Box", &addBox("Box")));
    inside.objects.add("Door");
    finishUniverseLoad(universe);
    EXPECT_FALSE(universe.takeChange());
    EXPECT_FALSE(inside.takeChange());
    instance.setPosition({1, 2, 3});
    EXPECT_TRUE(universe.takeChange());
    EXPECT_FALSE(inside.takeChange());
}

TEST_F(PreparationTest, AFrameHasTheModelsInsideModelsAndTheirPictures)
{
    const auto id = universe.getChangeId();
    QorUniverse& bay = *universe.multiverse.add(std::make_unique<QorUniverse>(), "Bay", 0).universe;
    QorUniverse& goods = *bay.multiverse.add(std::make_unique<QorUniverse>(), "Goods", 0).universe;
    EXPECT_NE(universe.getChangeId(), id);
    QorObject &pack = goods.objects.add("Pack"), &tin = goods.objects.add("Tin");
    SO& instance = *pack.createSO(&tin);
    addObject("Room").createSO(&pack);
    QorPicture& label = goods.pictures.add("Label");
    constexpr std::array<std::uint8_t, 3> Pixel{};
    label.newFrame(Pixel, {1, 1});

    finishUniverseLoad(universe);
    EXPECT_NE(label.getMipLevel(1).picture, nullptr);
    EXPECT_FALSE(goods.takeChange());
    instance.setPosition({1, 2, 3}); // seen in the room only
    EXPECT_TRUE(goods.takeChange());
}

TEST_F(PreparationTest, UniversesThatNothingIsLeftOfAreRemoved)
{
    for (const char* name : {"Empty", "Full", "Library", "Void"})
        universe.multiverse.add(std::make_unique<QorUniverse>(), name, 0).universe->materials.add("Oak");
    universe.multiverse.findByName("Full")->universe->objects.add("Door");
    SO& instance = *addObject("Room").createSO(nullptr);
    instance.setMaterial(universe.multiverse.findByName("Library")->universe->materials.getFirst());
    universe.multiverse.removeEmpty();
    ASSERT_EQ(universe.multiverse.getUniRefs().size(), 2u);
    EXPECT_EQ(universe.multiverse.getUniRefs().front().name, "Full");
    EXPECT_NE(instance.getMaterial(), nullptr);
}

} // namespace
} // namespace qorin
