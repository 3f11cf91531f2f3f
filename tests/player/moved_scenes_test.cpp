// A scene names models, pictures and videos, in all places where these may be, and is moved in all ways.
#include "core/addresses.h"
#include "core/numbers.h"
#include "files/model_records.h"
#include "files/model_writer.h"
#include "os/files.h"
#include "platform/message_box.h"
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

class MovedScenes : public DesktopTest {
protected:
    // part.qmo, part.png and part.mpg. Each kind of them is another one.
    void makeParts(const Str& folder, int kind)
    {
        fs::create_directories(folder);
        User maker(folder);
        maker.showBoxes();
        for (int i = 1; i < kind; ++i)
            maker.run("Instance New 'Box'");
        EXPECT_EQ(maker.run("Model Save 'part.qmo'"), "1");
        EXPECT_TRUE(savePicture(Picture24({kind, 3}).pixels(), folder + "part.png", ImageFormat::Png, 0));
        EXPECT_TRUE(writeWholeFile(folder + "part.mpg", Str(static_cast<std::size_t>(kind), 'x')));
    }

    // The kinds of the three.
    static Str whatShows(User& user)
    {
        const QorPicture *const picture = user.scene().pictures.getFirst(), *const video =
                                                                                user.scene()
                                                                                    .pictures.getLast();
        const auto isThere = [&] {
            QorPicture::takeArrivals();
            for (QorPicture& each : user.scene().pictures)
                each.load(false, false);
            return picture && picture->getPicture() && video->getVideoData();
        };
        if (!waitFor(isThere))
            return "no pictures";
        return intToText(std::stoi(user.run("Object GetStats PolygonCount")) / 6 - 1) + ' ' +
               intToText(picture->getPicture()->getSize().width) + ' ' +
               intToText(static_cast<int>(video->getVideoData()->bytes.size()));
    }

    const ScratchFolder root;
};

TEST_F(MovedScenes, FindWhatTheyName)
{
    qputenv("XDG_CACHE_HOME", (root / "cache").c_str());
    const Server server([&](const std::string& path) {
        const Str file = readWholeFile(root / "library" + path, 1'000'000).value_or("");
        return "HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(file.size()) + "\r\n\r\n" + file;
    });
    makeParts(root / "library/", 1);
    makeParts(root / "program/", 2); // which nobody means
    for (const Str& place : {root / "work/scenes/", root / "work/scenes/parts/", root / "work/parts/",
                             root / "library/", Str("../library/"), server.address() + '/'}) {
        fs::remove_all(root / "work");
        if (place.starts_with(root / "work"))
            makeParts(place, 1);
        fs::create_directories(root / "work/scenes");

        User maker(root / "program/");
        const Str absolute = place.starts_with("..") ? root / "library/" : place;
        for (const Str& statement :
             {Str("Model New"), "Model DropObject " + place + "part.qmo,0,0,0", Str("Picture New"),
              Str("Picture New"), "Picture[0] FileName '" + absolute + "part.png'",
              "Picture[1] FileName '" + absolute + "part.mpg'", Str("Model SavePictures 0"),
              Str("Model Save '../work/scenes/scene.qmo'")})
            maker.run(statement);
        EXPECT_EQ(whatShows(maker), "1 1 1") << place;

        const struct {
            const char* happening;
            std::function<void()> happen;
            Str scene;
        } moves[] = {
            {"none", [] {}, "work/scenes"},
            {"it is saved elsewhere",
             [&] {
                 fs::create_directories(root / "other/folder");
                 EXPECT_EQ(maker.run("Model Save '../other/folder/scene.qmo'"), "1");
             },
             "other/folder"},
            {"it is copied alone",
             [&] {
                 fs::create_directories(root / "alone");
                 fs::copy(root / "work/scenes/scene.qmo", root / "alone/scene.qmo");
             },
             "alone"},
            {"all is moved", [&] { fs::rename(root / "work", root / "moved"); }, "moved/scenes"},
            {"all is copied, and the user goes on with the other one",
             [&] {
                 fs::rename(root / "moved", root / "work");
                 fs::copy(root / "work", root / "copy", fs::copy_options::recursive);
                 if (place.starts_with(root / "work"))
                     makeParts(place, 2);
             },
             "copy/scenes"},
        };
        for (const auto& [happening, happen, folder] : moves) {
            SCOPED_TRACE(place + ", " + happening);
            happen();
            User other(root / "program/");
            for (User* const user : {&other, &maker}) {
                EXPECT_EQ(user->run("Model Open '" + root.path() + folder + "/scene.qmo'"), "OK");
                EXPECT_EQ(whatShows(*user), "1 1 1");
            }
            // What belongs to the scene is not mixed up with what statements mean.
            other.run("Model New");
            other.run("Model DropObject part.qmo,0,0,0");
            EXPECT_EQ(other.run("Object GetStats PolygonCount"), "18");
        }
        for (const char* const folder : {"other", "alone", "copy"})
            fs::remove_all(root / folder);
    }
}

