#include "os/files.h"
#include "os/temporary_file.h"
#include "tests/os/full_disk.h"

#include <gtest/gtest.h>
#include <sys/ptrace.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>

namespace qorin {
namespace {

namespace fs = std::filesystem;

class Files : public testing::Test {
protected:
    void SetUp() override
    {
        ASSERT_NE(::mkdtemp(folder_.data()), nullptr);
        old_ = path("old");
        ASSERT_TRUE(writeWholeFile(old_, "old"));
    }
    void TearDown() override { fs::remove_all(folder_); }

    Str path(const char* name) const { return folder_ + '/' + name; }
    Str contents(const Str& file) const { return readWholeFile(file, 1000000).value_or("(none)"); }
    auto countFiles() const
    {
        return std::distance(fs::directory_iterator(folder_), fs::directory_iterator());
    }

    Str folder_ = testing::TempDir() + "files_XXXXXX";
    Str old_; // a file that is there from the start
};

TEST_F(Files, AreReadUpToALimit)
{
    const Str bytes("a\0\r\n\xFF", 5);
    ASSERT_TRUE(writeWholeFile(path("new"), bytes));
    EXPECT_EQ(readWholeFile(path("new"), 5), bytes);
    EXPECT_EQ(readWholeFile(path("new"), 4), std::nullopt);
    EXPECT_EQ(readWholeFile(path("missing"), 5), std::nullopt);
    EXPECT_EQ(readWholeFile(folder_, 1000000), std::nullopt);
    ASSERT_TRUE(writeWholeFile(path("empty"), ""));
    EXPECT_EQ(readWholeFile(path("empty"), 0), "");
}

TEST_F(Files, ThatNeverEndAreNotTouched)
{
    const Str pipe = path("pipe");
    ASSERT_EQ(::mkfifo(pipe.c_str(), 0600), 0);
    EXPECT_EQ(readWholeFile(pipe, 5), std::nullopt);
    EXPECT_FALSE(isBase64File(pipe));
    EXPECT_FALSE(writeWholeFile(pipe, "x"));
    EXPECT_TRUE(fs::is_fifo(pipe));
    EXPECT_EQ(readWholeFile("/dev/zero", 5), std::nullopt);
}

TEST_F(Files, AreReplacedWithTheirPermissionsAndLinks)
{
    fs::permissions(old_, fs::perms(0604));
    fs::create_symlink("old", path("link"));
    EXPECT_TRUE(writeWholeFile(path("link"), "new"));
    EXPECT_EQ(contents(old_), "new");
    EXPECT_TRUE(fs::is_symlink(path("link")));
    EXPECT_EQ(fs::status(old_).permissions(), fs::perms(0604));
    EXPECT_EQ(countFiles(), 2);

    fs::remove(old_);
    EXPECT_TRUE(writeWholeFile(path("link"), "there again"));
    EXPECT_EQ(contents(old_), "there again");
    EXPECT_TRUE(fs::is_symlink(path("link")));
}

TEST_F(Files, StayAsTheyWereWhenWritingFails)
{
    const Str large(100000, 'x');
    {
        const FullDisk disk(5000);
        EXPECT_FALSE(writeWholeFile(old_, large));
        EXPECT_FALSE(writeWholeFile(path("new"), large));
    }
    EXPECT_FALSE(writeWholeFile(path("missing/new"), "x"));
    EXPECT_FALSE(writeWholeFile(folder_, "x"));
    EXPECT_FALSE(writeWholeFile("", "x"));
    EXPECT_EQ(contents(old_), "old");
    EXPECT_EQ(countFiles(), 1);
}

// Writes the file in a process of its own, and kills that at a system call: before it for an even stop, after
// it for an odd one. False when the process had ended by then.
bool dieWhileWriting(const Str& file, std::string_view bytes, int stop)
{
    const pid_t writer = ::fork();
    if (writer == 0) {
        if (::ptrace(PTRACE_TRACEME, 0, nullptr, nullptr) == 0) {
            ::raise(SIGSTOP);
            writeWholeFile(file, bytes);
        }
        ::_exit(0);
    }
    int status = 0;
    ::waitpid(writer, &status, 0);
    for (int i = 0; i <= stop && WIFSTOPPED(status); ++i) {
        ::ptrace(PTRACE_SYSCALL, writer, nullptr, nullptr);
        ::waitpid(writer, &status, 0);
    }
    if (!WIFSTOPPED(status))
        return false;
    ::kill(writer, SIGKILL);
    ::waitpid(writer, &status, 0);
    return true;
}

TEST_F(Files, AreOldOrNewWheneverTheWriterDies)
{
    const Str bytes(100000, 'x');
    bool isNew = false;
    int stop = 0;
    for (; dieWhileWriting(old_, bytes, stop); ++stop) {
        const Str found = contents(old_);
        isNew = isNew || found == bytes;
        ASSERT_EQ(found, isNew ? bytes : "old") << stop;
    }
    EXPECT_TRUE(isNew);
    EXPECT_GE(stop, 10) << "May this process be traced?";
    EXPECT_EQ(countFiles(), 1) << "What the killed ones have left goes with the next that writes";
}

TEST_F(Files, MayBeWrittenByTwoAtATime)
{
    TemporaryFile first(old_, 0600), second(old_, 0600);
    EXPECT_TRUE(first.write("first") && second.write("second"));
    EXPECT_TRUE(second.moveToPlace());
    EXPECT_EQ(contents(old_), "second");
    EXPECT_TRUE(first.moveToPlace());
    EXPECT_EQ(contents(old_), "first");
    EXPECT_EQ(countFiles(), 1);
}

TEST_F(Files, ThatAreReadOnlyAreNotReplaced)
{
    fs::permissions(old_, fs::perms(0444));
    fs::permissions(folder_, fs::perms(0777));
    const uid_t user = ::geteuid();
    constexpr uid_t Nobody = 65534; // root may write everything
    ASSERT_EQ(::seteuid(user == 0 ? Nobody : user), 0);
    const bool written = writeWholeFile(old_, "new");
    ASSERT_EQ(::seteuid(user), 0);
    EXPECT_FALSE(written);
    EXPECT_EQ(contents(old_), "old");
}

TEST_F(Files, AreCopiedToFreeNamesAndMovedToAny)
{
    ASSERT_TRUE(writeWholeFile(path("new"), "new"));
    EXPECT_FALSE(copyFile(path("new"), old_));
    EXPECT_EQ(contents(old_), "old");
    EXPECT_TRUE(copyFile(old_, path("copy")));
    EXPECT_EQ(contents(path("copy")), "old");
    EXPECT_FALSE(copyFile(path("missing"), path("other")));
    {
        const FullDisk disk(2);
        EXPECT_FALSE(copyFile(old_, path("half")));
    }
    EXPECT_FALSE(fileExists(path("half")));

    EXPECT_TRUE(moveFile(path("new"), old_));
    EXPECT_EQ(contents(old_), "new");
    EXPECT_FALSE(fileExists(path("new")));
    EXPECT_FALSE(moveFile(path("new"), old_));
    EXPECT_EQ(contents(old_), "new");
}

TEST_F(Files, MayHoldBase64)
{
    const struct {
        Str bytes;
        bool isBase64;
    } cases[] = {
        {"", true}, {"YQ==", true}, {Str(10000, 'A'), true}, {Str(10000, 'A') + '\n', false}, {"\xC3", false},
    };
    for (const auto& c : cases) {
        ASSERT_TRUE(writeWholeFile(old_, c.bytes));
        EXPECT_EQ(isBase64File(old_), c.isBase64) << c.bytes.size();
    }
    EXPECT_FALSE(isBase64File(path("missing")));
}

} // namespace
} // namespace qorin
