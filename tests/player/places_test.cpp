// A scene goes to another folder, or comes from a server, and what it only names is found again.
#include "files/model_files.h"
#include "os/files.h"
#include "platform/file_dialog.h"
#include "platform/picture_files.h"
#include "scene/background.h"
#include "scene/qor_picture.h"
#include "scene/qor_universe.h"
#include "tests/os/flag.h"
#include "tests/os/local_server.h"
#include "tests/pictures/scratch_folder.h"
#include "tests/platform/events.h"
#include "tests/player/user.h"
#include "workspace/undo.h"

#include <gmock/gmock.h>

#include <array>
#include <atomic>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <thread>

namespace qorin {
namespace {

class PlacesTest : public DesktopTest {
protected:
    // shop.qmo, which shows the object of tea.qmo and names a picture. All three lie in one folder.
    void SetUp() override
    {
        DesktopTest::SetUp();
        ASSERT_TRUE(savePicture(Picture24({4, 3}).pixels(), shop / "tea.png", ImageFormat::Png, 0));
        User maker(shop.path());
        maker.showBoxes();
        QorObject& box = *maker.box().getObject();
        for (const float place : {0.0f, 1.0f}) { // what hangs there does so by the second ones
            box.addParentHook(1, {0, 0, place}, {}, false);
            box.addChildHook(1, {0, 0, -place}, {}, false, false);
        }
        EXPECT_EQ(maker.run("Object['Box'] Save 'tea.qmo'"), "1");
        for (const char* const statement :
             {"Model New", "Model DropObject tea.qmo,0,0,0", "Model DropObject tea.qmo,5,0,0", "Picture New",
              "Picture[0] FileName 'tea.png'", "Model SavePictures 0"})
            maker.run(statement);
        const QorObject& tea = *maker.box().getObject();
        EXPECT_TRUE(maker.camera().getObject()->getSOs().getLast()->attachTo(
            maker.box(), *tea.getParentHooks().getLast(), *tea.getChildHooks().getLast()));
        EXPECT_EQ(maker.run("Model Save 'shop.qmo'"), "1");
    }

    static Str whatShows(User& user)
    {
        QorPicture* const picture = user.scene().pictures.getFirst();
        if (picture)
            picture->load(false, false);
        const QorObject& shown = *user.camera().getObject();
        const SO* const last = shown.getSOs().getLast();
        return Str(shown.getBox().valid() ? "tea" : "nothing") +
               (last && last->getHookParent() ? " on tea" : "") +
               (picture && picture->getPicture() ? " and a picture" : "");
    }