// Each of them has gone up another way, and knows the picture by the same name.
TEST_F(MovedScenes, ShareThePicturesOfAThirdFolder)
{
    makeParts(root / "pictures/", 1);
    for (const char* const scene : {"rooms/a/scene.qmo", "rooms/more/b/scene.qmo"}) {
        fs::create_directories(fs::path(root / scene).parent_path());
        User maker(root.path());
        for (const Str& statement : {Str("Picture New"), Str("Picture[0] FileName 'pictures/part.png'"),
                                     Str("Model SavePictures 0"), Str("Model Save '") + scene + '\''})
            maker.run(statement);
    }
    fs::rename(root / "rooms", root / "new rooms"); // or the scenes would know where all was
    User user(root.path());
    EXPECT_EQ(user.run("Model Open 'new rooms/a/scene.qmo'"), "OK");
    EXPECT_EQ(user.run("Model Add 'new rooms/more/b/scene.qmo'"), "OK");
    for (const char* const picture : {"Picture[0] FileName", "Picture[1] FileName"})
        EXPECT_EQ(user.run(picture), root / "pictures/part.png");
    EXPECT_EQ(user.run("Picture Simplify"), "1");
    EXPECT_EQ(user.run("Picture GetCount"), "1");
}

// Somebody has put all files of a scene into one folder.
TEST_F(MovedScenes, FindWhatLiesBesideThemNow)
{
    makeParts(root / "program/", 2);
    makeParts(root / "library/", 1);
    fs::create_directories(root / "work");
    User user(root / "program/");
    for (const char* const statement :
         {"Model New", "Model DropObject ../library/part.qmo,0,0,0", "Picture New", "Picture New",
          "Picture[0] FileName '../library/part.png'", "Picture[1] FileName '../library/part.mpg'",
          "Model SavePictures 0", "Model Save '../work/scene.qmo'"})
        user.run(statement);
    const Str open = "Model Open '" + root / "work/scene.qmo" + "'";
    fs::rename(root / "library", root / "gone");
    EXPECT_EQ(user.run(open), "OK");
    EXPECT_EQ(user.run("Object GetStats PolygonCount"), "0")
        << "another part lies in the folder of the program";

    for (const char* const file : {"part.qmo", "part.png", "part.mpg"})
        fs::rename(root.path() + "gone/" + file, root.path() + "work/" + file);
    EXPECT_EQ(user.run(open), "OK");
    EXPECT_EQ(whatShows(user), "1 1 1");
    // From there on they belong to it.
    EXPECT_EQ(user.run("Model Save '" + root / "work/scene.qmo" + "'"), "1");
    fs::rename(root / "work", root / "moved");
    EXPECT_EQ(user.run("Model Open '" + root / "moved/scene.qmo" + "'"), "OK");
    EXPECT_EQ(whatShows(user), "1 1 1");
}

