#include "core/chrono.h"
#include "core/file_names.h"
#include "os/cache_limit.h"
#include "os/disk_share.h"
#include "os/download.h"
#include "os/download_progress.h"
#include "os/temporary_file.h"
#include "tests/os/full_disk.h"
#include "tests/os/local_server.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <list>
#include <optional>
#include <set>
#include <vector>

namespace qorin {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;

class Downloads : public testing::Test {
protected:
    Downloads()
    {
        Str name = fs::temp_directory_path() / "download-test-XXXXXX";
        folder_ = ::mkdtemp(name.data());
        ::setenv("XDG_CACHE_HOME", (folder_ / "cache").c_str(), 1);
    }
    ~Downloads() override { fs::remove_all(folder_); }

    Str write(const Str& name, const Str& text) const
    {
        std::ofstream(folder_ / name) << text;
        return folder_ / name;
    }

    static Str read(const Str& file)
    {
        std::ifstream stream(file);
        return {std::istreambuf_iterator<char>(stream), {}};
    }

    std::size_t filesInCache() const
    {
        const fs::path cache = folder_ / "cache/qorin3dsharp";
        return fs::exists(cache) ? std::distance(fs::directory_iterator(cache), {}) : 0;
    }

    fs::path folder_;
};

// As if it had been fetched long ago.
void makeOld(const Str& file)
{
    fs::last_write_time(file, fs::file_time_type::clock::now() - std::chrono::hours(1));
}

struct Client final : IDownloadClient {
    bool isCancelled() override
    {
        ++asked;
        return cancelled && cancelled();
    }
    void progress(float fraction) override { told.push_back(fraction); }

