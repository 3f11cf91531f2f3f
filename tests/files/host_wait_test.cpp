// Scenes whose things come from servers, while the host's thread waits for them.
#include "core/base64.h"
#include "core/chrono.h"
#include "files/host_wait.h"
#include "files/model_files.h"
#include "os/files.h"
#include "platform/message_box.h"
#include "scene/multiverse.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"
#include "tests/files/foreign_files.h"
#include "tests/os/flag.h"
#include "tests/os/local_server.h"
#include "tests/os/resident_memory.h"
#include "tests/pictures/scratch_folder.h"
#include "tests/platform/events.h"
#include "tests/platform/manual_devices.h"
#include "tests/player/user.h"
#include "tests/trace_recorder.h"

#include <gmock/gmock.h>

#include <filesystem>

namespace qorin {
namespace {

using testing::Contains;
using testing::HasSubstr;

class HostWaitTest : public DesktopTest {
protected:
    HostWaitTest() { ::setenv("XDG_CACHE_HOME", (folder / "cache").c_str(), 1); }

    Str modelWith(const std::vector<Str>& things)
    {
        QorUniverse model;
        QorObject& room = model.objects.add("Room");
        for (const Str& address : things) {
            auto inside = std::make_shared<QorUniverse>();
            inside->setRemoteFileName(address);
            room.createSO(&inside->objects.add({}));
            model.multiverse.add(std::move(inside), {}, 0);
        }
        EXPECT_TRUE(saveModelFile(model, folder / "model.qmo"));
        return readWholeFile(folder / "model.qmo", 1'000'000).value_or("");
    }

    // How many of its things a scene has.
    int countThings(const std::vector<Str>& things)
    {
        modelWith(things);
        const auto scene = openModelFile(folder / "model.qmo", {});
        return scene ? static_cast<int>(
                           std::ranges::count(scene->multiverse.getUniRefs(), false, &QorUniRef::isMissing))
                     : -1;
    }

    static Str answerWith(const Str& bytes)
    {
        return "HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(bytes.size()) + "\r\n\r\n" + bytes;
    }

    // Seconds that go by where each look at the clock takes one.
    template <class Work>
    int secondsOf(const Work& work)
    {
        devices.timePerLook = 1000;
        const double start = devices.milliseconds();
        work();
        const double end = devices.milliseconds();
        devices.timePerLook = 0;
        return static_cast<int>((end - start) / 1000);
    }