// The user works on a scene while its folder gets another name, or while its parts are on a disk that is
// away.
TEST_F(MovedScenes, AreSavedWithNamesThatWillBeFound)
{
    makeParts(root / "work/parts/", 1);
    fs::create_directories(root / "work/scenes");
    makeParts(root / "program/", 2); // which nobody means, and neither this scene
    fs::copy(root / "program/part.qmo", root / "program/scene.qmo");
    const fs::path before = fs::current_path();
    fs::current_path(root / "program");
    User user(root / "work/");
    const auto save = [&](const char* folder) {
        EXPECT_EQ(user.run("Model Save '" + root.path() + folder + "/scenes/scene.qmo'"), "1");
    };
    const auto openAndCount = [&](const char* folder) {
        EXPECT_EQ(user.run("Model Open '" + root.path() + folder + "/scenes/scene.qmo'"), "OK");
        return user.run("Object GetStats PolygonCount");
    };
    user.run("Model New");
    user.run("Model DropObject parts/part.qmo,0,0,0");
    fs::rename(root / "work", root / "moved");
    save("moved");
    EXPECT_EQ(openAndCount("moved"), "12");

    fs::rename(root / "moved/parts", root / "away");
    EXPECT_EQ(openAndCount("moved"), "0");
    save("moved");
    fs::rename(root / "away", root / "moved/parts");
    fs::rename(root / "moved", root / "again");
    EXPECT_EQ(openAndCount("again"), "12");

    fs::remove_all(root / "again/parts");
    save("again");
    EXPECT_NE(user.player->getLog().text().find("a file that has gone"), Str::npos);
    fs::current_path(before);
}

// What a folder may hold, a server may, too.
TEST_F(MovedScenes, FindNamesWithAnyMark)
{
    qputenv("XDG_CACHE_HOME", (root / "cache").c_str());
    const Server server([&](const std::string& path) {
        const auto file = readWholeFile(root / "shop" + unescaped(path), 1'000'000);
        const Str bytes = file.value_or("");
        return Str(file ? "HTTP/1.1 200 OK" : "HTTP/1.1 404 None") +
               "\r\nContent-Length: " + std::to_string(bytes.size()) + "\r\n\r\n" + bytes;
    });
    for (const Str& name : {Str("Nr #5"), Str("50% off?"), Str("a%20b"),
                            Str("K\xC3\xBC"
                                "che (1)+2&3")}) {
        SCOPED_TRACE(name);
        fs::remove_all(root / "shop");
        makeParts(root / "shop/parts/", 1);
        for (const char* const kind : {".qmo", ".png", ".mpg"})
            fs::rename(root / "shop/parts/part" + kind, root / "shop/parts/" + name + kind);
        User maker(root / "shop/");
        for (const Str& statement :
             {Str("Model New"), "Model DropObject parts/" + name + ".qmo,0,0,0", Str("Picture New"),
              Str("Picture New"), "Picture[0] FileName 'parts\\" + name + ".png'",
              "Picture[1] FileName 'parts/" + name + ".mpg'", Str("Model SavePictures 0"),
              "Model Save '" + name + ".qmo'"})
            maker.run(statement);

        User user(root.path());
        const auto opens = [&](const Str& statement) {
            EXPECT_EQ(user.run(statement), "OK");
            EXPECT_EQ(whatShows(user), "1 1 1");
        };
        opens("Model Open '" + server.address() + '/' + escaped(name) + ".qmo'");
        EXPECT_EQ(user.run("Model Save 'copy.qmo'"), "1");
        opens("Model Open 'copy.qmo'");
        EXPECT_EQ(user.run("Model Save '" + root / "shop/copy.qmo" + "'"), "1");
        opens("Model Open '" + server.address() + "/copy.qmo'");

        User guest(server.address() + '/');
        EXPECT_EQ(guest.run("Model Open '" + name + ".qmo'"), "OK");
        const Str text = guest.run("Model SaveToString");
        EXPECT_EQ(guest.run("Model OpenFromString " + text), "OK");
        EXPECT_EQ(whatShows(guest), "1 1 1");
        EXPECT_EQ(guest.run("Picture[0] FileName"), "parts\\" + name + ".png");
        EXPECT_EQ(maker.run("Model OpenFromString " + text), "OK") << "the same text, beside the same files";
        EXPECT_EQ(whatShows(maker), "1 1 1");
    }
}

