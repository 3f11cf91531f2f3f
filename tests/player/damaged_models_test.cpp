// Hosts that save over a model of which a part is missing.
#include "os/files.h"
#include "tests/files/foreign_files.h"
#include "tests/files/made_by_hand.h"
#include "tests/pictures/scratch_folder.h"
#include "tests/platform/events.h"
#include "tests/player/user.h"

#include <gmock/gmock.h>

namespace qorin {
namespace {

using testing::HasSubstr;

class DamagedModelsTest : public DesktopTest {
protected:
    // A room without its colour.
    Str writeDamaged(const Str& room)
    {
        const Str bytes =
            fileOf(chunk(0x8012, chunk(0x8009, name(room))) + chunk(0x800B, chunk(0x8002, {}).substr(0, 3)));
        EXPECT_TRUE(writeWholeFile(folder / "shop.qmo", bytes));
        return bytes;
    }

    const ScratchFolder folder;
};

TEST_F(DamagedModelsTest, AreKeptWhicheverWayTheyAreReplaced)
{
    const struct {
        Str open, save;
    } ways[] = {
        {"Model Open 'shop.qmo'", "Model Save 'shop.qmo'"},
        {"Model Open 'shop.qmo'", "Model Save '.\\shop.qmo'"},
        {"Model Open '" + folder.path() + "shop.qmo'", "Object[0] Save 'shop.qmo'"},
        {"Model Add 'shop.qmo'", "Model Save 'shop.qmo'"},
        {"Model OpenAsync 'shop.qmo'", "Model Save 'shop.qmo'"},
        {"Model DropObject shop.qmo,0,0,0", "Model Save 'shop.qmo'"},
    };
    for (const auto& [open, save] : ways) {
        SCOPED_TRACE(open + ", " + save);
        const Str damaged = writeDamaged(open + save), kept = folder / "shop.damaged.qmo";
        User user(folder.path());
        user.run("Model New");
        user.run(open);
        const auto log = [&] { return user.player->getLog().text(); };
        EXPECT_TRUE(waitFor([&] { return log().find("shop.qmo\" is damaged") != Str::npos; }));
        user.run("Instance[0] Delete"); // what a scene takes out of a file keeps that from being replaced
        EXPECT_EQ(user.run(save), "1");
        EXPECT_THAT(log(), HasSubstr(kept));
        EXPECT_EQ(readWholeFile(kept, 1000), damaged);
        EXPECT_EQ(user.run("Model Open 'shop.qmo'"), "OK");
        std::filesystem::remove(kept);
    }
}

TEST_F(DamagedModelsTest, AreKeptWhenNothingCanBeRead)
{
    User user(folder.path());
    for (const Str& bytes : {writeDamaged("Attic").substr(0, 100), Str(100, '\0')}) {
        ASSERT_TRUE(writeWholeFile(folder / "shop.qmo", bytes));
        EXPECT_EQ(user.run("Model Open 'shop.qmo'"), "UnknownError");
        EXPECT_EQ(user.run("Model Save 'shop.qmo'"), "1");
        EXPECT_EQ(readWholeFile(folder / "shop.damaged.qmo", 1000), bytes);
        std::filesystem::remove(folder / "shop.damaged.qmo");
    }
}

// Objects are only taken out of models.
TEST_F(DamagedModelsTest, AreNoneThatAnotherProgramHasMade)
{
    const Str drawing = dxfSection("ENTITIES", {{0, "LINE"}, {8, "Walls"}, {39, "2.5"}, {11, "100"}}),
              chair = Chunk3DS(0x4D4D).add(Chunk3DS(0x3D3D).add(Chunk3DS(0x0100).put(1.0f)));
    for (const auto& [name, bytes] : {std::pair("plan.dxf", drawing), {"chair.3ds", chair}}) {
        ASSERT_TRUE(writeWholeFile(folder / name, bytes));
        User user(folder.path());
        user.run(Str("Model DropObject ") + name + ",0,0,0");
        EXPECT_THAT(user.player->getLog().text(), testing::AllOf(HasSubstr("another program has made"),
                                                                 testing::Not(HasSubstr("damaged"))));
        EXPECT_EQ(user.run(Str("Model Save '") + name + '\''), "1");
        EXPECT_FALSE(fileExists(folder.path() + Str(name).insert(Str(name).find('.'), ".damaged")));
    }
}

} // namespace
} // namespace qorin
