#include "core/exceptions.h"
#include "core/free_by.h"
#include "files/load_session.h"
#include "files/model_files.h"
#include "files/model_stream.h"
#include "os/files.h"
#include "scene/background.h"
#include "scene/mesh/revolved_shape.h"
#include "scene/multiverse.h"
#include "scene/qor_color.h"
#include "scene/qor_light_source.h"
#include "scene/qor_material.h"
#include "scene/qor_object.h"
#include "scene/qor_picture.h"
#include "scene/qor_universe.h"
#include "tests/os/local_server.h"
#include "tests/pictures/scratch_folder.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <memory>

namespace qorin {
namespace {

class ModelFilesTest : public testing::Test {
protected:
    std::unique_ptr<QorUniverse> open(const char* name)
    {
        return openModelFile(folder / name, folder.path());
    }

    // A model with one object, which has the name of the file, and shows those of these models.
    void save(const char* name, const std::vector<const char*>& inside)
    {
        QorUniverse universe;
        QorObject& object = universe.objects.add(name);
        for (const char* const model : inside)
            object.createSO(&addModel(universe, model).objects.add(model));
        ASSERT_TRUE(saveModelFile(universe, folder / name));
    }
    QorUniverse& addModel(QorUniverse& universe, const char* name)
    {
        auto model = std::make_shared<QorUniverse>();
        model->setRemoteFileName(folder / name);
        return *universe.multiverse.add(std::move(model), name, 0).universe;
    }

    static const QorUniverse& inside(const QorUniverse& universe, std::string_view name)
    {
        const QorUniRef* const model = universe.multiverse.findByName(name);
        EXPECT_TRUE(model) << name;
        return model ? *model->universe : universe;
    }