// A server may send whoever asks for a scene to where it lies now.
TEST_F(MovedScenes, FindWhatLiesWhereAServerHasSentThem)
{
    qputenv("XDG_CACHE_HOME", (root / "cache").c_str());
    makeParts(root / "goods/", 1);
    User maker(root / "goods/");
    for (const char* const statement :
         {"Model New", "Model DropObject part.qmo,0,0,0", "Picture New", "Picture New",
          "Picture[0] FileName 'part.png'", "Picture[1] FileName 'part.mpg'", "Model SavePictures 0",
          "Model Save 'scene.qmo'"})
        maker.run(statement);
    const Server server([&](const std::string& path) -> std::string {
        if (path == "/shop/today")
            return "HTTP/1.1 302 Found\r\nLocation: /goods/scene.qmo\r\nContent-Length: 0\r\n\r\n";
        const auto file = readWholeFile(root.path() + path.substr(1, path.find('?') - 1), 1'000'000);
        const Str bytes = file.value_or("");
        return Str(file ? "HTTP/1.1 200 OK" : "HTTP/1.1 404 None") +
               "\r\nContent-Length: " + std::to_string(bytes.size()) + "\r\n\r\n" + bytes;
    });
    User user(root.path());
    EXPECT_EQ(user.run("Model Open '" + server.address() + "/shop/today'"), "OK");
    EXPECT_EQ(whatShows(user), "1 1 1");
    EXPECT_EQ(user.run("Model Save 'copy.qmo'"), "1");
    EXPECT_EQ(user.run("Model Open 'copy.qmo'"), "OK");
    EXPECT_EQ(whatShows(user), "1 1 1");
}

// Older versions have cut names out of addresses, and left them as they were there.
TEST_F(MovedScenes, FindNamesWithEscapesOfOlderVersions)
{
    makeParts(root.path(), 1);
    User user(root.path());
    user.run("Model New");
    user.run("Model DropObject part.qmo,0,0,0");
    fs::rename(root / "part.qmo", root / "green tea.qmo");
    user.scene().multiverse.getUniRefs().front().universe->setRemoteFileName(root / "green%20tea.qmo");
    EXPECT_EQ(user.run("Model Save 'scene.qmo'"), "1");
    EXPECT_EQ(user.run("Model Open 'scene.qmo'"), "OK");
    EXPECT_EQ(user.run("Object GetStats PolygonCount"), "12");
}

