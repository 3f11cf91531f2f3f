#include "core/file_names.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

namespace qorin {
namespace {

TEST(FileNames, HaveTheirParts)
{
    const struct {
        const char* path;
        const char* directory;
        const char* name;
        const char* drive;
        const char* extension;
        const char* stripped;
    } cases[] = {
        {"C:\\models\\shop.qmo", "C:\\models\\", "shop.qmo", "C", "qmo", "C:\\models\\shop"},
        {"/models/a.b.c", "/models/", "a.b.c", "", "c", "/models/a.b"},
        {"dir.old\\file", "dir.old\\", "file", "", "", "dir.old\\file"},
        {"http://server/x", "http://server/", "x", "http", "", "http://server/x"},
        {"model", "", "model", "", "", "model"},
        {"folder/", "folder/", "", "", "", "folder/"},
        {"", "", "", "", "", ""},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(directoryOf(c.path), c.directory);
        EXPECT_EQ(fileNameOf(c.path), c.name);
        EXPECT_EQ(driveOf(c.path), c.drive);
        EXPECT_EQ(extensionOf(c.path), c.extension);
        EXPECT_EQ(stripExtension(c.path), c.stripped);
    }
    EXPECT_TRUE(hasExtension("MODEL.QMO", "qmo"));
    EXPECT_FALSE(hasExtension("qmo", "qmo"));
}

TEST(FileNames, TellWhichPathsAreAbsolute)
{
    for (const char* path : {"/x", "C:\\x", "c:/x", "http://server/x", "file:///x"})
        EXPECT_TRUE(isAbsolutePath(path)) << path;
    for (const char* path : {"", "x", "models\\x", "..\\x", "C:x", "a/b:/c", ":/x"})
        EXPECT_FALSE(isAbsolutePath(path)) << path;
}

class StoredPaths : public testing::Test {
protected:
    void SetUp() override
    {
        ASSERT_NE(::mkdtemp(root_.data()), nullptr);
        for (const char* file : {"Models/Textures/Wood.JPG", "Models/shop.qmo", "Models/b.txt",
                                 "Models/B.txt", "Models/odd\\name.txt", "Models/Stühle/KÜCHE.qmo"}) {
            const std::filesystem::path path = root_ + '/' + file;
            std::filesystem::create_directories(path.parent_path());
            std::ofstream(path) << "x";
        }
    }
    void TearDown() override { std::filesystem::remove_all(root_); }

