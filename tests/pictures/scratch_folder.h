// A folder for the files of one test; it goes with the test.
#pragma once

#include "core/str.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

namespace qorin {

class ScratchFolder {
public:
    ScratchFolder()
    {
        EXPECT_NE(::mkdtemp(path_.data()), nullptr);
        path_ += "/";
    }
    ~ScratchFolder()
    {
        std::error_code failure; // what an abandoned download takes away itself, meanwhile
        std::filesystem::remove_all(path_, failure);
    }
    ScratchFolder(const ScratchFolder&) = delete;

    const Str& path() const { return path_; }
    Str operator/(const char* name) const { return path_ + name; }

private:
    Str path_ = testing::TempDir() + "pictures_XXXXXX";
};

} // namespace qorin
