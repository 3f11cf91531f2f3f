// What the scripts of a scene name lies beside the scene, wherever that is, and the host's folder may have
// other files of the same names.
#include "core/file_names.h"
#include "core/numbers.h"
#include "os/files.h"
#include "pictures/picture24.h"
#include "platform/picture_files.h"
#include "scene/multiverse.h"
#include "scene/qor_picture.h"
#include "scene/qor_universe.h"
#include "tests/os/local_server.h"
#include "tests/pictures/scratch_folder.h"
#include "tests/platform/events.h"
#include "tests/player/user.h"

#include <filesystem>

namespace qorin {
namespace {

namespace fs = std::filesystem;

class Doors : public DesktopTest {
protected:
    void SetUp() override
    {
        DesktopTest::SetUp();
        qputenv("XDG_CACHE_HOME", (root / "cache").c_str());
        for (const char* const room :
             {"shop/kitchen", "shop/rooms/bath", "program/kitchen", "program/cellar"})
            makeRoom(room, "");
    }

    // The room is called like its file. A click on it runs the script.
    void makeRoom(const Str& room, const Str& script)
    {
        fs::create_directories(fs::path(root.path() + room).parent_path());
        User maker(root.path());
        maker.showBoxes();
        build(maker, room, script);
        EXPECT_EQ(maker.run("Model Save '" + room + ".qmo'"), "1");
    }
    static void build(User& maker, const Str& room, const Str& script)
    {
        for (const Str& statement : {"Object Name '" + room + "'", Str("Script New"),
                                     "Script[0] Code '" + script + "'", Str("Instance[0] OnClickScript 0")})
            maker.run(statement);
    }

    static void click(User& user)
    {
        user.run("Tool SetCurrent 'ExperienceStory'");
        user.camera().setPosition({10, 0, 0});
        user.press(User::Middle);
        user.release(User::Middle);
    }

    std::string answer(const std::string& path) const
    {
        const auto file = readWholeFile(root / "shop" + path, 1'000'000);
        const Str bytes = file.value_or("");
        return Str(file ? "HTTP/1.1 200 OK" : "HTTP/1.1 404 None") +
               "\r\nContent-Length: " + std::to_string(bytes.size()) + "\r\n\r\n" + bytes;
    }