// A login is for the server alone, however the host has told it.
TEST_F(MovedScenes, NameNoLogins)
{
    qputenv("XDG_CACHE_HOME", (root / "cache").c_str());
    makeParts(root / "shop/", 1);
    makeParts(root / "shop/goods/", 2);
    const Server server([&](const std::string& path) {
        const bool isAnna = Server::header().find("Authorization: Basic YW5uYTpzZWNyZXQ=") != Str::npos;
        const Str file = isAnna ? readWholeFile(root / "shop" + path, 1'000'000).value_or("") : "";
        return (isAnna ? "HTTP/1.1 200 OK" : "HTTP/1.1 401 Who?") +
               ("\r\nContent-Length: " + std::to_string(file.size())) + "\r\n\r\n" + file;
    });
    Str address = server.address() + '/';
    address.insert(address.find("//") + 2, "anna:secret@");

    User older(root / "shop/");
    older.run("Model New");
    older.run("Model DropObject part.qmo,0,0,0");
    older.scene().multiverse.getUniRefs().front().universe->setRemoteFileName(server.address() +
                                                                              "/goods/part.qmo");
    const Str wholeNames = older.run("Model SaveToString");
    User first(address);
    EXPECT_EQ(first.run("Model OpenFromString " + wholeNames), "OK");
    EXPECT_EQ(first.run("Object GetStats PolygonCount"), "18");

    for (const Str& folder : {address, root.path()}) {
        User user(folder);
        for (const Str& statement :
             {Str("Model New"), "Model DropObject " + address + "part.qmo,0,0,0", Str("Picture New"),
              Str("Picture New"), "Picture[0] FileName '" + address + "part.png'",
              "Picture[1] FileName '" + (folder == address ? "" : address) + "part.mpg'",
              "Model Opn '" + address + "part.qmo'", "Model Open '" + address + "none'",
              "Model Save '" + address + "part.qmo'"})
            user.run(statement);
        EXPECT_EQ(whatShows(user), "1 1 1");
        EXPECT_NE(user.player->getLog().text().find("part.qmo"), Str::npos);
        EXPECT_EQ(user.player->getLog().text().find("secret"), Str::npos) << user.player->getLog().text();
        for (const char* const holdsPictures : {"0", "1"}) {
            user.run(Str("Model SavePictures ") + holdsPictures);
            for (const Str& place : {address, root.path()}) {
                ModelWriter writer(user.scene(), nullptr, ModelForm::File);
                writer.folder = place;
                writeModel(writer);
                const auto& bytes = writer.bytes().bytes();
                const Str file(bytes.begin(), bytes.end());
                EXPECT_NE(file.find("part.png"), Str::npos);
                EXPECT_EQ(file.find("secret"), Str::npos) << holdsPictures << ' ' << place;
            }
        }
        const Str text = user.run("Model SaveToString");
        EXPECT_EQ(user.run("Model OpenFromString " + text), "OK");
        EXPECT_EQ(whatShows(user), "1 1 1");
    }
}

// Nobody writes a "%20" in a password, and a blank comes with an address when it is copied.
TEST_F(MovedScenes, TellNobodyALoginThatIsNoGoodAddress)
{
    qputenv("XDG_CACHE_HOME", (root / "cache").c_str());
    Str boxes;
    const MessageBoxAnswerer real = replaceMessageBoxes([&](const MessageBox& box) {
        boxes += box.text;
        return Answer::No;
    });
    for (const char* const login : {"anna:secret", "anna:my secret", "anna:my/secret", "anna:secret/my own"})
        for (const char* const start : {"http://", " http://", "\"http://"}) {
            const Str address = Str(start) + login + "@127.0.0.1:1/oak.png";
            SCOPED_TRACE(address);
            User user(root.path());
            for (const Str& statement :
                 {Str("Player SetPlanoEnabled 1"), "Model Open '" + address + '\'', "Model Add " + address,
                  "Model DropObject " + address + ",0,0,0", "Model Save '" + address + '\'',
                  "Snapshot RenderToPath '" + address + '\'', "Snapshot Quality " + address,
                  "Plano PriceListFile '" + address + '\'', Str("Plano ComputeTurnover"), Str("Picture New"),
                  "Picture[0] FileName '" + address + '\'', Str("Model SavePictures 0")})
                user.run(statement);
            user.player->runScript("!Picture[0] FileName");
            EXPECT_NE(boxes.find("oak.png"), Str::npos);
            EXPECT_EQ(boxes.find("secret"), Str::npos) << boxes;
            EXPECT_NE(user.player->getLog().text().find("oak.png"), Str::npos);
            EXPECT_EQ(user.player->getLog().text().find("secret"), Str::npos) << user.player->getLog().text();
            if (*start == '"') // a name of a file like any other
                continue;
            ModelWriter writer(user.scene(), nullptr, ModelForm::File);
            writer.folder = root.path();
            writeModel(writer);
            const auto& bytes = writer.bytes().bytes();
            EXPECT_EQ(Str(bytes.begin(), bytes.end()).find("secret"), Str::npos);
        }
    replaceMessageBoxes(real);
}

} // namespace
} // namespace qorin