    const ScratchFolder shop, host;
};

TEST_F(PlacesTest, AreFoundFromWhereASceneIsSaved)
{
    const ScratchFolder elsewhere;
    const Str all = "tea on tea and a picture", open = "Model Open '" + shop / "shop.qmo" + "'";
    User user(host.path());
    EXPECT_EQ(user.run(open), "OK");
    EXPECT_EQ(whatShows(user), all);

    EXPECT_EQ(user.run("Model Save '" + elsewhere / "shop.qmo" + "'"), "1");
    EXPECT_EQ(user.run("Object Save '" + elsewhere / "room.qmo" + "'"), "1");
    const Str text = user.run("Model SaveToString");
    EXPECT_EQ(user.run("Model Open '" + elsewhere / "shop.qmo" + "'"), "OK");
    EXPECT_EQ(whatShows(user), all);
    EXPECT_EQ(user.run("Model Open '" + elsewhere / "room.qmo" + "'"), "OK");
    EXPECT_EQ(whatShows(user), "tea on tea");
    EXPECT_EQ(user.run("Model OpenFromString " + text), "OK");
    EXPECT_EQ(whatShows(user), all);

    user.run("Model New");
    EXPECT_EQ(user.run("Model Add '" + shop / "shop.qmo" + "'"), "OK");
    user.run("Model SavePictures 0");
    EXPECT_EQ(user.run("Model Save 'added.qmo'"), "1");
    EXPECT_EQ(user.run("Model Open 'added.qmo'"), "OK");
    user.run("Object SetCurrent 1");
    EXPECT_EQ(whatShows(user), all);

    EXPECT_EQ(user.run("Model Save '" + shop / "added.qmo" + "'"), "1");
    EXPECT_EQ(user.run("Model Open '" + shop / "added.qmo" + "'"), "OK");
    EXPECT_EQ(user.run("Picture[0] FileName"), "tea.png");
}

// A folder with all that belongs together can be moved or sent as a whole.
TEST_F(PlacesTest, HaveNoFoldersInTheirNamesWithoutNeed)
{
    std::filesystem::create_directory(shop / "program");
    User user(shop / "program/");
    EXPECT_EQ(user.run("Model Open '../shop.qmo'"), "OK");
    EXPECT_EQ(user.run("Model Save '" + shop / "again.qmo" + "'"), "1");
    const ScratchFolder moved;
    for (const char* const file : {"again.qmo", "tea.qmo", "tea.png"})
        std::filesystem::rename(shop / file, moved / file);
    EXPECT_EQ(user.run("Model Open '" + moved / "again.qmo" + "'"), "OK");
    EXPECT_EQ(whatShows(user), "tea on tea and a picture");
}

// Of a picture that came inside a scene there may be no file.
TEST_F(PlacesTest, AreNoReasonToLosePictures)
{
    User user(shop.path());
    user.run("Model Open 'shop.qmo'");
    user.run("Model SavePictures 1");
    EXPECT_EQ(user.run("Model Save '" + host / "alone.qmo" + "'"), "1");
    EXPECT_EQ(user.run("Model Open '" + host / "alone.qmo" + "'"), "OK");
    user.run("Model SavePictures 0");
    std::filesystem::remove(shop / "tea.png");
    EXPECT_EQ(user.run("Model Save '" + host / "alone.qmo" + "'"), "1");
    EXPECT_EQ(user.run("Model Open '" + host / "alone.qmo" + "'"), "OK");
    EXPECT_THAT(whatShows(user), testing::HasSubstr("a picture"));

    user.run("Player SetPlanoEnabled 1");
    EXPECT_EQ(user.run("Model OpenFromString " + user.run("Model SaveToString")), "OK");
    EXPECT_THAT(whatShows(user), testing::HasSubstr("a picture"));
}

TEST_F(PlacesTest, AreWaitedForByAFileThatHoldsPictures)
{
    ::setenv("XDG_CACHE_HOME", (shop / "cache").c_str(), 1);
    const Str tea = readWholeFile(shop / "tea.png", 1'000'000).value_or("");
    const Server slow([&](const Str&) {
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
        return "HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(tea.size()) + "\r\n\r\n" + tea;
    });
    User user(shop.path());
    user.run("Picture New");
    user.run("Picture[0] FileName '" + slow.address() + "/tea.png'");
    EXPECT_EQ(user.run("Model Save '" + host / "alone.qmo" + "'"), "1");
    const auto alone = openModelFile(host / "alone.qmo", {});
    ASSERT_TRUE(alone);
    EXPECT_TRUE(alone->pictures.getFirst()->getPicture());
}

// Two suppliers may have a picture of the same name.
TEST_F(PlacesTest, AreNotThoseOfAnotherPicture)
{
    Picture24 white({4, 3}); // the other one is black
    for (int y = 0; y < 3; ++y)
        std::fill_n(white.pixels().row(y), 3 * 4, std::uint8_t{255});
    ASSERT_TRUE(savePicture(white.pixels(), host / "tea.png", ImageFormat::Png, 0));
    User user(shop.path());
    user.run("Model Open 'shop.qmo'");
    user.run("Model SavePictures 1");
    for (const char* const isInside : {"1", "0"}) {
        EXPECT_EQ(user.run("Model Save '" + host / "alone.qmo" + "'"), "1");
        EXPECT_EQ(user.run("Model Open '" + host / "alone.qmo" + "'"), "OK");
        QorPicture& picture = *user.scene().pictures.getFirst();
        picture.load(false, false);
        EXPECT_LT(picture.getPicture()->pixels().row(0)[0], 8) << isInside;
        user.run("Model SavePictures 0");
    }
}

// A file that somebody has moved, or a server that is away for a moment, costs nobody his work.
TEST_F(PlacesTest, AreKeptWhileAModelIsMissing)
{
    std::filesystem::rename(shop / "tea.qmo", shop / "away.qmo");
    User user(shop.path());
    EXPECT_EQ(user.run("Model Open 'shop.qmo'"), "OK");
    EXPECT_EQ(whatShows(user), "nothing on tea and a picture");
    EXPECT_THAT(user.player->getLog().text(), testing::HasSubstr(shop / "tea.qmo"));

    const auto before = takeSnapshot(*user.player);
    user.run("Instance[0] Delete");
    pushUndo(*user.player, before);
    user.run("Model Undo");
    EXPECT_EQ(user.run("Model Save 'shop.qmo'"), "1");

    std::filesystem::rename(shop / "away.qmo", shop / "tea.qmo");
    user.run("Model DropObject tea.qmo,9,9,9");
    EXPECT_TRUE(user.camera().getObject()->getBox().valid()) << "no need to open the scene again for this";
    EXPECT_EQ(user.run("Model Open 'shop.qmo'"), "OK");
    EXPECT_EQ(whatShows(user), "tea on tea and a picture");
}

TEST_F(PlacesTest, HaveAnotherModelByTheTimeThatASceneIsThere)
{
    ::setenv("XDG_CACHE_HOME", (shop / "cache").c_str(), 1);
    Flag isAsked, mayAnswer;
    const Server slow([&](const Str&) {
        isAsked.raise();
        mayAnswer.wait();
        return "HTTP/1.1 404 Not Found\r\nContent-Length: 0\r\n\r\n";
    });
    User user(shop.path()), other(shop.path());
    other.run("Model Open 'shop.qmo'");
    auto late = std::make_shared<QorUniverse>();
    late->setRemoteFileName(slow.address() + "/late.qmo");
    other.camera().getObject()->createSO(&late->objects.add({}));
    other.scene().multiverse.add(late, {}, 0);
    EXPECT_EQ(other.run("Model Save 'both.qmo'"), "1");
    other.run("Model New");

    user.run("Model OpenAsync 'both.qmo'");
    ASSERT_TRUE(waitFor([&] { return isAsked.test(); }));
    other.run("Object Name 'Coffee'");
    EXPECT_EQ(other.run("Model Save 'tea.qmo'"), "1");
    mayAnswer.raise();
    ASSERT_TRUE(waitFor([&] { return std::ranges::count(user.events, "ModelOpened") > 0; }));
    user.run("Model DropObject tea.qmo,9,9,9");
    EXPECT_EQ(user.camera().getObject()->getSOs().getLast()->getObject()->getName(), "Coffee");
}

// There, a scene stands among its pictures and models as it would in a folder.
TEST_F(PlacesTest, AreFoundBesideASceneFromAServer)
{
    qputenv("XDG_CACHE_HOME", (host / "cache").c_str());
    std::atomic<bool> isTeaAway = false;
    const Server server([&](const std::string& path) {
        if (isTeaAway && path.ends_with("tea.qmo"))
            return std::string("HTTP/1.1 503 Busy\r\nContent-Length: 0\r\n\r\n");
        const Str file =
            readWholeFile(shop.path() + path.substr(path.rfind('/') + 1), 1'000'000).value_or("");
        return (path.starts_with("/goods/") && !file.empty() ? "HTTP/1.1 200 OK" : "HTTP/1.1 404 None") +
               ("\r\nContent-Length: " + std::to_string(file.size())) + "\r\n\r\n" + file;
    });
    for (const Str& folder : {host.path(), server.address() + "/"}) {
        User user(folder);
        const auto opensWhole = [&](const Str& scene) {
            EXPECT_EQ(user.run("Model Open '" + scene + "'"), "OK");
            user.run("Model SavePictures 1");
            EXPECT_EQ(user.run("Model Save '" + host / "copy.qmo" + "'"), "1"); // the picture is on its way
            return waitFor([&] {
                QorPicture::takeArrivals();
                return whatShows(user) == "tea on tea and a picture";
            });
        };
        EXPECT_TRUE(opensWhole(server.address() + "/goods/shop.qmo")) << folder << ": " << whatShows(user);
        EXPECT_TRUE(opensWhole(host / "copy.qmo")) << folder << ": " << whatShows(user);
        user.run("Model New");
        EXPECT_EQ(user.run("Model Add '" + server.address() + "/goods/shop.qmo'"), "OK");
        EXPECT_EQ(user.run("Picture[0] FileName"), server.address() + "/goods/tea.png");
    }

    User user(host.path());
    isTeaAway = true;
    EXPECT_EQ(user.run("Model Open '" + server.address() + "/goods/shop.qmo'"), "OK");
    EXPECT_EQ(user.run("Model Save 'copy.qmo'"), "1");
    user.run("Picture[0] FileName 'front.png'");
    EXPECT_TRUE(waitFor([&] {
        QorPicture::takeArrivals();
        return user.player->getLog().text().find('"' + server.address() + "/goods/front.png\"") != Str::npos;
    }));
    isTeaAway = false;
    EXPECT_EQ(user.run("Model Open 'copy.qmo'"), "OK");
    EXPECT_TRUE(user.camera().getObject()->getBox().valid());
}

// What is taken out of a file is not in the scene, and would be nowhere any more.
TEST_F(PlacesTest, AreNotReplacedByWhatNeedsThem)
{
    User user(shop.path());
    user.run("Model Open 'shop.qmo'");
    EXPECT_EQ(user.run("Model Save 'tea.qmo'"), "0");
    EXPECT_EQ(user.run("Object Save './tea.qmo'"), "0");
    for (const char* const statement : {"Model New", "Model DropObject shop.qmo,0,0,0"})
        user.run(statement);
    EXPECT_EQ(user.run("Model Save 'tea.qmo'"), "0") << "the shop shows it";
    EXPECT_EQ(user.run("Model Open 'shop.qmo'"), "OK");
    EXPECT_EQ(whatShows(user), "tea on tea and a picture");

    for (const char* const instance : {"Instance[1] Delete", "Instance[0] Delete"})
        EXPECT_EQ(user.run(instance), "1");
    EXPECT_EQ(user.run("Model Save 'tea.qmo'"), "1");
}

TEST_F(PlacesTest, AreSaidWhenAFileFails)
{
    std::ofstream(host / "foreign.qmo") << "no model!";
    User user(host.path());
    for (const auto& [statement, answer, file] : std::initializer_list<std::array<Str, 3>>{
             {"Model Open 'none.qmo'", "UnknownError", "none.qmo"},
             {"Model Open 'foreign.qmo'", "UnknownError", "foreign.qmo"},
             {"Model Add 'none.dxf'", "UnknownError", "none.dxf"},
             {"Model OpenFromString AAAA", "UnknownError", "text"},
             {"Model DropObject gone.qmo,0,0,0", "", "gone.qmo"},
             {"Model Save 'nowhere/shop.qmo'", "0", "nowhere/shop.qmo"},
             {"Object Save 'nowhere/room.qmo'", "0", "nowhere/room.qmo"},
             {"Snapshot RenderToPath 'nowhere/room.png'", "0", "nowhere/room.png"}}) {
        const std::size_t before = user.player->getLog().text().size();
        EXPECT_EQ(user.run(statement), answer) << statement;
        EXPECT_THAT(user.player->getLog().text().substr(before), testing::HasSubstr(file)) << statement;
    }
    const std::size_t before = user.player->getLog().text().size();
    user.run("Model OpenAsync 'later.qmo'");
    EXPECT_TRUE(waitFor([&] { return user.player->getLog().text().size() > before; }));
}

// Here they are two, whatever they are elsewhere.
TEST_F(PlacesTest, AreOtherOnesInOtherLetters)
{
    User user(shop.path());
    const auto countFiles = [&] {
        return std::distance(std::filesystem::directory_iterator(shop.path()), {});
    };
    const auto before = countFiles();
    for (const char* const statement :
         {"Model Save 'SHOP.qmo'", "Object Save 'TEA.qmo'", "Snapshot RenderToPath 'TEA.png'"})
        EXPECT_EQ(user.run(statement), "1") << statement;
    EXPECT_EQ(countFiles(), before + 3);
    EXPECT_EQ(user.run("Model Open 'shop.qmo'"), "OK");
    EXPECT_EQ(whatShows(user), "tea on tea and a picture");
}

TEST_F(PlacesTest, AreWhereTheUserLooksForAnotherBackground)
{
    User user(host.path());
    for (const Str& statement : {"Model Open '" + shop / "shop.qmo" + "'", Str("Player SetPlanoEnabled 1")})
        user.run(statement);
    user.scene().background.setPicture(user.scene().pictures.getFirst());
    Str start;
    const FileDialogAnswerer files = replaceFileDialogs([&](const FileDialog& dialog) {
        start = dialog.start;
        return Str();
    });
    user.choose("Set Background Picture");
    replaceFileDialogs(files);
    EXPECT_EQ(start, shop / "tea.png");
}

// The host has its own pictures, whatever scene it shows.
TEST_F(PlacesTest, AreThoseOfTheHostForABackground)
{
    std::filesystem::rename(shop / "tea.png", host / "wall.png");
    User user(host.path());
    EXPECT_EQ(user.run("Model Open '" + shop / "shop.qmo" + "'"), "OK");
    user.run("Background SetPicture wall.png");
    EXPECT_EQ(user.run("Background Style"), "Picture");
}

} // namespace
} // namespace qorin