    const ScratchFolder folder;
};

TEST_F(ModelFilesTest, BringsBackTheModelsInside)
{
    save("shelf.qmo", {});
    save("lamp.qmo", {});
    {
        QorUniverse shop;
        QorObject& room = shop.objects.add("Room");
        for (const char* const name : {"shelf.qmo", "lamp.qmo"}) {
            const auto model = shop.multiverse.add(open(name), name, 0).universe;
            model->setRemoteFileName(folder / name);
            room.createSO(model->firstTopObject())->setName(name);
        }
        ASSERT_TRUE(saveModelFile(shop, folder / "shop.qmo"));

        // An object alone takes along what it needs.
        QorObject& corner = shop.objects.add("Corner");
        corner.createSO(inside(shop, "lamp.qmo").firstTopObject());
        ASSERT_TRUE(saveToFile(corner, folder / "corner.qmo"));
    }
    const auto corner = open("corner.qmo");
    ASSERT_TRUE(corner);
    EXPECT_EQ(corner->multiverse.getUniRefs().size(), 1u);
    EXPECT_EQ(corner->objects.getFirst()->getSOs().getFirst()->getObject()->getName(), "lamp.qmo");

    std::filesystem::remove(folder / "shelf.qmo");
    const auto shop = openModelFile(folder / "shop.qmo", {"/another/folder"});
    ASSERT_TRUE(shop);
    EXPECT_FALSE(shop->multiverse.findByName("shelf.qmo"));
    const List<SO>& instances = shop->objects.getFirst()->getSOs();
    ASSERT_EQ(instances.count(), 2u);
    EXPECT_EQ(instances.getLast()->getObject(), inside(*shop, "lamp.qmo").objects.getFirst());
}

// The user may have deleted what has come from the others, or have it in hand.
TEST_F(ModelFilesTest, NamesTheModelsThatTheSceneShows)
{
    QorUniverse shop;
    QorObject& room = shop.objects.add("Room");
    SO& door = *room.createSO(&addModel(shop, "door.qmo").objects.add("Door"));
    SO& lamp = *room.createSO(&addModel(shop, "lamp.qmo").objects.add("Lamp"));
    lamp.setMaterial(&addModel(shop, "colours.qmo").materials.add("Red"));
    door.releaseHookAssociations();
    ASSERT_TRUE(saveModelFile(shop, folder / "shop.qmo"));
    const auto opened = open("shop.qmo");
    ASSERT_EQ(opened->multiverse.getUniRefs().size(), 1u);
    EXPECT_EQ(opened->multiverse.getUniRefs().front().name, "lamp.qmo");
    EXPECT_TRUE(opened->materials.findName("Red")) << "a file has the material itself";
}

TEST_F(ModelFilesTest, ReadsEachModelOnceAndNoneInsideItself)
{
    save("shop.qmo", {"left.qmo", "right.qmo", "./left.qmo"});
    save("left.qmo", {"shelf.qmo"});
    save("right.qmo", {"shelf.qmo"});
    save("shelf.qmo", {"shop.qmo", "SHELF.qmo"});
    const auto shop = open("shop.qmo");
    ASSERT_TRUE(shop);
    const QorUniverse &left = inside(*shop, "left.qmo"), &shelf = inside(left, "shelf.qmo");
    EXPECT_EQ(shop->multiverse.getUniRefs().back().universe.get(), &left);
    EXPECT_EQ(&inside(inside(*shop, "right.qmo"), "shelf.qmo"), &shelf);
    EXPECT_EQ(shelf.objects.getFirst()->getName(), "shelf.qmo");
    for (const char* const ownAncestor : {"shop.qmo", "SHELF.qmo"})
        EXPECT_FALSE(shelf.multiverse.findByName(ownAncestor));
    EXPECT_EQ(shop->withAllInside().size(), 6u); // two of them stand for these
}

// Forty equal swatches, and more tins than 64 bits can count. Both make small files.
TEST_F(ModelFilesTest, OpensWhateverItHasSaved)
{
    QorUniverse universe;
    QorObject* shown = &universe.objects.add("Tin");
    shown->setShape(buildSphereShape(universe, 1, 8));
    for (int i = 0; i < 100; ++i) {
        QorObject& next = universe.objects.add("Two");
        next.createSO(shown);
        next.createSO(shown);
        shown = &next;
    }
    QorPicture& swatch = universe.pictures.add("Swatch");
    swatch.setPicture(std::make_unique<TruePicture>(PictureSize{2000, 2000}));
    for (int i = 1; i < 40; ++i)
        universe.pictures.add("Swatch").setContent(swatch.getContent());
    ASSERT_TRUE(saveModelFile(universe, folder / "tins.qmo"));
    EXPECT_LT(std::filesystem::file_size(folder / "tins.qmo"), 100'000u);

    const auto read = open("tins.qmo");
    ASSERT_TRUE(read);
    for (const QorPicture& each : read->pictures)
        EXPECT_TRUE(each.getPicture());
    EXPECT_EQ(read->firstTopObject()->getBox().size(), shown->getBox().size());
}

TEST_F(ModelFilesTest, LeavesPixelsToThePicturesThatShareThem)
{
    QorUniverse universe;
    for (const int color : {50, 200}) {
        auto pixels = std::make_unique<TruePicture>(PictureSize{20, 20});
        pixels->pixels().row(5)[0] = static_cast<std::uint8_t>(color);
        universe.pictures.add("One").setPicture(std::move(pixels));
    }
    universe.pictures.add("Other", universe.pictures.getFirst());
    ASSERT_TRUE(saveModelFile(universe, folder / "pictures.qmo"));

    const auto read = open("pictures.qmo");
    ASSERT_TRUE(read && read->pictures.count() == 3);
    const TruePicture* const first = read->pictures.getFirst()->getPicture();
    EXPECT_EQ(read->pictures.getLast()->getPicture(), first);
    EXPECT_EQ(open("pictures.qmo")->pictures.getFirst()->getPicture(), first);
    EXPECT_NEAR(first->pixels().row(5)[0], 50, 3);
}

TEST_F(ModelFilesTest, DoesWithoutAModelInsideThatIsTooLarge)
{
    QorUniverse crowd;
    for (int i = 0; i < 1000; ++i)
        crowd.objects.add("Visitor");
    ASSERT_TRUE(saveModelFile(crowd, folder / "crowd.qmo"));
    save("shop.qmo", {"crowd.qmo"});
    HostWait wait;
    LoadSession session(folder.path(), &wait.files(), 300'000);
    const auto shop = session.readFile(folder / "shop.qmo");
    ASSERT_TRUE(shop);
    EXPECT_FALSE(shop->multiverse.findByName("crowd.qmo"));
    EXPECT_EQ(shop->firstTopObject()->getName(), "shop.qmo");
}

// Parts of what was deleted stand in front of the shop.
TEST_F(ModelFilesTest, OpensWithWhatWasShown)
{
    QorUniverse universe;
    universe.objects.add("Leftover");
    QorObject &shelf = universe.objects.add("Shelf"), &shop = universe.objects.add("Shop");
    shop.createSO(&shelf);
    QorObject& tin = addModel(universe, "tin.qmo").objects.add("Tin");
    shelf.createSO(&tin);
    for (const QorObject* const shown : {&shop, &shelf, &tin}) {
        ASSERT_TRUE(saveModelFile(universe, folder / "shop.qmo", shown));
        EXPECT_EQ(open("shop.qmo")->firstTopObject()->getName(), "Shop");
        EXPECT_EQ(
            loadModelFromBase64(saveModelToBase64(universe, {}, shown), {})->firstTopObject()->getName(),
            "Shop");
    }
}

// Databases have no "+" in the names of products, but the user may have taken one from a folder.
TEST_F(ModelFilesTest, TakesAPlusWhereThereIsNoUnderscore)
{
    save("A+E.qmo", {});
    save("B+F.qmo", {});
    save("B_F.qmo", {});
    save("shop.qmo", {"A+E.qmo", "B+F.qmo"});
    ModelPlaces places(folder.path());
    places.hasUnderscoresForPlus = true;
    for (const Str& forcedPath : {Str(), folder / ""}) {
        places.forcedRemotePath = forcedPath;
        const auto shop = openModelFile(folder / "shop.qmo", places);
        ASSERT_TRUE(shop);
        EXPECT_EQ(inside(*shop, "A+E.qmo").objects.getFirst()->getName(), "A+E.qmo") << forcedPath;
        EXPECT_EQ(inside(*shop, "B+F.qmo").objects.getFirst()->getName(), "B_F.qmo") << forcedPath;
    }
}

// What the host has put there counts, and not what has been left beside the scene.
TEST_F(ModelFilesTest, LooksForModelsInsideBehindTheForcedPathOnly)
{
    save("tin.qmo", {});
    save("shop.qmo", {"tin.qmo"});
    ModelPlaces places(folder.path());
    places.forcedRemotePath = folder / "goods/";
    const auto shop = openModelFile(folder / "shop.qmo", places);
    ASSERT_TRUE(shop);
    EXPECT_FALSE(shop->multiverse.findByName("tin.qmo"));
}

// Or the next save would name another file, and the thing would never come back.
TEST_F(ModelFilesTest, KeepsThePlusOfAModelThatIsMissing)
{
    const Port closed;
    const Str missing = "http://" + closed.host + "/A+E.qmo";
    QorUniverse universe;
    QorUniverse& tin = addModel(universe, "");
    tin.setRemoteFileName(missing);
    universe.objects.add("Shop").createSO(&tin.objects.add("Tin"));
    ASSERT_TRUE(saveModelFile(universe, folder / "shop.qmo"));
    ModelPlaces places(folder.path());
    places.hasUnderscoresForPlus = true;
    const auto shop = openModelFile(folder / "shop.qmo", places);
    ASSERT_TRUE(shop);
    EXPECT_EQ(shop->multiverse.getUniRefs().front().universe->getRemoteFileName(), missing);
}

TEST_F(ModelFilesTest, KeepsTheOldFileWhenTheNewOneCannotBeWritten)
{
    save("shop.qmo", {});
    QorUniverse universe;
    EXPECT_FALSE(saveModelFile(universe, folder / "nowhere/shop.qmo"));
    std::filesystem::create_directory(folder / "full.qmo");
    EXPECT_FALSE(saveModelFile(universe, folder / "full.qmo"));
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path()), {}), 2);
    EXPECT_EQ(open("shop.qmo")->objects.count(), 1u);
}

TEST_F(ModelFilesTest, TakesBase64ForAModelWhateverItsName)
{
    QorUniverse universe;
    universe.objects.add("Chair");
    ASSERT_TRUE(saveModelFile(universe, folder / "chair.QMO_B64"));
    EXPECT_EQ(readWholeFile(folder / "chair.QMO_B64", 1000000), saveModelToBase64(universe));
    std::filesystem::rename(folder / "chair.QMO_B64", folder / "chair.qmo");
    const auto read = open("chair.qmo");
    ASSERT_TRUE(read);
    EXPECT_EQ(read->objects.getFirst()->getName(), "Chair");
    EXPECT_EQ(read->getName(), folder.path());
}

TEST_F(ModelFilesTest, LeavesOutWhatAPlanogramDoesNotShow)
{
    QorUniverse universe;
    QorObject &tin = universe.objects.add("Tin"), &shelf = universe.objects.add("Shelf");
    universe.objects.add("Box");
    shelf.createSO(&tin);
    const auto read = loadModelFromBase64(savePlanogramToBase64(shelf), {});
    ASSERT_TRUE(read);
    EXPECT_EQ(read->objects.count(), 2u);
    EXPECT_EQ(read->firstTopObject()->getName(), "Shelf");
    EXPECT_EQ(universe.objects.count(), 3u);
}

// A user may drop a material of another model on a thing, its colour on a lamp, and another player's picture
// on the background.
TEST_F(ModelFilesTest, KeepsWhatIsBorrowed)
{
    QorUniverse shop(folder / "shop"), other(folder / "other");
    std::filesystem::create_directory(other.getName());
    std::ofstream(folder / "other/oak.png") << "a picture";
    QorMaterial &own = shop.materials.add("Own"), &oak = other.materials.add("Oak");
    QorColor& brown = other.colors.add("Brown");
    brown.setRGB({0.5f, 0.25f, 0});
    oak.setColor(QorMaterial::Diffuse, &brown);
    QorPicture& grain = other.pictures.add("Grain");
    grain.setFileName("oak.png");
    oak.setPicture(QorMaterial::Texture, &grain);
    shop.background.setPicture(&grain);
    QorObject& shelf = shop.objects.add("Shelf");
    shelf.createSO(&shop.objects.add("Board"))->setMaterial(&own);
    shelf.createSO(shop.objects.getLast())->setMaterial(&oak);
    shop.lightSources.add("Lamp").setColor(&brown);
    shop.setSavePictures(false);
    ASSERT_TRUE(saveModelFile(shop, folder / "shop.qmo"));

    const auto read = open("shop.qmo");
    ASSERT_TRUE(read);
    EXPECT_EQ(read->materials.count(), 2u);
    const QorMaterial* const readOak = read->objects.findName("Shelf")->getSOs().getLast()->getMaterial();
    ASSERT_TRUE(readOak);
    EXPECT_EQ(readOak->getName(), "Oak");
    EXPECT_EQ(readOak->getColor(QorMaterial::Diffuse)->getRGB(), brown.getRGB());
    const QorPicture* const readGrain = readOak->getSlot(QorMaterial::Texture).picture;
    ASSERT_TRUE(readGrain);
    EXPECT_EQ(read->background.getPicture(), readGrain);
    EXPECT_EQ(readGrain->getFileName(), "other/oak.png");
    EXPECT_EQ(read->lightSources.getFirst()->getColor()->getRGB(), brown.getRGB());
}

// Also of one that cannot be played here.
TEST_F(ModelFilesTest, KeepsTheFileOfAVideo)
{
    const Str file("\1\0\2\377", 4);
    QorUniverse universe;
    universe.pictures.add("Film").setVideoData(VideoFile::share(file));
    ASSERT_TRUE(saveModelFile(universe, folder / "film.qmo"));
    const auto read = open("film.qmo");
    ASSERT_TRUE(read);
    ASSERT_TRUE(read->pictures.getFirst()->getVideoData());
    EXPECT_EQ(read->pictures.getFirst()->getVideoData()->bytes, file);
}

TEST_F(ModelFilesTest, GivesUpBeforeItHoldsMoreThanAFileCan)
{
    const std::size_t size = std::size_t{1} << 31; // none of it is touched, and so it takes no memory
    const std::unique_ptr<void, FreeBy<std::free>> large(std::calloc(size, 1));
    ASSERT_TRUE(large);
    ChunkWriter writer;
    EXPECT_THROW(writer.data(0x8F00, {static_cast<const std::uint8_t*>(large.get()), size}), Exception);
}

TEST_F(ModelFilesTest, GivesObjectsWithoutANumberOneOfTheirOwn)
{
    ChunkWriter writer;
    {
        const auto universe = writer.open(0x803B);
        const auto objects = writer.open(0x8012);
        for (const std::int32_t number : {0, 7, 1, 2147483647}) {
            const auto object = writer.open(0x8009);
            if (number)
                writer.value<146>(number);
        }
    }
    const auto bytes = packModelStream(writer);
    std::ofstream(folder / "old.qmo", std::ios::binary)
        .write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
    const auto read = open("old.qmo");
    ASSERT_TRUE(read);
    std::vector<int> numbers;
    for (const QorObject& object : read->objects)
        numbers.push_back(object.getNumber());
    EXPECT_EQ(numbers, (std::vector{8, 7, 1, 9}));
    EXPECT_EQ(read->objects.add("New").getNumber(), 10);
}

} // namespace
} // namespace qorin
