// A file under a name that nobody looks for, while it grows. It goes away again unless it is moved to its
// place, which is one step only within the same folder. So whoever opens the place finds a whole file.
#pragma once

#include <sys/stat.h>

#include <filesystem>
#include <string_view>

namespace qorin {

class TemporaryFile {
public:
    TemporaryFile(const std::filesystem::path& folder, mode_t permissions);
    ~TemporaryFile();
    TemporaryFile(const TemporaryFile&) = delete;
    TemporaryFile& operator=(const TemporaryFile&) = delete;

    bool isOpen() const { return descriptor_ >= 0; }

    // As far as it can: some file systems know neither, and only members may give a file to a group.
    void takePermissionsOf(const struct stat& other);

    // A text that stays with the file, beside its bytes. Not all file systems can keep one.
    void addNote(const char* name, std::string_view text);

    // These answer whether all went well.
    bool write(std::string_view bytes);
    bool flush(); // to the disk
    bool moveTo(const std::filesystem::path& place);

private:
    bool close();

    std::filesystem::path path_;
    int descriptor_ = -1;
    bool exists_ = false;
};

} // namespace qorin
