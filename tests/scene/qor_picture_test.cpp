#include "core/trace.h"
#include "os/files.h"
#include "os/memory.h"
#include "platform/desktop.h"
#include "platform/picture_files.h"
#include "scene/picture_batch.h"
#include "scene/preparation.h"
#include "scene/qor_picture.h"
#include "scene/qor_universe.h"
#include "tests/os/little_memory.h"
#include "tests/pictures/scratch_folder.h"
#include "tests/platform/manual_devices.h"
#include "tests/video_files.h"

#include <gmock/gmock.h>
#include <malloc.h>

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
    EXPECT_TRUE(node_.getMipLevel(1).picture) << "a frame must not have to read it";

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

TEST_F(PictureNode, SharesThePixelsOfItsFile)
{
    PictureBatch batch;
    std::vector<QorPicture*> pictures;
    for (int i = 0; i < 400; ++i) {
        pictures.push_back(&universe_.pictures.add("Wood"));
        pictures.back()->setFileName(i % 2 == 0 ? "wood.png" : "./wood.png");
        batch.add(pictures.back(), i % 2 == 0, i % 3 == 0);
    }
    batch.load();
    for (const QorPicture* picture : pictures)
        EXPECT_EQ(picture->getPicture(), pictures[0]->getPicture());
    ASSERT_TRUE(pictures[0]->getPicture());

    ASSERT_TRUE(savePicture(Picture24({4, 3}).pixels(), folder_ / "wood.png", ImageFormat::Png, 0));
    node_.setFileName("wood.png");
    node_.load(false, false);
    EXPECT_EQ(node_.getPicture()->width(), 4);
    EXPECT_EQ(pictures[0]->getPicture()->width(), 40);
}

TEST_F(PictureNode, DrawsItsTextOnceForAllWhoShowIt)
{
    ASSERT_TRUE(joinDesktop());
    const PictureText tea{.words = "Tea", .fontName = "Sans", .width = 100, .height = 50, .fontSize = 20};
    const auto draw = [&](const PictureText& text) {
        QorPicture& picture = universe_.pictures.add({});
        picture.setText(text);
        picture.fetch(); // as of a scene that opens in the background
        finishUniverseLoad(universe_);
        return picture.getPicture();
    };
    const TruePicture* const drawn = draw(tea);
    ASSERT_TRUE(drawn);
    EXPECT_EQ(drawn->getSize(), (PictureSize{784, 392}));
    EXPECT_EQ(draw(tea), drawn);
    PictureText other = tea;
    other.words = "Milk";
    EXPECT_NE(draw(other), drawn);
    other.height = std::numeric_limits<float>::quiet_NaN();
    EXPECT_FALSE(draw(other));

    for (int i = 0; i < 1000; ++i)
        universe_.pictures.add({}).setText(tea);
    EXPECT_EQ(draw(tea)->getSize(), (PictureSize{177, 88}));
    node_.setText(tea);
    node_.setFileName("wood.png");
    node_.load(false, false);
    EXPECT_EQ(node_.getPicture()->width(), 40);
}