    const ScratchFolder root;
};

TEST_F(Doors, LeadToTheRoomsBesideTheirScene)
{
    const Server server([this](const std::string& path) { return answer(path); });
    const struct {
        Str script, room;
    } doors[] = {
        {"Model Open ''kitchen.qmo''", "shop/kitchen"},
        {"Model OpenAsync ''Kitchen.qmo''", "shop/kitchen"},
        {"Model Open ''rooms\\bath.qmo''; Model Open ''kitchen.qmo''", "shop/kitchen"},
        {"Script New; Script[1] Code ''Model Open ''''kitchen.qmo''''''; Script[1] Run", "shop/kitchen"},
        {"Model Open ''cellar.qmo''", "program/cellar"}, // which the host alone has
        {"Model OpenAsync ''cellar.qmo''", "program/cellar"},
    };
    int halls = 0; // each has a name of its own, since nobody asks a server at once for a newer one
    for (const auto& [script, room] : doors) {
        const Str hall = "hall" + intToText(++halls) + ".qmo";
        makeRoom("shop/" + Str(stripExtension(hall)), script);
        const struct {
            const char* way;
            std::function<void(User& user)> enter;
        } ways[] = {
            {"opened", [&](User& user) { user.run("Model Open '../shop/" + hall + '\''); }},
            {"opened from a server",
             [&](User& user) { user.run("Model Open '" + server.address() + '/' + hall + '\''); }},
            {"inside another scene",
             [&](User& user) {
                 user.run("Model New");
                 user.run("Model DropObject ../shop/" + hall + ",0,0,0");
             }},
            {"new, and saved there",
             [&](User& user) {
                 user.showBoxes();
                 build(user, "new", script);
                 user.run("Model Save '../shop/new.qmo'");
             }},
        };
        for (const auto& [way, enter] : ways) {
            // A server knows its files by these letters only.
            if (script.find("Kitchen") != Str::npos && Str(way).find("server") != Str::npos)
                continue;
            SCOPED_TRACE(Str(way) + ": " + script);
            User user(root / "program/");
            enter(user);
            click(user);
            EXPECT_TRUE(waitFor([&] { return user.run("Object Name") == room; })) << user.run("Object Name");
            user.run("Model Open 'kitchen.qmo'");
            EXPECT_EQ(user.run("Object Name"), "program/kitchen") << "the host means its own";
        }
    }
}

TEST_F(Doors, StayShutWhileTheirServerIsAway)
{
    makeRoom("shop/hall", "Model Open ''kitchen.qmo''");
    auto server = std::make_unique<Server>([this](const std::string& path) { return answer(path); });
    User user(root / "program/");
    EXPECT_EQ(user.run("Model Open '" + server->address() + "/hall.qmo'"), "OK");
    server = nullptr;
    click(user);
    EXPECT_EQ(user.run("Object Name"), "shop/hall") << "the host's kitchen is another one";
}

TEST_F(Doors, StayShutWhereAHotelAnswersForTheirServer)
{
    makeRoom("shop/hall", "Model Open ''kitchen.qmo''");
    const Server server([this](const std::string& path) {
        return path == "/hall.qmo" ? answer(path) : "HTTP/1.1 200 OK\r\n\r\n<html>Welcome to our hotel";
    });
    User user(root / "program/");
    EXPECT_EQ(user.run("Model Open '" + server.address() + "/hall.qmo'"), "OK");
    click(user);
    EXPECT_EQ(user.run("Object Name"), "shop/hall");
}

TEST_F(Doors, AreNotTheOnlyOnesThatNameFiles)
{
    for (const auto& [file, width] : {std::pair("shop/oak.png", 2), {"program/oak.png", 3}})
        EXPECT_TRUE(savePicture(Picture24({width, 3}).pixels(), root / file, ImageFormat::Png, 0));
    EXPECT_TRUE(writeWholeFile(root / "shop/prices.txt", "A\n"));
    makeRoom("shop/hall", "Picture New; Picture[0] FileName ''oak.png''; Background SetPicture oak.png;"
                          "Model DropObject kitchen.qmo,0,0,0; Plano PriceListFile ''prices.txt''; "
                          "Plano BrandsDefinitionFile ''brands.txt''");
    User user(root / "program/");
    user.run("Player SetPlanoEnabled 1");
    user.run("Model Open '" + root / "shop/hall.qmo" + "'");
    user.run("Script[0] Run");
    EXPECT_EQ(user.run("Picture[0] FileName"), "oak.png");
    for (QorPicture& picture : user.scene().pictures) {
        picture.load(false, false);
        ASSERT_TRUE(picture.getPicture());
        EXPECT_EQ(picture.getPicture()->getSize().width, 2);
    }
    ASSERT_FALSE(user.scene().multiverse.getUniRefs().empty());
    EXPECT_EQ(user.scene().multiverse.getUniRefs().back().universe->firstTopObject()->getName(),
              "shop/kitchen");
    EXPECT_EQ(user.run("Plano PriceListFile"), root / "shop/prices.txt");
    EXPECT_EQ(user.run("Plano BrandsDefinitionFile"), "brands.txt")
        << "which is in the host's folder, or yet to come";
}

// Nobody's template changes because a script saves what the user has made of it.
TEST_F(Doors, LeaveTheFilesBesideThemAsTheyAre)
{
    const auto contentsOfShop = [&] {
        Str all;
        for (const char* const file : {"hall.qmo", "kitchen.qmo"})
            all += readWholeFile(root / "shop/" + file, 1'000'000).value_or("none");
        return all;
    };
    makeRoom("shop/hall", "Model Save ''hall.qmo''; Object Save ''kitchen.qmo''; Object Save ''hook.qmo''");
    const Str before = contentsOfShop();
    fs::remove(root / "program/kitchen.qmo");
    User user(root / "program/");
    user.run("Model Open '../shop/hall.qmo'");
    user.run("Script[0] Run");
    for (const char* const file : {"hall.qmo", "kitchen.qmo", "hook.qmo"})
        EXPECT_TRUE(fileExists(root / "program/" + file)) << file;
    EXPECT_TRUE(contentsOfShop() == before);
    EXPECT_FALSE(fileExists(root / "shop/hook.qmo"));
}

} // namespace
} // namespace qorin
