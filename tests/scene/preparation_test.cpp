#include "platform/picture_files.h"
#include "scene/background.h"
#include "scene/drawn_look.h"
#include "scene/lighting.h"
#include "scene/multiverse.h"
#include "scene/preparation.h"
#include "scene/qor_light_source.h"
#include "scene/qor_material.h"
#include "scene/qor_picture.h"
#include "scene/scene_reading.h"
#include "tests/os/local_server.h"
#include "tests/pictures/scratch_folder.h"
#include "tests/scene/scene_fixture.h"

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
    EXPECT_NEAR(first.getBox().size().y, 1, 0.02f);
    EXPECT_TRUE(box.getSOs().isEmpty());
}

TEST_F(PreparationTest, ThereIsAlwaysAWorkLight)
{
    prepareUniverseShapes(universe);
    prepareUniverseShapes(universe);
    ASSERT_EQ(universe.workLighting.getLights().count(), 1u);
    EXPECT_FLOAT_EQ(universe.workLighting.getLights().getFirst()->getIntensity(), 0.88f);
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
    label.setPicture(std::make_unique<TruePicture>(PictureSize{1, 1}));

    finishUniverseLoad(universe);
    EXPECT_NE(label.getMipLevel(1).picture, nullptr);
    EXPECT_FALSE(goods.takeChange());
    instance.setPosition({1, 2, 3}); // seen in the room only
    EXPECT_TRUE(goods.takeChange());
}

// The other one is hidden and never prepares a frame of its own.
TEST_F(PreparationTest, AFrameHasWhatItShowsOfAnotherPlayer)
{
    QorUniverse other;
    QorPicture &sky = other.pictures.add("Sky"), &wood = other.pictures.add("Wood"),
               &grain = other.pictures.add("Grain");
    QorMaterial& oak = other.materials.add("Oak");
    oak.setPicture(QorMaterial::Texture, &wood);
    oak.setPicture(QorMaterial::BumpMap, &grain);
    addObject("Room").createSO(nullptr)->setMaterial(&oak);
    universe.background.setPicture(&sky);

    for (int frame = 0; frame < 2; ++frame) {
        for (QorPicture* picture : {&sky, &wood, &grain})
            picture->setPicture(std::make_unique<TruePicture>(PictureSize{1, 1}));
        finishUniverseLoad(universe);
        EXPECT_NE(sky.getMipLevel(1).picture, nullptr);
        EXPECT_NE(wood.getMipLevel(1).picture, nullptr);
        EXPECT_NE(grain.getMipLevel2(1).picture, nullptr);
    }
    // The other player may change his mind.
    QorPicture& planks = other.pictures.add("Planks");
    planks.setPicture(std::make_unique<TruePicture>(PictureSize{1, 1}));
    oak.setPicture(QorMaterial::Texture, &planks);
    finishUniverseLoad(universe);
    EXPECT_NE(planks.getMipLevel(1).picture, nullptr);
    other.materials.removeNode(oak);
    finishUniverseLoad(universe);
}

TEST_F(PreparationTest, AFrameHasWhatAnotherPlayerPutsInPlaceOfAMaterial)
{
    QorUniverse other;
    QorMaterial &oak = other.materials.add("Oak"), &sameAgain = other.materials.add("Wood");
    SO& instance = *addObject("Room").createSO(nullptr);
    instance.setMaterial(&sameAgain);
    other.materials.mergeDuplicates();
    ASSERT_EQ(instance.getMaterial(), &oak);

    QorPicture& grain = other.pictures.add("Grain");
    grain.setPicture(std::make_unique<TruePicture>(PictureSize{1, 1}));
    oak.setPicture(QorMaterial::BumpMap, &grain);
    finishUniverseLoad(universe);
    EXPECT_NE(grain.getMipLevel2(1).picture, nullptr);
}

