#include "tests/api/fake_player.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

// A view draws a mesh anew when its version is another one.
TEST(MeshCommands, GiveTheMeshANewVersionWhenSomethingChanges)
{
    FakePlayer player;
    player.run("Mesh New");
    player.run("Mesh SetCurrent 0");
    const struct {
        const char* statement;
        bool changesAgain;
    } changes[] = {
        {"Vertex New", true},
        {"Face New", true},
        {"Vertex[0] Position 1,2,3", false},
        {"Vertex[0] TexCoord 1,2", false},
        {"Face[0] D 1", false},
        {"Face[0] A 0", false},
        {"Face[0] D null", false},
        {"Mesh TwoSided 1", false},
    };
    for (const auto& [statement, changesAgain] : changes) {
        const Str before = player.run("Mesh GetVersion");
        player.run(statement);
        const Str after = player.run("Mesh GetVersion");
        EXPECT_NE(after, before) << statement;
        player.run(statement);
        EXPECT_EQ(player.run("Mesh GetVersion") != after, changesAgain) << statement;
    }
}

} // namespace
} // namespace qorin
