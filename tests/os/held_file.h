// A file that whoever opens it has to wait for, as on a disk that does not answer, until this goes.
#pragma once

#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <csignal>
#include <string>

namespace qorin {

class HeldFile {
public:
    explicit HeldFile(const std::string& path) : descriptor_(::open(path.c_str(), O_RDONLY | O_CLOEXEC))
    {
        std::signal(SIGIO, SIG_IGN); // which tells that somebody waits, and would end the process
        EXPECT_EQ(::fcntl(descriptor_, F_SETLEASE, F_WRLCK), 0);
    }
    ~HeldFile() { ::close(descriptor_); }
    HeldFile(const HeldFile&) = delete;
    HeldFile& operator=(const HeldFile&) = delete;

private:
    const int descriptor_;
};

} // namespace qorin
