// Models with an owner's password, and hosts that know it or not.
#include "files/model_files.h"
#include "os/files.h"
#include "scene/qor_universe.h"
#include "tests/pictures/scratch_folder.h"
#include "tests/platform/events.h"
#include "tests/player/user.h"

#include <gmock/gmock.h>

namespace qorin {
namespace {

class PasswordTest : public DesktopTest {
protected:
    // safe.qmo, which opens with "Sésame", and its user, whose scene is another one.
    void SetUp() override
    {
        DesktopTest::SetUp();
        user.emplace(folder.path());
        user->showBoxes();
        user->run("Model SetOwnerPassword 'Sésame'");
        ASSERT_EQ(user->run("Model Save 'safe.qmo'"), "1");
        text = user->run("Model SaveToString");
        user.emplace(folder.path());
    }

    void answer(const Str& password)
    {
        user->password = [this, password] {
            ++questions;
            return password;
        };
    }

    const ScratchFolder folder;
    Str text;
    std::optional<User> user;
    int questions = 0;
};

TEST_F(PasswordTest, IsAskedForOnceByAllWaysOfOpening)
{
    for (const Str& statement :
         {Str("Model Open 'safe.qmo'"), Str("Model Add 'safe.qmo'"), "Model OpenFromString " + text}) {
        user->run("Model New");
        const QorUniverse* const scene = user->player->getUniverse();
        user->password = nullptr;
        EXPECT_EQ(user->run(statement), "WrongPassword");
        questions = 0;
        answer("sésame");
        EXPECT_EQ(user->run(statement), "WrongPassword");
        EXPECT_EQ(questions, 1);
        EXPECT_EQ(user->player->getUniverse(), scene);
        EXPECT_EQ(user->run("Object GetCount"), "1");
        answer("Sésame");
        EXPECT_EQ(user->run(statement), "OK");
        EXPECT_EQ(questions, 2);
        EXPECT_NE(user->run("Object GetCount"), "1");
    }
    EXPECT_THAT(user->player->getLog().text(), testing::Not(testing::HasSubstr("ésame")));
}

TEST_F(PasswordTest, IsAskedForInTheBackground)
{
    const auto hears = [&](const char* event) {
        return waitFor([&] { return std::ranges::count(user->events, event) == 1; });
    };
    for (const Str statement : {"Model OpenAsync 'safe.qmo'", "Model AddAsync 'safe.qmo'"}) {
        user->run("Model New");
        user->events.clear();
        answer("sésame");
        user->run(statement);
        EXPECT_TRUE(hears("ModelLoadAsyncFailed")) << statement;
        EXPECT_EQ(user->run("Object GetCount"), "1");
        answer("Sésame");
        user->run(statement);
        EXPECT_TRUE(hears("ModelOpened")) << statement;
        EXPECT_EQ(questions, 2);
        questions = 0;
    }
}

TEST_F(PasswordTest, IsNotAskedForByWhatShowsTheModel)
{
    answer({});
    user->run("Model New");
    user->run("Model DropObject safe.qmo,0,0,0");
    EXPECT_EQ(user->run("Model Save 'shop.qmo'"), "1");
    EXPECT_EQ(user->run("Model Open 'shop.qmo'"), "OK");
    EXPECT_TRUE(user->camera().getObject()->getBox().valid());
    EXPECT_EQ(questions, 0);
}

TEST_F(PasswordTest, MayBeTheLastQuestionOfAPlayer)
{
    for (const char* const statement : {"Model Open 'safe.qmo'", "Model OpenAsync 'safe.qmo'"}) {
        user.emplace(folder.path());
        const QorUniverse* const scene = user->player->getUniverse();
        answer("Sésame");
        user->password = [this, give = user->password] {
            user->player->close();
            return give();
        };
        questions = 0;
        user->run(statement);
        EXPECT_TRUE(waitFor([&] { return questions == 1; }));
        EXPECT_EQ(user->player->getUniverse(), scene);
    }
}

// Whoever does not know the password saves another scene there.
TEST_F(PasswordTest, KeepsTheFileFromThoseWhoDoNotKnowIt)
{
    const Str kept = folder / "safe.protected.qmo",
              before = readWholeFile(folder / "safe.qmo", 10'000).value();
    answer("Sésame");
    EXPECT_EQ(user->run("Model Open 'safe.qmo'"), "OK");
    EXPECT_EQ(user->run("Model Save 'safe.qmo'"), "1");
    EXPECT_FALSE(fileExists(kept));

    ASSERT_TRUE(writeWholeFile(folder / "safe.qmo", before));
    user->run("Model New");
    answer("sésame");
    EXPECT_EQ(user->run("Model Open 'safe.qmo'"), "WrongPassword");
    EXPECT_EQ(user->run("Model Save 'safe.qmo'"), "1");
    EXPECT_EQ(readWholeFile(kept, 10'000), before);
}

TEST_F(PasswordTest, BringsNoModelOverALaterScene)
{
    for (const char* const statement : {"Model Open 'safe.qmo'", "Model OpenAsync 'safe.qmo'"}) {
        questions = 0;
        answer("Sésame");
        user->password = [this, give = user->password] {
            user->run("Model New");
            return give();
        };
        user->run(statement);
        EXPECT_TRUE(waitFor([&] { return questions == 1; }));
        EXPECT_EQ(user->run("Object Name"), "DUMMY") << statement;
        EXPECT_EQ(user->run("Object GetCount"), "1") << statement;
    }
}

// Models that are stored now must open in all later versions.
TEST_F(PasswordTest, StaysTheSameInFiles)
{
    const Str hash =
        "000102030405060708090a0b0c0d0e0fc9a895a65452af47d62920e47a0a4c326d842fb5e16602658a9cd1e4d6eccfe0";
    QorUniverse model;
    model.objects.add("Room");
    model.setOwnerPasswordHash(hash);
    ASSERT_TRUE(saveModelFile(model, folder / "older.qmo"));
    answer("Sésame");
    EXPECT_EQ(user->run("Model Open 'older.qmo'"), "OK");
    EXPECT_EQ(user->run("Model GetOwnerPasswordHash"), hash);
}

} // namespace
} // namespace qorin
