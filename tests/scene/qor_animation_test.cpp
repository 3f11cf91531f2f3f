#include "scene/qor_animation.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

class AnimationTest : public testing::Test {
protected:
    Refresher universe;
    QorAnimation animation{universe};
    AnimValue value;
};

TEST_F(AnimationTest, RunsStraightFromKeyToKey)
{
    AnimTrack& track = value.trackIn(animation);
    track.restValue = {2, 0, 0};
    EXPECT_EQ(track.valueAt(7), Vect3({2, 0, 0}));
    track.keys = {{10, {10, 0, 0}}, {20, {0, 20, 0}}};
    const struct {
        double frame;
        Vect3 expected;
    } cases[] = {{0, {2, 0, 0}},       {5, {6, 0, 0}},   {10, {10, 0, 0}},
                 {12.5, {7.5f, 5, 0}}, {99, {0, 20, 0}}, {-1, {1.2f, 0, 0}}};
    for (const auto& c : cases)
        EXPECT_TRUE(vectorsNear(track.valueAt(c.frame), c.expected, 1e-5f)) << c.frame;
}

TEST_F(AnimationTest, RecordingMakesKeys)
{
    animation.setRecording(true);
    animation.setCurrentFrame(40);
    animation.setAnimatedValue(value, {10, 0, 0});
    EXPECT_EQ(animation.getLastFrame(), 40);
    animation.setLastFrame(30);
    animation.setAnimatedValue(value, {10, 5, 0});
    animation.setAnimatedValue(value, {10, 0, 0});
    EXPECT_EQ(animation.getLastFrame(), 30); // the key was there
    animation.setCurrentFrame(20);
    EXPECT_EQ(value.get(), Vect3({5, 0, 0}));

    animation.setRecording(false);
    EXPECT_EQ(value.get(), Vect3());
    animation.setAnimatedValue(value, {1, 1, 1});
    EXPECT_EQ(value.getTrack()->keys.size(), 2u);
    animation.setRecording(true);
    EXPECT_EQ(value.get(), Vect3({5, 0, 0}));
    animation.setRecording(false);
    EXPECT_EQ(value.get(), Vect3({1, 1, 1}));
}

TEST_F(AnimationTest, GoesFromKeyToKey)
{
    AnimValue other;
    value.trackIn(animation).keys = {{10, {}}, {30, {}}};
    other.trackIn(animation).keys = {{20, {}}};
    EXPECT_TRUE(animation.goToNextKey());
    EXPECT_EQ(animation.getCurrentFrame(), 10);
    EXPECT_TRUE(animation.goToNextKey(QorAnimation::OnlyAsk));
    EXPECT_EQ(animation.getCurrentFrame(), 10);
    EXPECT_TRUE(animation.goToLastKey());
    EXPECT_FALSE(animation.goToNextKey());
    EXPECT_TRUE(animation.goToPreviousKey());
    EXPECT_EQ(animation.getCurrentFrame(), 20);
    EXPECT_TRUE(animation.deleteKeysAtCurrentFrame());
    EXPECT_FALSE(animation.deleteKeysAtCurrentFrame());
    EXPECT_TRUE(animation.goToFirstKey());
    EXPECT_EQ(animation.getCurrentFrame(), 10);
}

TEST_F(AnimationTest, TheFirstAndTheLastFramePushEachOther)
{
    animation.setFirstFrame(50);
    EXPECT_EQ(animation.getLastFrame(), 50);
    animation.setLastFrame(10);
    EXPECT_EQ(animation.getFirstFrame(), 10);
    animation.setCurrentFrame(2000000000);
    EXPECT_EQ(animation.getCurrentFrame(), QorAnimation::LastPossibleFrame);
}

TEST_F(AnimationTest, ATrackGoesWithItsValueAndMovesWithAMerge)
{
    QorAnimation other(universe);
    {
        AnimValue passing;
        passing.trackIn(other);
        value.trackIn(other).keys[40] = {};
        animation.adoptTracks(other);
        EXPECT_EQ(animation.getLastFrame(), 40);
        EXPECT_FALSE(other.hasTracks());
        EXPECT_EQ(animation.getTracks().size(), 2u);
    }
    EXPECT_EQ(animation.getTracks().size(), 1u);
    {
        QorAnimation passing(universe);
        passing.adoptTracks(animation);
    }
    EXPECT_EQ(value.getTrack(), nullptr);
}

} // namespace
} // namespace qorin
