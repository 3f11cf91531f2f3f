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
        const char* extension;
        const char* stripped;
    } cases[] = {
        {"C:\\models\\shop.qmo", "C:\\models\\", "shop.qmo", "qmo", "C:\\models\\shop"},
        {"/models/a.b.c", "/models/", "a.b.c", "c", "/models/a.b"},
        {"dir.old\\file", "dir.old\\", "file", "", "dir.old\\file"},
        {"/a?b/#c/d.e?f", "/a?b/#c/", "d.e?f", "e?f", "/a?b/#c/d"},
        {"http://server/x", "http://server/", "x", "", "http://server/x"},
        {"http://server.de/get?file=/a/b.qmo", "http://server.de/", "get", "",
         "http://server.de/get?file=/a/b.qmo"},
        {"http://server/a/b.3ds#c/d.e", "http://server/a/", "b.3ds", "3ds", "http://server/a/b"},
        {"http://server.de", "http://server.de", "", "", "http://server.de"},
        {"http://server.de?a=/b", "http://server.de", "", "", "http://server.de?a=/b"},
        {"model", "", "model", "", "model"},
        {"folder/", "folder/", "", "", "folder/"},
        {"", "", "", "", ""},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(directoryOf(c.path), c.directory);
        EXPECT_EQ(fileNameOf(c.path), c.name);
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
    for (const char* const address :
         {"http://server/A\\b", "http://server/50%25 off?a=/b#c", "http://server"})
        for (const Str& folder : {root_, Str("http://other/")})
            EXPECT_EQ(resolveStoredPath(address, folder), address);
}

// A server is asked for a file of exactly that name, and the way back gives the name again.
TEST_F(StoredPaths, AreNamesAlsoWhereTheFolderIsAnAddress)
{
    const struct {
        const char* name;
        const char* folder;
        const char* address;
    } cases[] = {
        {"textures\\wood.jpg", "http://server/shop/", "http://server/shop/textures/wood.jpg"},
        {"Nr #5.png", "http://server/shop", "http://server/shop/Nr%20%235.png"},
        {"50% off?.qmo", "http://server", "http://server/50%25%20off%3F.qmo"},
        {"a%20b.png", "http://server/my shop/", "http://server/my shop/a%2520b.png"},
        {"K\xC3\xBC"
         "che+1&2.png",
         "http://server/a//",
         "http://server/a//K%C3%BC"
         "che%2B1%262.png"},
        {"sub\\..\\.\\a.png", "http://server/", "http://server/a.png"},
        {"a.png", "http://server/get?folder=/b/", "http://server/get?folder=/b/a.png"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(resolveStoredPath(c.name, c.folder), c.address);
        const Str name = relativeStoredPath(c.address, c.folder);
        EXPECT_EQ(resolveStoredPath(name, root_), resolveStoredPath(c.name, root_));
        EXPECT_EQ(movedStoredPath(c.name, c.folder, root_), c.address);
        EXPECT_EQ(movedStoredPath(c.address, root_, c.folder), name);
    }
    for (const auto& [name, address] : {std::pair("..\\..\\a.png", "http://server/a.png"),
                                        {"../../../../c/a.png", "http://server/c/a.png"}})
        EXPECT_EQ(resolveStoredPath(name, "http://server/shop//b/"), address);
    EXPECT_EQ(findNamedFile("C:\\gone\\Nr #5.png", "http://server/"), "http://server/Nr%20%235.png");
}

TEST_F(StoredPaths, SayOnlyWhatANameCan)
{
    for (const char* const address :
         {"http://server/shop/a.png?version=2", "http://server/shop/a%2Fb.png",
          "http://server/shop/a%5Cb.png", "http://server/shop/C:/a.png", "http://server/shop//a.png",
          "http://server/shop/http://other/a.png", "http://server/b/a.png", "http://server/shopping/a.png",
          "http://server/shop/"}) {
        EXPECT_EQ(relativeStoredPath(address, "http://server/shop"), "") << address;
        EXPECT_EQ(movedStoredPath(address, "", "http://server/shop"), address);
    }
    EXPECT_EQ(relativeStoredPath("http://server/a.png", "http://anna:secret@server/"), "a.png");
    EXPECT_EQ(relativeStoredPath("/a.png", "http://server/"), "");
}

TEST_F(StoredPaths, AreLookedForBehindABaseAddress)
{
    const struct {
        const char* place;
        const char* base;
        const char* found;
    } cases[] = {
        {"/models/Nr #5.qmo", "", "/models/Nr #5.qmo"},
        {"/models/Nr #5.qmo", "/base/", "/base/Nr #5.qmo"},
        {"/models/Nr #5.qmo", "http://base/", "http://base/Nr%20%235.qmo"},
        {"http://server/Nr%20%235.qmo?a=1", "http://base/", "http://base/Nr%20%235.qmo?a=1"},
        {"http://server/Nr%20%235.qmo?a=1", "/base/", "/base/Nr #5.qmo"},
        {"http://server/..%2F..%2Fa.qmo", "/base/", "/base/a.qmo"},
        {"http://server/zprops/b/a.qmo?c=/d/e", "http://base/", "http://server/zprops/b/a.qmo?c=/d/e"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(addressToFetch(c.place, c.base), c.found);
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
        {"../../b.txt", root_ + "/Models/Textures/../Textures", root_ + "/b.txt"},
        {"../b.txt", root_ + "/Models/Textures/", root_ + "/Models/b.txt"},
        {"..\\..\\Gone\\b.txt", root_ + "/Models/Textures/", root_ + "/Gone/b.txt"},
        {"../b.txt", root_ + "/link/", root_ + "/Models/b.txt"},
    };
    std::filesystem::create_symlink("Models/Textures", root_ + "/link");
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
