#include "os/cache_limit.h"
#include "os/download.h"
#include "os/download_progress.h"
#include "os/temporary_file.h"
#include "tests/os/local_server.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <set>
#include <vector>

namespace qorin {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;

class Download : public testing::Test {
protected:
    Download()
    {
        Str name = fs::temp_directory_path() / "download-test-XXXXXX";
        folder_ = ::mkdtemp(name.data());
        ::setenv("XDG_CACHE_HOME", (folder_ / "cache").c_str(), 1);
    }
    ~Download() override { fs::remove_all(folder_); }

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
    bool failed(const Str&, bool serverAnswers) override { return isServerSilent = !serverAnswers; }

    std::function<bool()> cancelled;
    int asked = 0;
    std::vector<float> told;
    bool isServerSilent = false;
};

const Str Found = "HTTP/1.1 200 OK\r\n";

TEST_F(Download, LetsTheOldestFilesGoWhenTheCacheIsFull)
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
    EXPECT_EQ(trimCache(folder_), 0);
    EXPECT_EQ(std::distance(fs::directory_iterator(folder_), {}), 2);
}

TEST_F(Download, KeepsWhatCameWholeAndNothingElse)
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
    const Str local = write("50% of #1.txt", "local");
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
        {local, "local", ".txt"},
        {"file://" + secret, "secret", ".txt"},
        {folder_.string() + "\\SECRET.TXT", "secret", ".txt"},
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
        Str file = "old";
        EXPECT_EQ(downloadToCache(nullptr, c.address, "", file), !c.text.empty()) << c.address;
        EXPECT_EQ(read(file), c.text) << c.address;
        EXPECT_EQ(file.empty(), c.text.empty()) << c.address;
        EXPECT_EQ(fs::path(file).extension(), c.extension) << c.address;
        if (!file.empty())
            kept.insert(file);
        EXPECT_EQ(filesInCache(), kept.size()) << c.address;
    }
}

TEST_F(Download, ReplacesWhatItFetchedBefore)
{
    Str file = write("model.q3d", "old");
    const Str address = file;
    ASSERT_TRUE(downloadToCache(nullptr, file, "", file));
    write("model.q3d", "new");
    Str again;
    ASSERT_TRUE(downloadToCache(nullptr, address, "", again));
    EXPECT_EQ(again, file);
    EXPECT_EQ(read(file), "new");
    EXPECT_EQ(fs::status(fs::path(file).parent_path()).permissions(), fs::perms::owner_all);
}

TEST_F(Download, AsksAServerOnlyForWhatMayHaveChanged)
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
            return Found + header + version + "\"\r\n\r\n" + version;
        });
        const auto fetch = [&] {
            Str file;
            EXPECT_TRUE(downloadToCache(nullptr, server.address() + "/a.jpg", "", file));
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

TEST_F(Download, AsksEachTimeWhereTheServerWantsThat)
{
    int count = 0;
    Server server([&](const Str&) {
        return Found + "Cache-Control: private, no-cache\r\nETag: 1\r\n\r\n" + std::to_string(++count);
    });
    Str file;
    for (const char* text : {"1", "2"}) {
        EXPECT_TRUE(downloadToCache(nullptr, server.address() + "/a.jpg", "", file));
        EXPECT_EQ(read(file), text);
    }
}

TEST_F(Download, UsesTheCacheWhenTheServerIsGone)
{
    Str address, file;
    {
        Server server([](const Str&) { return Found + "\r\na"; });
        address = server.address();
        ASSERT_TRUE(downloadToCache(nullptr, address + "/a.jpg", "", file));
    }
    makeOld(file);
    file.clear();
    Client client;
    EXPECT_TRUE(downloadToCache(&client, address + "/a.jpg", "", file));
    EXPECT_EQ(read(file), "a");
    EXPECT_TRUE(client.isServerSilent); // whoever has more to fetch from there need not ask
    EXPECT_EQ(findInCache(address + "/a.jpg", ""), file);
    EXPECT_FALSE(downloadToCache(&client, address + "/b.jpg", "", file));
}

TEST_F(Download, LooksBehindTheBaseAddressExceptForProductFolders)
{
    std::vector<Str> paths;
    {
        Server server([&](const Str& path) {
            paths.push_back(path);
            return Found + "\r\nx";
        });
        Str file;
        for (const char* path :
             {"/models/a.jpg", "/x/zprops/folder/b.jpg", "/zprops/c.jpg", "/models\\d.jpg"})
            EXPECT_TRUE(downloadToCache(nullptr, server.address() + path, server.address() + "/base/", file));
    }
    EXPECT_THAT(paths, ElementsAre("/base/a.jpg", "/x/zprops/folder/b.jpg", "/base/c.jpg", "/base/d.jpg"));
}

TEST_F(Download, CanBeCancelledWhileTheServerIsSilent)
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
        Str file;
        EXPECT_FALSE(downloadToCache(&client, server.address() + "/a.jpg", "", file));
        EXPECT_EQ(server.requests(), 1);
        EXPECT_EQ(client.asked, askedAtCancel);
        EXPECT_EQ(client.told.back(), -1);
        EXPECT_EQ(filesInCache(), 0u);
    }
}

TEST_F(Download, EndsWhenTheFileIsTooLarge)
{
    Server server(
        [&](const Str&) { return Found + "Content-Length: 3000000000\r\n\r\nbegun" + Server::Silence; });
    constexpr int Patience = 500;
    Client client;
    client.cancelled = [&] { return client.asked == Patience; };
    Str file;
    EXPECT_FALSE(downloadToCache(&client, server.address() + "/a.jpg", "", file));
    EXPECT_LT(client.asked, Patience);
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