// The file may have gone by then.
TEST_F(PictureNode, IsCopiedWithWhatItShows)
{
    QorPicture& nameless = universe_.pictures.add("Copy", &node_);
    EXPECT_FALSE(nameless.isSameAs(node_));
    node_.setFileName("wood.png");
    node_.load(false, false);
    QorPicture& copy = universe_.pictures.add("Copy", &node_);
    EXPECT_TRUE(copy.isSameAs(node_));
    ASSERT_TRUE(copy.getPicture());
    EXPECT_EQ(copy.getPicture(), node_.getPicture());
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

// A few kilobytes, of which each is worth a hundred megabytes at first.
class LargePictures : public PictureNode {
protected:
    void SetUp() override
    {
        PictureNode::SetUp();
        ::mallopt(M_ARENA_MAX, 1); // or each thread that reads one would take much more than the picture
        ASSERT_TRUE(savePicture(Picture24({2048, 2048}).pixels(), folder_ / "0.png", ImageFormat::Png, 0));
        for (int i = 0; i < Count; ++i) {
            const Str name = std::to_string(i) + ".png";
            if (i > 0)
                std::filesystem::copy(folder_ / "0.png", folder_ / name.c_str());
            pictures_.push_back(&universe_.pictures.add(name));
            pictures_.back()->setFileName(i % 3 == 0 ? "file://" + (folder_ / name.c_str()) : name);
        }
    }

    void load()
    {
        PictureBatch batch;
        for (QorPicture& picture : universe_.pictures)
            batch.add(&picture, true, false);
        batch.load();
    }

    int countLoaded()
    {
        return static_cast<int>(
            std::ranges::count_if(pictures_, [](const auto* picture) { return picture->getPicture(); }));
    }

    template <class Condition>
    void loadUntil(Condition isSo)
    {
        for (int i = 0; i < 20'000 && !isSo(); ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            QorPicture::takeArrivals();
            load();
        }
    }

    static constexpr int Count = 15;
    const std::shared_ptr<Owner> owner_ = std::make_shared<Owner>();
    const TraceOwnership ownership_{owner_.get()};
    std::vector<QorPicture*> pictures_;
};

TEST_F(LargePictures, ComeWhenThereIsMemoryForThem)
{
    {
        const LittleMemory memory(300 << 20);
        load();
        loadUntil([&] { return std::ranges::none_of(pictures_, &QorPicture::isOnItsWay); });
        EXPECT_GT(countLoaded(), 0);
        EXPECT_LT(countLoaded(), 12);
        EXPECT_GT(getFreeMemory(), 20u << 20) << "which others need";
    }
    loadUntil([&] { return countLoaded() == Count; });
    EXPECT_EQ(countLoaded(), Count);
    EXPECT_THAT(owner_->told, testing::ElementsAre(testing::HasSubstr("until there is memory")));
}

TEST_F(LargePictures, HoldNobodyUpForLong)
{
    ManualDevices devices;
    devices.timePerLook = PictureBatch::LongestWait / 4;
    load();
    EXPECT_GT(countLoaded(), 0);
    EXPECT_LT(countLoaded(), Count / 2);
    loadUntil([&] { return countLoaded() == Count; });
    EXPECT_EQ(countLoaded(), Count);
}

class VideoPicture : public PictureNode {
protected:
    void SetUp() override
    {
        PictureNode::SetUp();
        makeVideo(folder_ / "film.MP4", "libx264", 10, 2);
        node_.setFileName("film.MP4");
    }

    // Takes the next frame, and answers how bright it is.
    int waitForFrame(QorPicture& picture)
    {
        const std::uint32_t before = picture.getChangeId();
        for (int i = 0; i < 20'000 && picture.getChangeId() == before; ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            QorPicture::takeArrivals();
        }
        return picture.getPicture() ? picture.getPicture()->pixels().row(0)[0] : -1;
    }
};

TEST_F(VideoPicture, PlaysWhenItIsSeen)
{
    EXPECT_FALSE(node_.playVideo(VideoPlayer::DoIt));
    node_.load(true, false);
    EXPECT_TRUE(node_.getVideoData());
    EXPECT_TRUE(node_.isVideoUnseen());
    EXPECT_FALSE(node_.playVideo(VideoPlayer::DoIt));
    EXPECT_TRUE(node_.pauseVideo(VideoPlayer::OnlyAsk));
    node_.appear();
    EXPECT_GT(waitForFrame(node_), 0);
    EXPECT_TRUE(node_.getMipLevel(0.5f).picture);
    EXPECT_TRUE(node_.stopVideo(VideoPlayer::DoIt));

    node_.setFileName("wood.png");
    QorPicture::takeArrivals();
    EXPECT_FALSE(node_.getPicture());
    EXPECT_FALSE(node_.stopVideo(VideoPlayer::DoIt));
    node_.load(true, false);
    EXPECT_FALSE(node_.getVideoData());
}

TEST_F(VideoPicture, SharesItsFileWithCopies)
{
    node_.load(true, false);
    QorPicture& copy = universe_.pictures.add("Copy", &node_);
    std::filesystem::remove(folder_ / "film.MP4");
    EXPECT_EQ(copy.getVideoData(), node_.getVideoData());
    EXPECT_TRUE(copy.isSameAs(node_));
    copy.setPicture(std::make_unique<TruePicture>(PictureSize{2, 2})); // as some models bring one besides
    copy.load(true, false);
    copy.appear();
    EXPECT_GT(waitForFrame(copy), 0);
    EXPECT_EQ(copy.getPicture()->width(), 64);
}

TEST_F(VideoPicture, StaysEmptyWhenTheFileCannotBePlayed)
{
    const auto owner = std::make_shared<Owner>();
    const TraceOwnership ownership(owner.get());
    ASSERT_TRUE(writeWholeFile(folder_ / "torn.mpg", "no video"));
    for (const char* const name : {"torn.mpg", "none.mpeg"}) {
        owner->told.clear();
        node_.setFileName(name);
        for (int i = 0; i < 2; ++i)
            node_.load(true, true);
        EXPECT_FALSE(node_.playVideo(VideoPlayer::DoIt));
        EXPECT_FALSE(node_.getPicture());
        ASSERT_EQ(owner->told.size(), 1u);
        EXPECT_NE(owner->told[0].find(name), Str::npos);
    }
}

// As it is when something is undone: the scene from before takes over while the other one is still there, or
// after a picture was deleted.
TEST_F(VideoPicture, GoesOnInThePictureThatTakesItsPlace)
{
    node_.setRepeatVideo(false);
    node_.load(true, false);
    node_.appear();
    int last = waitForFrame(node_);
    for (const bool isDeletedBefore : {false, true}) {
        QorPicture& before = *universe_.pictures.getLast();
        const QorPicture::Content content = before.getContent();
        if (isDeletedBefore)
            universe_.pictures.removeNode(before);
        QorPicture& after = universe_.pictures.add("After");
        after.setContent(content);
        EXPECT_TRUE(after.getPicture());
        if (!isDeletedBefore)
            universe_.pictures.removeNode(before);
        const int next = waitForFrame(after);
        EXPECT_GT(next, last + 10);
        last = next;
    }
}

} // namespace
} // namespace qorin
