#include "core/trace.h"
#include "pictures/picture_files.h"
#include "pictures/qor_picture.h"
#include "scene/qor_universe.h"
#include "tests/pictures/scratch_folder.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <thread>

namespace qorin {
namespace {

struct Owner : TraceOwner {
    void traced(std::string_view message) override { told.emplace_back(message); }
    std::vector<Str> told;
};

class PictureNode : public testing::Test {
protected:
    void SetUp() override
    {
        ::setenv("XDG_CACHE_HOME", folder_.path().c_str(), 1);
        ASSERT_TRUE(savePicture(Picture24({40, 30}).pixels(), folder_ / "wood.png", ImageFormat::Png, 0));
    }

    void waitForFile()
    {
        for (int i = 0; i < 20'000 && node_.isOnItsWay(); ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            QorPicture::takeArrivals();
        }
        EXPECT_FALSE(node_.isOnItsWay());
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

TEST_F(PictureNode, TriesAMissingFileOnceAndTellsWhoeverNamedIt)
{
    for (const char* name : {"new.png", "http://user:secret@127.0.0.1:1/new.png"}) {
        const auto owner = std::make_shared<Owner>();
        {
            const TraceOwnership ownership(owner.get());
            node_.setFileName(name);
        }
        node_.load(true, true);
        waitForFile();
        node_.load(true, true);
        EXPECT_FALSE(node_.getPicture());
        EXPECT_FALSE(node_.releaseCache());
        ASSERT_TRUE(savePicture(Picture24({4, 3}).pixels(), folder_ / "new.png", ImageFormat::Png, 0));
        node_.load(true, true);
        EXPECT_FALSE(node_.getPicture());
        ASSERT_EQ(owner->told.size(), 1u);
        EXPECT_NE(owner->told[0].find("new.png"), Str::npos);
        EXPECT_EQ(owner->told[0].find("secret"), Str::npos);
    }
}

TEST_F(PictureNode, ShowsAFileFromAnAddressWhenItHasCome)
{
    const Str address = "file://" + (folder_ / "wood.png");
    node_.setFileName(address);
    node_.load(true, false);
    EXPECT_TRUE(node_.isOnItsWay());
    EXPECT_FALSE(node_.getPicture());
    const std::uint32_t before = universe_.getChangeId();
    waitForFile();
    EXPECT_NE(universe_.getChangeId(), before);
    node_.load(true, false);
    EXPECT_TRUE(node_.getPicture());

    // What is still under way for a picture that has another one by now, or is gone, comes to nobody.
    QorPicture& gone = universe_.pictures.add("Gone");
    for (QorPicture* picture : {&node_, &gone}) {
        picture->setFileName(address + "?");
        picture->load(true, false);
    }
    node_.setPicture(std::make_unique<TruePicture>(PictureSize{2, 2}));
    universe_.pictures.removeNode(gone);
    EXPECT_FALSE(node_.isOnItsWay());
    QorPicture::takeArrivals();
    EXPECT_EQ(node_.getPicture()->width(), 2);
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
    QorPicture::takeArrivals();
    EXPECT_FALSE(node_.getPicture());
    node_.newFrame(std::span(frames).first(3), {1, 1});
    node_.newFrame(std::span(frames).last(3), {1, 1});
    const std::uint32_t before = node_.getChangeId();
    QorPicture::takeArrivals();
    EXPECT_EQ(node_.getPicture()->pixels().row(0)[0], 2);
    EXPECT_NE(node_.getChangeId(), before);

    node_.newFrame(frames, {1, 1});
    node_.setFileName("wood.png");
    QorPicture::takeArrivals();
    EXPECT_FALSE(node_.getPicture());
}

} // namespace
} // namespace qorin
