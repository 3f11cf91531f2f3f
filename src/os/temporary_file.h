// What a file is to hold, under a name beside it that nobody looks for, while it grows. It goes away again
// unless it is moved to its place, which is one step only within the same folder. So whoever opens the place
// finds a whole file.
//
//     TemporaryFile file(place, 0666);
//     const bool isWritten = file.isOpen() && file.write(bytes) && file.moveToPlace();
//
// A process that is killed leaves its half of a file behind. The next one for the same place clears it away.
#pragma once

#include "core/str.h"

#include <sys/stat.h>

#include <filesystem>

namespace qorin {

class TemporaryFile {
public:
    TemporaryFile(std::filesystem::path place, mode_t permissions);
    ~TemporaryFile();
    TemporaryFile(const TemporaryFile&) = delete;
    TemporaryFile& operator=(const TemporaryFile&) = delete;

    bool isOpen() const { return descriptor_ >= 0; }

    // Where it is meanwhile, for whoever looks at it first. The name ends like that of the place.
    const Str& getPath() const { return path_.native(); }

    // As far as it can: some file systems know neither, and only members may give a file to a group.
    void takePermissionsOf(const struct stat& other);

    // A text that stays with the file, beside its bytes. Not all file systems can keep one.
    void addNote(const char* name, std::string_view text);

    // These answer whether all went well.
    bool write(std::string_view bytes);
    bool flush();       // to the disk
    bool moveToPlace(); // the last call

    // Whether a file is a temporary one by its name.
    static bool isTemporary(const std::filesystem::path& path);

    // Removes it, unless somebody still writes it.
    static void clearLeftover(const std::filesystem::path& path);

private:
    const std::filesystem::path place_;
    std::filesystem::path path_;
    int descriptor_ = -1;
};

} // namespace qorin
