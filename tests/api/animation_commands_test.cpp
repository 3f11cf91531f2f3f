#include "scene/qor_animation.h"
#include "tests/api/fake_player.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

class AnimationCommands : public testing::Test {
protected:
    AnimationCommands()
    {
        player.run("Animation Recording 1");
        for (const char* frame : {"10", "20"}) {
            player.run(Str("Animation CurrentFrame ") + frame);
            player.universe.animation.setAnimatedValue(player.universe.cameraPosition, {1, 2, 3});
        }
    }

    FakePlayer player;
};

TEST_F(AnimationCommands, GoFromKeyToKeyWhileRecording)
{
    const std::pair<const char*, const char*> steps[] = {
        {"LastKey", "0"}, {"FirstKey", "1"}, {"PreviousKey", "0"}, {"NextKey", "1"},
        {"LastKey", "1"}, {"NextKey", "0"},  {"PreviousKey", "1"},
    };
    for (const auto& [function, answer] : steps)
        EXPECT_EQ(player.run(Str("Animation ") + function), answer) << function;
    EXPECT_EQ(player.run("Animation CurrentFrame"), "10");

    player.run("Animation Recording 0");
    EXPECT_EQ(player.run("Animation NextKey"), "0");
}

TEST_F(AnimationCommands, OnlyAskWhenThePlayerDoes)
{
    player.settings.inquiryOnly = true;
    EXPECT_EQ(player.run("Animation DeleteKey"), "1");
    EXPECT_EQ(player.run("Animation PreviousKey"), "1");
    EXPECT_EQ(player.run("Animation CurrentFrame"), "20");

    player.settings.inquiryOnly = false;
    EXPECT_EQ(player.run("Animation DeleteKey"), "1");
    EXPECT_EQ(player.run("Animation DeleteKey"), "0");
}

} // namespace
} // namespace qorin