    Str root_ = testing::TempDir() + "stored_paths_XXXXXX";
};

TEST_F(StoredPaths, AreFoundInAnyLetterCase)
{
    const struct {
        const char* path;
        const char* folder;
        const char* found;
    } cases[] = {
        {"shop.qmo", "/Models/", "/Models/shop.qmo"},
        {"shop.qmo", "/Models", "/Models/shop.qmo"},
        {"TEXTURES\\wood.jpg", "\\models\\", "/Models/Textures/Wood.JPG"},
        {"..\\..\\MODELS\\.\\Shop.QMO", "/Models/Textures", "/Models/shop.qmo"},
        {"..\\gone\\..\\shop.qmo", "/Models/Textures/", "/Models/shop.qmo"},
        {"b.TXT", "/Models/", "/Models/B.txt"},
        {"b.txt", "/Models/", "/Models/b.txt"},
        {"odd\\name.txt", "/Models/", "/Models/odd\\name.txt"},
        {"Out\\New.png", "/MODELS/", "/Models/Out/New.png"},
        {"STÜHLE\\Küche.qmo", "/Models/", "/Models/Stühle/KÜCHE.qmo"},
        {"", "/Models/", "/Models/"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(resolveStoredPath(c.path, root_ + c.folder), root_ + c.found) << c.path;
}

TEST_F(StoredPaths, LeaveWhatHasAnotherSpellingWhenTheyAreNew)
{
    for (const char* const name : {"SHOP.qmo", "Stühle/Küche.qmo"})
        EXPECT_EQ(placeForNewFile(name, resolveStoredPath(name, root_ + "/Models/")),
                  root_ + "/Models/" + name);
}

TEST_F(StoredPaths, AreFoundAsSoonAsTheyExist)
{
    const Str folder = root_ + "/Models/";
    EXPECT_EQ(resolveStoredPath("NEW.PNG", folder), folder + "NEW.PNG");
    std::ofstream(folder + "new.png") << "x";
    EXPECT_EQ(resolveStoredPath("NEW.PNG", folder), folder + "new.png");
    std::filesystem::rename(folder + "new.png", folder + "New.png");
    EXPECT_EQ(resolveStoredPath("NEW.PNG", folder), folder + "New.png");
}

TEST_F(StoredPaths, NeedNoFolderWhenAbsolute)
{
    const Str shop = root_ + "/Models/shop.qmo";
    EXPECT_EQ(resolveStoredPath(shop, "/elsewhere/"), shop);
    Str stored = "C:" + shop;
    replaceChar(stored, '/', '\\');
    EXPECT_EQ(resolveStoredPath(stored, "/elsewhere/"), shop);
    EXPECT_EQ(resolveStoredPath(toUpper(stored), "/elsewhere/"), shop);
    EXPECT_EQ(resolveStoredPath("shop.qmo", "C:" + root_ + "\\Models\\"), shop);
}

TEST_F(StoredPaths, LeaveAddressesAlone)
{
    EXPECT_EQ(resolveStoredPath("http://server/A\\b", root_), "http://server/A\\b");
    EXPECT_EQ(resolveStoredPath("textures\\wood.jpg", "http://server/shop/"),
              "http://server/shop/textures/wood.jpg");
}

TEST_F(StoredPaths, AreMadeIndependentOfTheirFolder)
{
    const struct {
        Str path, folder, absolute;
    } cases[] = {
        {"textures\\wood.jpg", root_ + "/models", root_ + "/Models/Textures/Wood.JPG"},
        {"wood.jpg", "http://server/shop/", "http://server/shop/wood.jpg"},
        {"wood.jpg", "shop", std::filesystem::current_path() / "shop/wood.jpg"},
        {"C:\\wood.jpg", root_, "C:\\wood.jpg"},
        {"", root_, ""},
    };
    for (const auto& c : cases)
        EXPECT_EQ(absoluteStoredPath(c.path, c.folder), c.absolute) << c.path;
}

TEST_F(StoredPaths, FindTheSameFromAnotherFolder)
{
    const Str models = root_ + "/Models/", wood = models + "Textures/Wood.JPG";
    const struct {
        Str path, folder, otherFolder, moved;
    } cases[] = {
        {"b.txt", models, models + "Textures/..", "b.txt"},
        {"b.txt", models, root_, "Models/b.txt"},
        {"..\\models\\b.txt", models, models, "b.txt"},
        {"b.txt", models, models + "Textures", models + "b.txt"},
        {wood, models, models, "Textures/Wood.JPG"},
        {wood, models, models + "Textures/../", "Textures/Wood.JPG"},
        {wood, models, root_ + "/Mod", wood},
        {wood, models, "", wood},
        {"gone.jpg", models, root_, "Models/gone.jpg"},
        {"http://server/shop/wood.jpg", models, "http://server/", "shop/wood.jpg"},
        {"http://server/shop/wood.jpg", models, models, "http://server/shop/wood.jpg"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(movedStoredPath(c.path, c.folder, c.otherFolder), c.moved)
            << c.path << ' ' << c.otherFolder;
}

TEST_F(StoredPaths, LeadFromWhereAFolderReallyIs)
{
    namespace fs = std::filesystem;
    const Str other = root_ + "/other/folder/";
    fs::create_directories(other);
    std::ofstream(other + "far.txt") << "x";
    fs::create_symlink(root_ + "/Models/Textures", root_ + "/current");
    fs::create_symlink(root_ + "/Models", root_ + "/all");
    fs::create_symlink(other, root_ + "/Models/linked");
    for (const auto& [path, folder, way] : std::initializer_list<std::tuple<Str, Str, Str>>{
             {"/Models/B.txt", "/current", "../B.txt"},
             {"/all/B.txt", "/Models/Textures", "../B.txt"},
             {"/all/B.txt", "/all/Textures", "../B.txt"},
             {"/Models/linked/far.txt", "/current", "../linked/far.txt"},
             {"/all/linked/far.txt", "/all/Textures", "../linked/far.txt"},
             {"/Models/linked/gone.txt", "/Models/Textures", "../linked/gone.txt"}}) {
        EXPECT_EQ(relativeStoredPath(root_ + path, root_ + folder), way) << path << ' ' << folder;
    }
}

TEST_F(StoredPaths, MayBeOfAnyLength)
{
    const Str longName(100000, 'x');
    EXPECT_EQ(resolveStoredPath(longName, root_), root_ + '/' + longName);
    Str path = root_;
    for (int i = 0; i < 10000; ++i)
        path += "/MODELS/..";
    EXPECT_EQ(resolveStoredPath(path + "/models"), root_ + "/Models");
}

} // namespace
} // namespace qorin