    const ScratchFolder folder;
    ManualDevices devices;
    const TraceRecorder trace;
};

TEST_F(HostWaitTest, HasThingsComeSideBySide)
{
    const Str thing = modelWith({});
    std::atomic<int> asked = 0;
    Flag areTwo;
    const Server server([&](const Str&) {
        const int number = ++asked; // the first one tells whether it answers at all
        if (number == 3)
            areTwo.raise();
        return number == 1 || areTwo.waitFor(std::chrono::seconds(20)) ? answerWith(thing) : Str();
    });
    std::vector<Str> things;
    for (int i = 0; i < 40; ++i)
        things.push_back(server.address() + '/' + std::to_string(i));
    EXPECT_EQ(countThings(things), 40);
    EXPECT_EQ(server.requests(), 40);
}

TEST_F(HostWaitTest, TakesModelsAndNoPagesOfTheWeb)
{
    const Str model = modelWith({}), drawing = dxfSection("ENTITIES", {{0, "3DFACE"}});
    const std::map<Str, Str> files{{"/a.qmo", model},
                                   {"/text.qmo_b64", base64Encode(model)},
                                   {"/a.dxf", drawing},
                                   {"/a.3ds", Chunk3DS(0x4D4D).put(1.5f)}},
        others{{"/page.qmo", "<html>Log in</html>"},
               {"/page.dxf", "\n<!DOCTYPE html>" + drawing},
               {"/page.3ds", "Welcome to our hotel"},
               {"/nothing.qmo", ""}};
    const Str half = model.substr(0, model.find_last_not_of(Server::Silence, model.size() / 2) + 1);
    const Server server([&](const Str& path) {
        if (path == "/moved/a.qmo")
            return "HTTP/1.1 302 Found\r\nLocation: /a.qmo\r\nContent-Length: 0\r\n\r\n" + Str();
        if (path == "/half.qmo")
            return "HTTP/1.0 200 OK\r\n\r\n" + half;
        return answerWith(files.contains(path) ? files.at(path) : others.at(path));
    });
    HostWait wait;
    for (const auto* const group : {&files, &others})
        for (const auto& [path, bytes] : *group)
            wait.files().want(server.address() + path);
    wait.files().want(server.address() + "/half.qmo");
    wait.untilComplete();
    EXPECT_TRUE(wait.files().find(server.address() + "/half.qmo")) << "better than nothing";
    EXPECT_EQ(findInCache(server.address() + "/half.qmo").file, "") << "but not to be kept";
    for (const auto& [path, bytes] : files) {
        const ModelDownloads::File* const file = wait.files().find(server.address() + path);
        ASSERT_TRUE(file) << path;
        EXPECT_EQ(file->content.getBytes(), bytes) << path;
    }
    for (const auto& [path, bytes] : others)
        EXPECT_FALSE(wait.files().find(server.address() + path)) << path;

    const auto moved = openModelFile(server.address() + "/moved/a.qmo", {});
    ASSERT_TRUE(moved);
    EXPECT_EQ(moved->getName(), server.address() + "/") << "where its neighbours are";
}

TEST_F(HostWaitTest, ShowsHowManySmallFilesHaveCome)
{
    const Str thing = modelWith({});
    const Server server([&](const Str&) {
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        return answerWith(thing);
    });
    std::vector<Str> things;
    for (int i = 0; i < 40; ++i)
        things.push_back(server.address() + '/' + std::to_string(i));
    const Str text = base64Encode(modelWith(things));
    std::vector<float> shown;
    std::vector<double> times;
    const StopWatch watch;
    EXPECT_TRUE(loadModelFromBase64(text, {}, [&](float fraction) {
        shown.push_back(fraction);
        times.push_back(watch.elapsed());
    }));
    ASSERT_GT(shown.size(), 4u);
    EXPECT_EQ(shown.back(), -1);
    shown.pop_back();
    EXPECT_TRUE(std::ranges::is_sorted(shown));
    EXPECT_GT(shown.front(), 0);
    EXPECT_GE(times.front(), 249);
    EXPECT_LT(static_cast<double>(shown.size()), (times.back() - 250) / 40 + 2);
}

TEST_F(HostWaitTest, EndsForOneServerAndNotForOthers)
{
    const Str thing = modelWith({});
    Flag isBack;
    const Server away([&](const Str&) {
        isBack.wait();
        return answerWith(thing);
    });
    const Server quick([&](const Str&) { return answerWith(thing); });
    const auto openBoth = [&](const Str& name, int expected) {
        return secondsOf([&] {
            EXPECT_EQ(countThings({away.address() + name, quick.address() + name}), expected);
        });
    };

    EXPECT_NEAR(openBoth("/a", 1), 32, 4);
    EXPECT_THAT(trace.messages, Contains(HasSubstr("take too long")));
    SilentServers silent;
    const SilentServers::Errand script(silent);
    EXPECT_NEAR(openBoth("/b", 1), 32, 4) << "which is something new";
    EXPECT_LT(openBoth("/c", 1), 25) << "the same script waits in vain again";
    isBack.raise();
    const StopWatch watch;
    while (countThings({away.address() + "/d"}) == 0 && watch.elapsed() < 20'000)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    EXPECT_EQ(countThings({away.address() + "/e", quick.address() + "/e"}), 2);
}

// Each question may take a while to fail, as where no name server answers.
TEST_F(HostWaitTest, AsksAServerOnceThatCannotBeReached)
{
    const Port nobody;
    SilentServers silent;
    const SilentServers::Errand script(silent);
    for (int thing = 0; thing < 3; ++thing)
        EXPECT_EQ(countThings({"http://" + nobody.host + '/' + std::to_string(thing)}), 0);
    EXPECT_THAT(trace.messages,
                testing::ElementsAre(HasSubstr("/0 has failed: The server cannot be reached"),
                                     HasSubstr("/1 has failed: Its server has kept us waiting"),
                                     HasSubstr("/2 has failed: Its server has kept us waiting")));
}

// A scene with much inside would hold the window if all of that were read with it.
TEST_F(HostWaitTest, ReadsAheadWhatIsInsideOthers)
{
    const Str part = modelWith({});
    Str shelf;
    const Server server([&](const Str& path) { return answerWith(path == "/shelf" ? shelf : part); });
    shelf = modelWith({server.address() + "/part"});
    modelWith({server.address() + "/shelf"});
    const Str scene = folder / "model.qmo";
    ModelDownloads files;
    files.want(scene);
    bool isShelfRead = false;
    for (std::unique_ptr<QorUniverse> model; !model;) {
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        files.takeArrivals();
        if (readAhead({}, files) || !files.areComplete())
            continue;
        isShelfRead = files.models.contains(server.address() + "/shelf");
        model = openModelFile(scene, {}, files);
    }
    EXPECT_TRUE(isShelfRead);
}

// Each of its models has two others in folders beside it.
TEST_F(HostWaitTest, EndsWithAServerThatHasEverything)
{
    std::vector<Str> parts;
    for (const char* const side : {"left", "right"}) {
        std::filesystem::create_directory(folder / side);
        parts.push_back(folder / side + "/model.qmo");
        EXPECT_TRUE(writeWholeFile(parts.back(), "x"));
    }
    const Str part = modelWith(parts);
    const Server server([&](const Str&) { return answerWith(part); });
    SilentServers silent;
    ModelDownloads files(silent);
    for (std::size_t i = 100; i < ModelDownloads::Most; ++i)
        files.want(folder.path() + std::to_string(i));
    std::unique_ptr<QorUniverse> model;
    for (const StopWatch watch; !model && watch.elapsed() < 20'000; files.takeArrivals())
        if (files.areComplete())
            model = openModelFile(server.address() + "/model.qmo", {}, files);
    EXPECT_TRUE(model);
    EXPECT_THAT(trace.messages, Contains(HasSubstr("too many others")));
}

TEST_F(HostWaitTest, LastsAsLongAsMuchComes)
{
    const Str start = modelWith({}), part(100'000, ' ');
    constexpr int Seconds = 60;
    devices.timePerLook = 10;
    const Listener slow;
    std::thread server([&] {
        const int peer = ::accept(slow.socket, nullptr, nullptr), little = 1 << 16;
        ::setsockopt(peer, SOL_SOCKET, SO_SNDBUF, &little, sizeof little); // so that nothing is sent ahead
        const Str header =
            "HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(start.size() + Seconds * part.size()) +
            "\r\n\r\n" + start;
        ::send(peer, header.data(), header.size(), MSG_NOSIGNAL);
        for (int second = 0; second < Seconds; ++second) {
            ::send(peer, part.data(), part.size(), MSG_NOSIGNAL);
            for (int look = 0; look < 100; ++look)
                devices.milliseconds();
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        }
        ::close(peer);
    });
    const Str address = "http://" + slow.host + "/large.qmo";
    HostWait wait;
    wait.files().want(address);
    wait.untilComplete();
    EXPECT_TRUE(wait.files().find(address));
    server.join();
}

TEST_F(HostWaitTest, EndsWithEscapeAndTakesWhatTheCacheHas)
{
    const Str thing = modelWith({});
    std::atomic<bool> isAway = false;
    const Server server([&](const Str&) { return isAway ? Str(1, Server::Silence) : answerWith(thing); });
    EXPECT_EQ(countThings({server.address() + "/a"}), 1);
    isAway = true;
    devices.keys = {key::Escape};
    EXPECT_EQ(countThings({server.address() + "/a", server.address() + "/b"}), 1);
    EXPECT_THAT(trace.messages,
                testing::ElementsAre(HasSubstr(server.address() + "/b has failed: Nobody waits for it")));
}

TEST_F(HostWaitTest, IsNotForWhatComesInTheBackground)
{
    const Str thing = modelWith({});
    const Server server([&](const Str&) {
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
        return answerWith(thing);
    });
    ModelDownloads hall;
    for (int i = 0; i < 300; ++i)
        hall.want(server.address() + '/' + std::to_string(i));
    EXPECT_EQ(countThings({server.address() + "/dropped"}), 1);
    EXPECT_LT(server.requests(), 100);
}

TEST_F(HostWaitTest, TellsOnceWhyAThingIsMissingOrOld)
{
    const Str thing = modelWith({});
    bool isBusy = false;
    const Server server([&](const Str& path) {
        return path == "/gone" ? "HTTP/1.1 404 What?\r\n\r\n"
               : isBusy        ? "HTTP/1.1 503 Busy\r\n\r\n"
                               : answerWith(thing);
    });
    const Str gone = server.address() + "/gone", old = server.address() + "/old";
    EXPECT_EQ(countThings({old}), 1);
    std::filesystem::last_write_time(findInCache(old).file, {});
    isBusy = true;
    EXPECT_EQ(countThings({gone, old}), 1);
    EXPECT_THAT(trace.messages,
                testing::UnorderedElementsAre(HasSubstr(gone + " has failed: The server has no such file"),
                                              HasSubstr(old + " has failed, and an older copy is shown: ")));
}

// Nobody waits any more, but the file is still asked for, to learn whether the server is back.
TEST_F(HostWaitTest, LeavesWhatTheCacheHasToNoPage)
{
    const Str thing = modelWith({});
    Flag isBack;
    std::atomic<bool> isAway = false;
    const Server server([&](const Str&) {
        if (!isAway)
            return "HTTP/1.1 200 OK\r\nCache-Control: no-cache\r\n\r\n" + thing;
        isBack.wait();
        return answerWith("<html>Log in</html>");
    });
    const Str address = server.address() + "/a.qmo";
    EXPECT_EQ(countThings({address}), 1);
    isAway = true;
    SilentServers silent;
    const SilentServers::Errand script(silent);
    devices.keys = {key::Escape};
    EXPECT_EQ(countThings({address}), 1);
    isBack.raise();
    const StopWatch watch;
    while (silent.hasServerOf(address) && watch.elapsed() < 20'000)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    EXPECT_EQ(readWholeFile(findInCache(address).file, 1'000'000), thing);
}

// Threads read them faster than anybody makes models of them.
TEST_F(HostWaitTest, HoldsFewLargeFilesInMemory)
{
#ifdef __SANITIZE_THREAD__
    GTEST_SKIP() << "It keeps the memory that is given back";
#endif
    const long before = countMegabytes();
    ModelDownloads files;
    for (int i = 0; i < 20; ++i) {
        const Str file = folder / std::to_string(i).c_str();
        ASSERT_TRUE(writeWholeFile(file, ""));
        std::filesystem::resize_file(file, 64 << 20);
        files.want(file);
    }
    while (!files.areComplete()) {
        files.takeArrivals();
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    EXPECT_LT(countMegabytes() - before, 640);
    EXPECT_TRUE(files.find(folder / "19"));
}

TEST_F(HostWaitTest, EndsOnceForAScriptAndAnewForEachStatement)
{
    const Listener nobody;
    const auto add = [&](const Str& name) { return "Model Add 'http://" + nobody.host + '/' + name + "'"; };
    const auto boxes = replaceMessageBoxes([](const MessageBox&) { return Answer::No; });
    User user;
    const auto run = [&](const auto& work) {
        user.devices.timePerLook = 1000;
        const double start = user.devices.milliseconds();
        work();
        return (user.devices.milliseconds() - start) / 1000;
    };
    for (const char* const name : {"a", "b"})
        EXPECT_GT(run([&] { user.run(add(name)); }), 30) << name;
    EXPECT_LT(run([&] { user.player->runScript(add("a") + ';' + add("b") + ';' + add("c")); }), 60);
    replaceMessageBoxes(boxes);
}

} // namespace
} // namespace qorin
