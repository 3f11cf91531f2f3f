// Hosts that save a model over one out of which somebody shows things.
#include "tests/pictures/scratch_folder.h"
#include "tests/platform/events.h"
#include "tests/player/user.h"
#include "workspace/file_needs.h"
#include "workspace/undo.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/stat.h>

#include <map>

namespace {

// How often each path is asked for, while somebody counts.
thread_local std::map<std::string, int>* questions = nullptr;

} // namespace

// In place of the system's, also for the standard library.
extern "C" [[gnu::visibility("default")]] int stat(const char* path, struct stat* answer) noexcept
{
    if (questions)
        ++(*questions)[path];
    return ::fstatat(AT_FDCWD, path, answer, 0);
}

namespace qorin {
namespace {

class NeededFiles : public DesktopTest {
protected:
    // part.qmo, with the two boxes of the user, who has a scene of his own that shows it.
    void SetUp() override
    {
        DesktopTest::SetUp();
        user.emplace(folder.path());
        other.emplace(folder.path());
        user->showBoxes();
        ASSERT_EQ(user->run("Model Save 'part.qmo'"), "1");
    }

    void runAll(User& who, std::initializer_list<const char*> statements)
    {
        for (const char* const statement : statements)
            who.run(statement);
    }

    const ScratchFolder folder;
    std::optional<User> user, other;
};

TEST_F(NeededFiles, AreReplacedByNothingElse)
{
    const struct {
        const char* needs;
        std::function<void()> show;
        const char* reason;
    } cases[] = {
        {"the scene", [&] { runAll(*user, {"Model DropObject part.qmo,0,9,0"}); }, "The scene shows"},
        {"undo",
         [&] {
             runAll(*user, {"Model DropObject part.qmo,0,9,0", "Instance SetCurrent 2", "SO Destroy"});
         },
         "Undo could bring back"},
        {"another player",
         [&] {
             runAll(*other, {"Model New", "Model DropObject part.qmo,0,0,0"});
         },
         "Another player shows"},
        {"another player's undo",
         [&] {
             runAll(*other,
                    {"Model New", "Model DropObject part.qmo,0,0,0", "Instance SetCurrent 0", "SO Destroy"});
         },
         "Undo could bring back"},
    };
    for (const auto& [needs, show, reason] : cases) {
        SCOPED_TRACE(needs);
        user->showBoxes();
        show();
        for (const char* const save : {"Model Save './part.qmo'", "Object['Box'] Save 'part.qmo'"}) {
            const std::size_t before = user->player->getLog().text().size();
            EXPECT_EQ(user->run(save), "0") << save;
            EXPECT_THAT(user->player->getLog().text().substr(before), testing::HasSubstr(reason)) << save;
        }
        runAll(*user, {"Model New"});
        runAll(*other, {"Model New"});
        EXPECT_EQ(user->run("Model Save 'part.qmo'"), "1") << "nobody needs it any more";
        user->showBoxes();
        EXPECT_EQ(user->run("Model Save 'part.qmo'"), "1");
    }
}

// Who works on a part wants to see it in the scenes that show it.
TEST_F(NeededFiles, AreSavedAgain)
{
    runAll(*other, {"Model New", "Model DropObject part.qmo,0,0,0", "Model Save 'scene.qmo'"});
    User third(folder.path());
    EXPECT_EQ(third.run("Model Open 'part.qmo'"), "OK");
    runAll(*user, {"Instance New 'Box'", "Model Save 'backup.qmo'"});
    EXPECT_EQ(user->run("Model Save 'part.qmo'"), "1");
    EXPECT_EQ(third.run("Model Save 'part.qmo'"), "1");

    changeWithUndo(*user->player, [&] { user->run("Object New"); });
    user->run("Model Undo");
    EXPECT_EQ(user->run("Model Save 'part.qmo'"), "1");
    EXPECT_EQ(other->run("Model Open 'scene.qmo'"), "OK");
    EXPECT_EQ(other->run("Object GetStats PolygonCount"), "18");

    runAll(*user, {"Object['Box'] Save 'box.qmo'"});
    runAll(*other, {"Model New", "Model DropObject box.qmo,0,0,0"});
    EXPECT_EQ(user->run("Object['Box'] Save 'box.qmo'"), "1");
    EXPECT_EQ(user->run("Model Save 'box.qmo'"), "0") << "that would be more than the box";
    EXPECT_EQ(other->run("Model Open 'scene.qmo'"), "OK");

    // And who drops it now gets the new one.
    runAll(*user, {"Instance New 'Box'", "Model Save 'part.qmo'"});
    runAll(*other, {"Instance[0] Delete", "Model DropObject part.qmo,0,0,0"});
    EXPECT_EQ(other->run("Object GetStats PolygonCount"), "24");
    runAll(third, {"Model New", "Model DropObject scene.qmo,0,0,0"}); // which shows the part
    runAll(*user, {"Instance New 'Box'", "Model Save 'part.qmo'"});
    runAll(third, {"Instance[0] Delete", "Model DropObject scene.qmo,0,0,0"});
    EXPECT_EQ(third.run("Object GetStats PolygonCount"), "30");
}

// A question can take a millisecond on a share, and a shop shows hundreds of models.
TEST_F(NeededFiles, AreAskedForOnce)
{
    ASSERT_EQ(user->run("Model Save 'other.qmo'"), "1");
    for (User* const who : {&*user, &*other}) {
        runAll(*who, {"Model New", "Model DropObject part.qmo,0,0,0", "Instance SetCurrent 0"});
        for (int step = 0; step < 3; ++step)
            EXPECT_EQ(who->run("View RunCommand 'CopySO'"), "1");
    }
    std::map<Str, int> asked;
    questions = &asked;
    EXPECT_FALSE(isFileNeeded(folder.path() + "other.qmo", user->scene()));
    questions = nullptr;
    EXPECT_THAT(asked, testing::UnorderedElementsAre(testing::Pair(folder.path() + "other.qmo", 1),
                                                     testing::Pair(folder.path() + "part.qmo", 1)));
}

} // namespace
} // namespace qorin
