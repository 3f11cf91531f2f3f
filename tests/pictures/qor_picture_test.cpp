#include "pictures/picture_files.h"
#include "pictures/qor_picture.h"
#include "scene/qor_universe.h"
#include "tests/pictures/scratch_folder.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

class PictureNode : public testing::Test {
protected:
    void SetUp() override
    {
        ASSERT_TRUE(savePicture(Picture24({40, 30}).pixels(), folder_ / "wood.png", ImageFormat::Png, 0));
    }

    const ScratchFolder folder_;
    QorUniverse universe_{folder_.path()};
    QorPicture& node_ = universe_.pictures.add("Wood");
};

TEST_F(PictureNode, LoadsItsFileWhenItIsNeeded)
{
    const std::uint32_t before = universe_.getChangeId();
    node_.setFileName("wood.png");
    EXPECT_GT(universe_.getChangeId(), before);
    EXPECT_FALSE(node_.getPicture());
    node_.load(true, false);
    ASSERT_TRUE(node_.getPicture());
    EXPECT_EQ(node_.getMipLevel(0.5f).picture->width(), 13);
    EXPECT_FALSE(node_.getMipLevel2(1).picture);

    const TruePicture* loaded = node_.getPicture();
    node_.setFileName("wood.png");
    node_.load(true, true);
    EXPECT_EQ(node_.getPicture(), loaded);
    EXPECT_TRUE(node_.getMipLevel2(1).picture);

    EXPECT_TRUE(node_.releaseCache());
    EXPECT_FALSE(node_.getMipLevel(1).picture);
    EXPECT_EQ(node_.getPicture(), loaded);
}

TEST_F(PictureNode, TriesAMissingFileOnce)
{
    node_.setFileName("new.png");
    node_.load(true, true);
    EXPECT_FALSE(node_.getPicture());
    EXPECT_FALSE(node_.releaseCache());
    ASSERT_TRUE(savePicture(Picture24({4, 3}).pixels(), folder_ / "new.png", ImageFormat::Png, 0));
    node_.load(true, true);
    EXPECT_FALSE(node_.getPicture());
}

TEST_F(PictureNode, IsCopiedByItsName)
{
    QorPicture& nameless = universe_.pictures.add("Copy", &node_);
    EXPECT_FALSE(nameless.isSameAs(node_));
    node_.setFileName("wood.png");
    node_.load(false, false);
    QorPicture& copy = universe_.pictures.add("Copy", &node_);
    EXPECT_TRUE(copy.isSameAs(node_));
    EXPECT_FALSE(copy.getPicture());
    copy.load(false, false);
    EXPECT_EQ(copy.getPicture()->width(), 40);
}

TEST_F(PictureNode, FindsItsFileAlsoFromASceneElsewhere)
{
    node_.setFileName("wood.png");
    QorUniverse neighbour(folder_.path()), elsewhere("/elsewhere");
    EXPECT_EQ(static_cast<QorPicture&>(node_.copyInto(neighbour)).getFileName(), "wood.png");
    auto& copy = static_cast<QorPicture&>(node_.copyInto(elsewhere));
    elsewhere.mergeFrom(universe_);
    for (QorPicture* picture : {&copy, &node_}) {
        picture->load(false, false);
        EXPECT_TRUE(picture->getPicture());
    }
}

TEST_F(PictureNode, ShowsTheNewestFrame)
{
    const std::uint8_t frames[] = {1, 1, 1, 2, 2, 2};
    node_.updateFromVideo();
    EXPECT_FALSE(node_.getPicture());
    node_.newFrame(std::span(frames).first(3), {1, 1});
    node_.newFrame(std::span(frames).last(3), {1, 1});
    const std::uint32_t before = node_.getChangeId();
    node_.updateFromVideo();
    EXPECT_EQ(node_.getPicture()->pixels().row(0)[0], 2);
    EXPECT_NE(node_.getChangeId(), before);

    node_.newFrame(frames, {1, 1});
    node_.setFileName("wood.png");
    node_.updateFromVideo();
    EXPECT_FALSE(node_.getPicture());
}

} // namespace
} // namespace qorin
