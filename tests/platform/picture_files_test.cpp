#include "core/exceptions.h"
#include "os/files.h"
#include "platform/picture_files.h"
#include "tests/pictures/scratch_folder.h"

#include <gtest/gtest.h>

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
        if (Str(name) == "a.png")
            EXPECT_THROW(loadPicture(path(name)), Exception);
        else
            EXPECT_EQ(loadPicture(path(name))->pixels().row(0)[2], 3) << name;
    }
    ASSERT_TRUE(writeWholeFile(path("cut.tga"), tga.substr(0, 19)));
    EXPECT_THROW(loadPicture(path("cut.tga")), Exception);
    EXPECT_THROW(loadPicture(path("missing.tga")), Exception);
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

} // namespace
} // namespace qorin