    std::function<bool()> cancelled;
    int asked = 0;
    std::vector<float> told;
};

const Str Found = "HTTP/1.1 200 OK\r\n";

TEST_F(Downloads, LetTheOldestFilesGoWhenTheCacheIsFull)
{
    constexpr std::uintmax_t Megabyte = 1 << 20;
    const auto add = [&](const char* name, std::uintmax_t megabytes, int hoursAgo) {
        fs::resize_file(write(name, ""), megabytes * Megabyte); // takes no room on the disk
        fs::last_write_time(folder_ / name, fs::file_time_type::clock::now() - std::chrono::hours(hoursAgo));
    };
    add("older", 500, 2);
    add("oldest", 300, 3);
    add("new", 200, 1);
    add(".qorin-half", 900, 1);
    const TemporaryFile underWay(folder_ / "newest", 0600);
    EXPECT_EQ(trimCache(folder_), 24 * Megabyte);
    add("newest", 100, 0);
    EXPECT_EQ(trimCache(folder_), 224 * Megabyte);
    EXPECT_FALSE(fs::exists(folder_ / "oldest"));
    EXPECT_EQ(std::distance(fs::directory_iterator(folder_), {}), 4);
    add("huge", 2000, 0);
    {
        ::setenv("XDG_CACHE_HOME", folder_.c_str(), 1);
        const fs::path inUse = cacheFolder();
        fs::rename(folder_ / "new", inUse / "new");
        fs::rename(folder_ / "huge", inUse / "huge");
        const CacheUse use;
        CacheUse::noteComing(2000 * Megabyte);
        const CacheUse another;
        EXPECT_GT(trimCache(inUse), 0);
        EXPECT_TRUE(fs::exists(inUse / "new"));
    }
    EXPECT_FALSE(fs::exists(cacheFolder() / "new"));
    EXPECT_TRUE(fs::exists(cacheFolder() / "huge"));
}

TEST_F(Downloads, KeepWhatCameWholeAndNothingElse)
{
    const Str secret = write("secret.txt", "secret");
    Server server([&](const Str& path) -> Str {
        if (path == "/sized.jpg")
            return Found + "Content-Length: 5\r\n\r\nsized";
        if (path == "/unsized.Q3D?version=1/2.x")
            return Found + "\r\nunsized";
        if (path.starts_with("/two%20w%"))
            return Found + "\r\nwords";
        if (path == "/moved")
            return "HTTP/1.1 302 Found\r\nLocation: /sized.jpg\r\n\r\n";
        if (path == "/stolen.txt")
            return "HTTP/1.1 302 Found\r\nLocation: file://" + secret + "\r\n\r\n";
        if (path == "/nowhere.txt")
            return "HTTP/1.1 302 Found\r\n\r\nelsewhere";
        if (path == "/cut.jpg")
            return Found + "Content-Length: 1000\r\n\r\ncut";
        return "HTTP/1.1 404 Not Found\r\n\r\nnot here";
    });
    fs::create_directory(folder_ / "folder");

    const struct {
        Str address;
        Str text; // empty when it fails
        Str extension;
    } cases[] = {
        {server.address() + "/sized.jpg", "sized", ".jpg"},
        {server.address() + "/unsized.Q3D?version=1/2.x", "unsized", ".Q3D"},
        {server.address() + "/two w\xC3\xB6rter.j-pg", "words", ".jpg"},
        {server.address() + "/moved", "sized", ""},
        {server.address() + "/stolen.txt", "", ""},
        {server.address() + "/nowhere.txt", "", ""},
        {server.address() + "/cut.jpg", "", ""},
        {server.address() + "/missing.jpg", "", ""},
        {"http://127.0.0.1:1/nobody.jpg", "", ""},
        {"gopher://127.0.0.1/x", "", ""},
        {folder_ / "missing.txt", "", ""},
        {folder_ / "folder", "", ""},
        {"/dev/zero", "", ""},
        {"", "", ""},
    };
    std::set<Str> kept;
    for (const auto& c : cases) {
        const auto [file, place, failure, obstacle] = downloadToCache(c.address);
        EXPECT_EQ(read(file), c.text) << c.address;
        EXPECT_EQ(file.empty(), c.text.empty()) << c.address;
        EXPECT_EQ(failure.empty(), !c.text.empty()) << c.address;
        EXPECT_EQ(fs::path(file).extension(), c.extension) << c.address;
        if (!file.empty())
            kept.insert(file);
        EXPECT_EQ(filesInCache(), kept.size()) << c.address;
    }
}

TEST_F(Downloads, LeavesFilesOfThisMachineWhereTheyAre)
{
    const Str file = write("50% of #1.txt", "text");
    Str text;
    const auto readText = [&](const Str& path) { text = read(path); };
    EXPECT_EQ(downloadToCache(file, nullptr, readText).file, file);
    EXPECT_EQ(text, "text");
    EXPECT_EQ(downloadToCache("file://" + write("a.txt", "a"), nullptr, readText).file, folder_ / "a.txt");
    EXPECT_EQ(text, "a");
    EXPECT_EQ(filesInCache(), 0u);
}

TEST_F(Downloads, AskAServerOnlyForWhatMayHaveChanged)
{
    for (const auto& [header, condition] :
         {std::pair<Str, Str>{"ETag: \"", "If-None-Match: \""},
          {"Last-Modified: Fri, 01 Jan 20", "If-Modified-Since: Fri, 01 Jan 20"}}) {
        Str version = "26";
        int sent = 0;
        Server server([&](const Str&) -> Str {
            if (Server::header().find("\r\n" + condition + version) != Str::npos)
                return "HTTP/1.1 304 Not Modified\r\n\r\n";
            ++sent;
            return Found + header + version + "\"\r\nContent-Length: 2\r\n\r\n" + version;
        });
        const auto fetch = [&] {
            const Str file = downloadToCache(server.address() + "/a.jpg").file;
            EXPECT_EQ(read(file), version);
            return file;
        };
        makeOld(fetch());
        fetch();
        fetch(); // at once
        EXPECT_EQ(server.requests(), 2) << condition;
        EXPECT_EQ(sent, 1) << condition;
        makeOld(fetch());
        version = "27";
        fetch();
        EXPECT_EQ(sent, 2) << condition;
    }
}

TEST_F(Downloads, AskEachTimeWhereTheServerWantsThat)
{
    const struct {
        Str caching;
        int sent; // of three times that somebody wants it
    } cases[] = {{"private, no-cache", 1}, {"no-store", 3}};
    for (const auto& [caching, expected] : cases) {
        int sent = 0;
        Server server([&](const Str&) -> Str {
            if (Server::header().find("If-None-Match: 1") != Str::npos)
                return "HTTP/1.1 304 Not Modified\r\n\r\n";
            ++sent;
            return Found + "Cache-Control: " + caching + "\r\nETag: 1\r\nContent-Length: 1\r\n\r\na";
        });
        for (int i = 0; i < 3; ++i)
            EXPECT_EQ(read(downloadToCache(server.address() + "/a.jpg").file), "a");
        EXPECT_EQ(server.requests(), 3) << caching;
        EXPECT_EQ(sent, expected) << caching;
    }
}

TEST_F(Downloads, UseTheCacheUnlessTheServerSaysNo)
{
    const struct {
        Str answer;
        Obstacle obstacle;
        bool isShown;
    } cases[] = {
        {"", Obstacle::Interruption, true},
        {Found + "Content-Length: 9\r\n\r\nhalf", Obstacle::Interruption, true},
        {"HTTP/1.1 503 Busy\r\n\r\nlater", Obstacle::Interruption, true},
        {"HTTP/1.1 400 What?\r\n\r\n?", Obstacle::Other, true},
        {Found + "\r\n<html>Welcome to our hotel", Obstacle::Other, true},
        {"HTTP/1.1 401 Who?\r\n\r\n", Obstacle::WrongLogin, false},
        {"HTTP/1.1 403 No\r\n\r\n", Obstacle::Refusal, false},
        {"HTTP/1.1 404 What?\r\n\r\n", Obstacle::Refusal, false},
        {"HTTP/1.1 410 Sold out\r\n\r\n", Obstacle::Refusal, false},
    };
    const auto refusePages = [](const Str& file) {
        if (read(file).starts_with("<html>"))
            throw std::runtime_error("no picture");
    };
    Str address, answer = Found + "Last-Modified: Monday\r\n\r\na";
    {
        const Server server([&](const Str&) { return answer; });
        address = server.address() + "/a.jpg";
        const Str file = downloadToCache(address, nullptr, refusePages).file;
        for (const auto& c : cases) {
            makeOld(file);
            answer = c.answer;
            const Download done = downloadToCache(address, nullptr, refusePages);
            EXPECT_EQ(read(done.file), c.isShown ? "a" : "") << answer;
            EXPECT_EQ(done.obstacle, c.obstacle) << answer;
            EXPECT_NE(done.failure, "") << answer;
        }
        EXPECT_EQ(filesInCache(), 1u);
        answer = Found + "\r\nb"; // nobody has asked whether there is a newer one than those pages
        EXPECT_EQ(read(downloadToCache(address, nullptr, refusePages).file), "b");
    }
    const Download done = downloadToCache(address);
    EXPECT_EQ(read(done.file), "b");
    EXPECT_EQ(done.obstacle, Obstacle::None); // it has come a moment ago
    makeOld(done.file);
    EXPECT_EQ(downloadToCache(address).obstacle, Obstacle::NoServer);
    EXPECT_EQ(findInCache(address).file, done.file);
}

TEST_F(Downloads, UseTheCacheWhenTheDiskIsFull)
{
    Str answer = Found + "\r\nold";
    const Server server([&](const Str&) { return answer; });
    const Str address = server.address() + "/a.jpg", file = downloadToCache(address).file;
    makeOld(file);
    answer = Found + "\r\n" + Str(100'000, 'x');
    {
        const FullDisk disk(5000);
        const Download done = downloadToCache(address);
        EXPECT_EQ(read(done.file), "old");
        EXPECT_NE(done.failure, "");
    }
    EXPECT_EQ(read(downloadToCache(address).file).size(), 100'000u);
}

TEST_F(Downloads, DoNotWaitLongForWhatTheCacheHas)
{
    std::atomic<bool> isSilent = false;
    const Server server(
        [&](const Str& path) { return isSilent ? Str(1, Server::Silence) : Found + "\r\n" + path; });
    const Str scene = server.address() + "/scene", chair = server.address() + "/chair";
    for (const Str& address : {scene, chair})
        makeOld(downloadToCache(address).file);
    isSilent = true;
    const StopWatch watch;
    const Download done = downloadToCache(scene);
    EXPECT_EQ(read(done.file), "/scene");
    EXPECT_EQ(done.obstacle, Obstacle::Delay);
    EXPECT_EQ(read(downloadToCache(chair).file), "/chair");
    EXPECT_LT(watch.elapsed(), 18'000) << "only the first one waits";
    isSilent = false;
    EXPECT_EQ(read(downloadToCache(server.address() + "/new").file), "/new");
    EXPECT_EQ(server.requests(), 4);
}

TEST_F(Downloads, TellWhereTheServerHasSentThem)
{
    int sent = 0;
    const Server server([&](const Str& path) -> Str {
        if (path == "/a.jpg")
            return "HTTP/1.1 302 Found\r\nLocation: /elsewhere/b.jpg\r\n\r\n";
        if (path == "/signed.jpg")
            return "HTTP/1.1 302 Found\r\nLocation: /elsewhere/b.jpg?signature=1\r\n\r\n";
        EXPECT_EQ(Server::header().find("If-"), Str::npos); // what came from there tells nothing about a.jpg
        return Found + "Last-Modified: Monday\r\n\r\n" + std::to_string(++sent);
    });
    const Str address = server.address() + "/a.jpg", place = server.address() + "/elsewhere/b.jpg";
    for (const char* const path : {"/c.jpg", "/signed.jpg"})
        EXPECT_EQ(downloadToCache(server.address() + path).place, server.address() + path);
    const Download first = downloadToCache(address);
    EXPECT_EQ(first.place, place);
    EXPECT_EQ(downloadToCache(address).place, place);
    EXPECT_EQ(findInCache(address).place, place);
    makeOld(first.file);
    EXPECT_EQ(read(downloadToCache(address).file), "4");
}

// It is the same as before, but what lies beside it has moved, too.
TEST_F(Downloads, TellWhereAnUnchangedFileHasMoved)
{
    std::atomic<bool> hasMoved = false;
    const Server server([&](const Str& path) -> Str {
        if (hasMoved && path == "/a.qmo")
            return "HTTP/1.1 302 Found\r\nLocation: /elsewhere/a.qmo\r\n\r\n";
        if (Server::header().find("If-None-Match") != Str::npos)
            return "HTTP/1.1 304 Not Modified\r\n\r\n";
        return Found + "ETag: 1\r\nContent-Length: 1\r\n\r\na";
    });
    makeOld(downloadToCache(server.address() + "/a.qmo").file);
    hasMoved = true;
    EXPECT_EQ(downloadToCache(server.address() + "/a.qmo").place, server.address() + "/elsewhere/a.qmo");
    EXPECT_EQ(findInCache(server.address() + "/a.qmo").place, server.address() + "/elsewhere/a.qmo");
}

TEST_F(Downloads, RememberTheLoginForAServer)
{
    const Server server([&](const Str&) {
        const bool isAnna = Server::header().find("Basic YW5uYTpwQHNz") != Str::npos; // anna:p@ss
        return isAnna ? Found + "\r\na" : "HTTP/1.1 401 Who?\r\n\r\n";
    });
    const auto asUser = [&](const Str& login) { return "http://" + login + server.address().substr(7); };
    EXPECT_EQ(downloadToCache(server.address() + "/a.jpg").obstacle, Obstacle::WrongLogin);
    const Download scene = downloadToCache(asUser("anna:p%40ss@") + "/scene.qmo");
    EXPECT_EQ(read(scene.file), "a");
    EXPECT_EQ(scene.place, server.address() + "/scene.qmo");
    EXPECT_EQ(read(downloadToCache(server.address() + "/a.jpg").file), "a");
    EXPECT_EQ(downloadToCache(asUser("bob:no@") + "/scene.qmo").file, ""); // though it has come a moment ago
    EXPECT_EQ(read(downloadToCache(server.address() + "/b.jpg").file), "a");
}

TEST_F(Downloads, LookBehindTheBaseAddressExceptForProductFolders)
{
    std::vector<Str> paths;
    {
        Server server([&](const Str& path) {
            paths.push_back(path);
            return Found + "\r\nx";
        });
        for (const char* path :
             {"/models/a.jpg", "/x/zprops/folder/b.jpg", "/zprops/c.jpg", "/models\\d.jpg"})
            downloadToCache(addressToFetch(server.address() + path, server.address() + "/base/"));
    }
    EXPECT_THAT(paths, ElementsAre("/base/a.jpg", "/x/zprops/folder/b.jpg", "/base/c.jpg", "/base/d.jpg"));
}

TEST_F(Downloads, CanBeCancelledWhileTheServerIsSilent)
{
    for (const Str& begun :
         {Str(), Found + "\r\nhalf a fi", Found + "Content-Length: 1000\r\n\r\nhalf a fi"}) {
        Server server([&](const Str&) { return begun + Server::Silence; });
        Client client;
        int askedAtCancel = 0;
        client.cancelled = [&] {
            askedAtCancel = client.asked;
            return server.requests() == 1;
        };
        const Download done = downloadToCache(server.address() + "/a.jpg", &client);
        EXPECT_EQ(done.file, "");
        EXPECT_EQ(done.failure, "");
        EXPECT_EQ(server.requests(), 1);
        EXPECT_EQ(client.asked, askedAtCancel);
        EXPECT_EQ(client.told.back(), -1);
        EXPECT_EQ(filesInCache(), 0u);
    }
}

TEST_F(Downloads, EndWhenTheFileIsTooLarge)
{
    Server server(
        [&](const Str&) { return Found + "Content-Length: 3000000000\r\n\r\nbegun" + Server::Silence; });
    constexpr int Patience = 500;
    Client client;
    client.cancelled = [&] { return client.asked == Patience; };
    EXPECT_EQ(downloadToCache(server.address() + "/a.jpg", &client).file, "");
    EXPECT_LT(client.asked, Patience);
}

// Of the others each is a little smaller, so that the test needs no gigabytes.
TEST_F(Downloads, HaveOneLimitTogether)
{
    const Server server(
        [&](const Str& path) { return Found + "\r\n" + Str(std::stoul(path.substr(1)), 'x'); });
    std::optional<std::list<DiskShare>> others(std::in_place, DiskShare::Most / 700'000 + 1);
    for (DiskShare& other : *others)
        other.mayHave(700'000);
    EXPECT_NE(downloadToCache(server.address() + "/100000").file, "");
    const Download large = downloadToCache(server.address() + "/1000000");
    EXPECT_EQ(large.file, "");
    EXPECT_THAT(large.failure, testing::HasSubstr("too much comes at once"));
    others.reset();
    EXPECT_NE(downloadToCache(server.address() + "/1000000").file, "");
}

TEST(DownloadProgress, IsToldAfterAMomentAndNotTooOften)
{
    Client client;
    DownloadProgress progress(&client);
    const struct {
        double milliseconds;
        std::uint64_t received, total;
        std::vector<float> told;
    } steps[] = {
        {0, 0, 0, {-1}},        {10, 5, 0, {}},      {20, 10, 100, {}},     {249, 20, 100, {}},
        {250, 25, 100, {0.25}}, {289, 30, 100, {}},  {290, 50, 100, {0.5}}, {400, 200, 100, {1}},
        {401, 100, 100, {-1}},  {402, 100, 100, {}},
    };
    for (const auto& step : steps) {
        client.told.clear();
        EXPECT_TRUE(progress.goOn(step.milliseconds, step.received, step.total));
        EXPECT_EQ(client.told, step.told) << step.milliseconds;
    }
}

} // namespace
} // namespace qorin
