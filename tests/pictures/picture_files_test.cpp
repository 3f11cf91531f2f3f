#include "os/files.h"
#include "pictures/picture_files.h"
#include "tests/pictures/scratch_folder.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace qorin {
namespace {

class PictureFiles : public testing::Test {
protected:
    Str path(const char* name) const { return folder_ / name; }

    const ScratchFolder folder_;
};

TEST_F(PictureFiles, AreReadByTheirContent)
{
    Picture24 picture({3, 2});
    picture.fillRect({0, 1, 3, 1}, {0, 0, 255});
    picture.fillRect({0, 0, 3, 1}, {255, 0, 0});
    ASSERT_TRUE(savePicture(picture.pixels(), path("wood.bmp"), ImageFormat::Png, 0));

    const auto loaded = loadPicture(path("wood.bmp"));
    ASSERT_TRUE(loaded);
    EXPECT_EQ(loaded->getSize(), (PictureSize{3, 2}));
    EXPECT_EQ(loaded->pixels().row(1)[2], 255);
    EXPECT_EQ(loaded->pixels().row(0)[0], 255);
    EXPECT_EQ(loaded->pixels().row(2)[3 * 3], 255); // the border is there
}

TEST_F(PictureFiles, AreTgaByTheirName)
{
    using namespace std::string_literals;
    const Str tga = "\0\0\2\0\0\0\0\0\0\0\0\0\1\0\1\0\x18\0\1\2\3"s;
    for (const char* name : {"a.tga", "a.TGA", "a.1", "a.png"}) {
        ASSERT_TRUE(writeWholeFile(path(name), tga));
        const auto picture = loadPicture(path(name));
        ASSERT_EQ(picture != nullptr, Str(name) != "a.png") << name;
        if (picture) {
            EXPECT_EQ(picture->pixels().row(0)[2], 3);
        }
    }
    ASSERT_TRUE(writeWholeFile(path("cut.tga"), tga.substr(0, 19)));
    EXPECT_FALSE(loadPicture(path("cut.tga")));
    EXPECT_FALSE(loadPicture(path("missing.tga")));
}

TEST_F(PictureFiles, AreReducedUntilTheyFit)
{
    ASSERT_TRUE(savePicture(Picture24({40000, 3}).pixels(), path("long.png"), ImageFormat::Png, 0));
    EXPECT_EQ(loadPicture(path("long.png"))->getSize(), (PictureSize{20000, 1}));
    ASSERT_TRUE(savePicture(Picture24({90, 60}).pixels(), path("small.png"), ImageFormat::Png, 0));
    EXPECT_EQ(loadPicture(path("small.png"), 600)->getSize(), (PictureSize{30, 20}));
}

TEST_F(PictureFiles, StayAsTheyWereWhenSavingFails)
{
    ASSERT_TRUE(writeWholeFile(path("old.gif"), "old"));
    EXPECT_FALSE(savePicture(Picture24({70000, 1}).pixels(), path("old.gif"), ImageFormat::Gif, 0));
    EXPECT_EQ(readWholeFile(path("old.gif"), 10), "old");
    EXPECT_FALSE(savePicture(Picture24({1, 1}).pixels(), path("missing/a.png"), ImageFormat::Png, 0));
}

TEST_F(PictureFiles, AreFoundBesideTheScene)
{
    ASSERT_TRUE(writeWholeFile(path("wood.jpg"), "any"));
    EXPECT_EQ(findPictureFile("WOOD.jpg", folder_.path()), path("wood.jpg"));
    EXPECT_EQ(findPictureFile("Oak\\..\\wood.jpg", folder_.path()), path("wood.jpg"));
    EXPECT_EQ(findPictureFile(path("wood.jpg"), "/elsewhere/"), path("wood.jpg"));

    const char* cache = std::getenv("XDG_CACHE_HOME");
    const Str before = cache ? cache : "";
    setenv("XDG_CACHE_HOME", folder_.path().c_str(), 1);
    EXPECT_EQ(readWholeFile(findPictureFile("file://" + path("wood.jpg"), "/elsewhere/"), 10), "any");
    EXPECT_EQ(findPictureFile("steel.jpg", "file://" + folder_.path()), "");
    cache ? setenv("XDG_CACHE_HOME", before.c_str(), 1) : unsetenv("XDG_CACHE_HOME");
}

} // namespace
} // namespace qorin
