#include "os/background_download.h"
#include "os/download.h"
#include "os/files.h"
#include "tests/os/flag.h"
#include "tests/os/local_server.h"
#include "tests/os/no_more_threads.h"
#include "tests/pictures/scratch_folder.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <deque>
#include <stdexcept>

namespace qorin {
namespace {

using namespace std::chrono_literals;

class BackgroundDownloads : public testing::Test {
protected:
    BackgroundDownloads()
    {
        static const ScratchFolder folder; // goes even where the process ends within a test
        ::setenv("XDG_CACHE_HOME", folder.path().c_str(), 1);
    }

    static Download wait(BackgroundDownload& download)
    {
        for (int i = 0; i < 20'000; ++i, std::this_thread::sleep_for(1ms))
            if (auto result = download.take())
                return *result;
        ADD_FAILURE() << "Nothing has come";
        return {};
    }

    static constexpr const char* Found = "HTTP/1.1 200 OK\r\n\r\nfound";
};

TEST_F(BackgroundDownloads, PassASlowDisk)
{
    const ScratchFolder slow;
    ASSERT_TRUE(writeWholeFile(slow / "picture", "white"));
    Flag mayRead;
    std::deque<BackgroundDownload> pictures;
    for (int i = 0; i < 20; ++i)
        pictures.emplace_back(slow / "picture", BackgroundDownload::AtTheEnd,
                              [&](const Str&) { mayRead.waitFor(30s); });
    BackgroundDownload other("/proc/version", BackgroundDownload::InFront);
    EXPECT_EQ(wait(other).file, "/proc/version");
    mayRead.raise();
    for (BackgroundDownload& picture : pictures)
        wait(picture);
}

TEST_F(BackgroundDownloads, DoWithTheCacheWhereTheServerHasGone)
{
    Str address;
    {
        const Server server([](const Str&) { return Str(Found); });
        address = server.address() + "/";
        EXPECT_NE(downloadToCache(address + "7").file, "");
    }
    std::deque<BackgroundDownload> downloads;
    for (int i = 0; i < 20; ++i)
        downloads.emplace_back(address + std::to_string(i));
    for (int i = 0; i < 20; ++i) {
        const Download done = wait(downloads[static_cast<std::size_t>(i)]);
        EXPECT_EQ(done.file.empty(), i != 7);
        EXPECT_TRUE(done.obstacle == Obstacle::NoServer || i == 7) << i; // which has come a moment ago
    }
}

TEST_F(BackgroundDownloads, FailAlone)
{
    std::atomic<int> brokenOff = 0;
    const Server server([&](const Str& path) -> Str {
        const bool isBad = path == "/0" || path == "/8" || (path == "/9" && ++brokenOff == 1);
        return isBad ? "" : Found;
    });
    std::deque<BackgroundDownload> downloads;
    for (int i = 0; i < 20; ++i)
        downloads.emplace_back(server.address() + "/" + std::to_string(i));
    for (int i = 0; i < 20; ++i) {
        const Download done = wait(downloads[static_cast<std::size_t>(i)]);
        EXPECT_EQ(done.file.empty(), i == 0 || i == 8) << i;
        EXPECT_EQ(done.failure.empty(), i != 0 && i != 8) << i;
    }
    EXPECT_EQ(server.requests(), 23); // what has been broken off was asked for once more
}

TEST_F(BackgroundDownloads, WorkOnTheFileBeforeItCounts)
{
    Server server([](const Str&) { return Str(Found); });
    Str content;
    BackgroundDownload good(server.address() + "/good", BackgroundDownload::AtTheEnd,
                            [&](const Str& file) { content = readWholeFile(file, 100).value(); });
    EXPECT_NE(wait(good).file, "");
    EXPECT_EQ(content, "found");
    BackgroundDownload bad(server.address() + "/bad", BackgroundDownload::AtTheEnd,
                           [](const Str&) { throw std::runtime_error("no paper"); });
    const auto result = wait(bad);
    EXPECT_EQ(result.file, "");
    EXPECT_EQ(result.failure, "no paper");
}

TEST_F(BackgroundDownloads, AreNotHeldUpByOneThatStalls)
{
    Server server([](const Str& path) -> Str {
        if (path == "/missing")
            return "HTTP/1.1 404 Not Found\r\n\r\n";
        return path == "/stalled"
                   ? "HTTP/1.1 200 OK\r\nContent-Length: 9\r\n\r\nhalf" + Str(1, Server::Silence)
                   : Found;
    });
    BackgroundDownload stalled(server.address() + "/stalled"), missing(server.address() + "/missing"),
        found(server.address() + "/found");
    EXPECT_NE(wait(missing).failure, "");
    EXPECT_EQ(readWholeFile(wait(found).file, 100), "found");
    EXPECT_FALSE(found.take());
    EXPECT_FALSE(stalled.take());
}

TEST_F(BackgroundDownloads, LetOneOvertakeThatTheUserWaitsFor)
{
    Flag allAreWaiting;
    Server server([&](const Str& path) {
        allAreWaiting.wait();
        return path == "/picture" ? Str(1, Server::Silence) : Str(Found);
    });
    const BackgroundDownload first(server.address() + "/first");
    std::deque<BackgroundDownload> pictures;
    for (int i = 0; i < 20; ++i)
        pictures.emplace_back(server.address() + "/picture");
    BackgroundDownload model(server.address() + "/model", BackgroundDownload::InFront);
    allAreWaiting.raise();
    EXPECT_NE(wait(model).file, "");
}

// The server below only goes when the other side of its connections has gone.
TEST_F(BackgroundDownloads, EndWhenNobodyWantsThemAnyMore)
{
    Server server([](const Str& path) { return path == "/wanted" ? Str(Found) : Str(1, Server::Silence); });
    std::optional<BackgroundDownload> unwanted(std::in_place, server.address() + "/unwanted"),
        waiting(std::in_place, server.address() + "/waiting");
    BackgroundDownload wanted(server.address() + "/wanted");
    while (server.requests() == 0)
        std::this_thread::sleep_for(1ms);
    waiting.reset();
    unwanted.reset();
    EXPECT_NE(wait(wanted).file, "");
    EXPECT_EQ(server.requests(), 2);
}

// In a process of its own, which has no threads from the other tests.
TEST_F(BackgroundDownloads, DoWithTheCacheWhereNoThreadCanStart)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto fetchWithoutThreads = [] {
        static Server server([](const Str&) { return Str(Found); }); // ends with the process
        const Str file = downloadToCache(server.address() + "/known").file;
        forbidMoreThreads();
        BackgroundDownload known(server.address() + "/known"), missing(server.address() + "/missing");
        const auto found = known.take(), failed = missing.take();
        const bool isRight = found && found->file == file && failed && failed->file.empty();
        std::fputs(failed ? failed->failure.c_str() : "Nothing has come", stderr);
        std::exit(isRight ? 7 : 1);
    };
    EXPECT_EXIT(fetchWithoutThreads(), testing::ExitedWithCode(7), "No thread");
}

// A host may do so with players alive. What transfers stand on is taken down then, under threads that use it.
TEST_F(BackgroundDownloads, LetTheProcessEnd)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto endMeanwhile = [] {
        static Server server([](const Str&) { return Str(1, Server::Silence); }); // goes after the download
        const BackgroundDownload download(server.address() + "/a.png");
        while (server.requests() == 0)
            std::this_thread::sleep_for(1ms);
        std::exit(7);
    };
    EXPECT_EXIT(endMeanwhile(), testing::ExitedWithCode(7), "");
}

} // namespace
} // namespace qorin