// Each of them is large enough for the workers to share, while they have the others to do.
TEST_F(PreparationTest, ManyPicturesAreLoadedTogether)
{
    const ScratchFolder folder;
    for (int i = 0; i < 20; ++i) {
        const Str name = folder / ("wood" + std::to_string(i) + ".png").c_str();
        ASSERT_TRUE(savePicture(Picture24({700 + i, 600}).pixels(), name, ImageFormat::Png, 0));
        universe.pictures.add("Wood").setFileName(name);
    }
    finishUniverseLoad(universe);
    int width = 700;
    for (const QorPicture& picture : universe.pictures) {
        ASSERT_NE(picture.getMipLevel(1).picture, nullptr);
        EXPECT_EQ(picture.getPicture()->width(), width++);
    }
}

TEST_F(PreparationTest, NobodyWaitsForASilentServerForEver)
{
    const ScratchFolder folder;
    ::setenv("XDG_CACHE_HOME", folder.path().c_str(), 1);
    const Server server([](const Str&) { return Str(1, Server::Silence); });
    QorPicture& wood = universe.pictures.add("Wood");
    wood.setFileName(server.address() + "/wood.png");
    EXPECT_EQ(waitForPictures(universe, 50), PictureWait::TooLong);
    wood.setFileName("");
    EXPECT_EQ(waitForPictures(universe, 50), PictureWait::Finished);

    QorUniverse other;
    QorPicture& sky = other.pictures.add("Sky");
    universe.background.setPicture(&sky);
    sky.setFileName(server.address() + "/sky.png");
    EXPECT_EQ(waitForPictures(universe, 50), PictureWait::TooLong);
}

// Reads all that the jobs of a frame may read.
void readWhole(const QorUniverse& universe)
{
    const SceneReading reading;
    for (const QorObject& object : universe.objects) {
        object.getPlacedInstances();
        object.getMeasures();
        object.computeBox(false);
        for (const SO& instance : object.getSOs())
            instance.getMatrix();
        if (const QorShape* const shape = object.getShape()) {
            shape->getBox();
            shape->countFaces(4);
        }
    }
    for (const QorUniRef& inside : universe.multiverse.getUniRefs())
        readWhole(*inside.universe);
}

// Builds with assertions notice it when something has been forgotten.
TEST_F(PreparationTest, AFrameFindsNothingToWorkOut)
{
    QorUniverse& inside = *universe.multiverse.add(std::make_unique<QorUniverse>(), "Model", 1).universe;
    QorObject &box = addObject("Box", &addBox("Box")), &bay = inside.objects.add("Bay");
    QorObject &room = addObject("Room"), &house = addObject("House");
    QorShape& unused = addBox("Unused");
    SO &parent = *bay.createSO(&box), &child = *bay.createSO(nullptr);
    SO& instance = *room.createSO(&bay);
    house.createSO(&room);
    const std::function<void()> changes[] = {
        [] {},
        [&] { child.attachTo(parent, box.newParentHook(), box.newChildHook()); },
        [&] {
            parent.setPosition({1, 2, 3});
        },
        [&] { instance.setMaterial(&inside.materials.add("Oak")); },
        [&] { box.getShape()->scale(2); },
        [&] { unused.scale(2); }, // no frame needs it yet
        [&] { room.setShape(&unused); },
        [&] { EXPECT_EQ(room.createSO(&house), nullptr); }, // comes and goes without a change
        [&] { instance.setSelected(true); },
        [&] { room.createSO(nullptr); },
        [&] { parent.releaseHookAssociations(); },
        [&] { box.setFlag(QorObject::AlwaysHidden, true); },
        [&] { house = room; },
    };
    for (const auto& change : changes) {
        change();
        finishUniverseLoad(universe);
        readWhole(universe);
    }
    instance.setPosition({1, 2, 3});
    EXPECT_DEBUG_DEATH(readWhole(universe), "not prepared");
}

} // namespace
} // namespace qorin
