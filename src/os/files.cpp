#include "os/files.h"

#include "core/base64.h"
#include "core/numbers.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <array>
#include <atomic>
#include <cerrno>
#include <filesystem>
#include <fstream>
#include <utility>

namespace qorin {

namespace fs = std::filesystem;

namespace {

// A file under a name that nobody looks for. It goes away again unless it is moved to its place, which is one
// step only within the same folder.
class TemporaryFile {
public:
    TemporaryFile(const fs::path& folder, mode_t permissions)
    {
        static std::atomic<unsigned> count;
        do {
            path_ = folder / (".qorin-" + intToText(::getpid()) + '-' + intToText(++count));
            descriptor_ = ::open(path_.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, permissions);
        } while (descriptor_ < 0 && errno == EEXIST);
        exists_ = descriptor_ >= 0;
    }
    ~TemporaryFile()
    {
        close();
        if (exists_)
            ::unlink(path_.c_str());
    }
    TemporaryFile(const TemporaryFile&) = delete;
    TemporaryFile& operator=(const TemporaryFile&) = delete;

    bool isOpen() const { return descriptor_ >= 0; }

    // As far as it can: some file systems know neither, and only members may give a file to a group.
    void takePermissionsOf(const struct stat& other)
    {
        [[maybe_unused]] const int refused = ::fchown(descriptor_, static_cast<uid_t>(-1), other.st_gid);
        ::fchmod(descriptor_, other.st_mode & 0777);
    }

    bool write(std::string_view bytes)
    {
        while (!bytes.empty()) {
            const ssize_t count = ::write(descriptor_, bytes.data(), bytes.size());
            if (count > 0)
                bytes.remove_prefix(static_cast<std::size_t>(count));
            else if (count == 0 || errno != EINTR)
                return false;
        }
        return true;
    }

    // The bytes reach the disk first; else the new name could outlive a power cut, and they not.
    bool moveTo(const fs::path& place)
    {
        if (::fsync(descriptor_) != 0 || !close() || ::rename(path_.c_str(), place.c_str()) != 0)
            return false;
        exists_ = false;
        return true;
    }

private:
    // Some file systems tell only here that they are full.
    bool close() { return !isOpen() || ::close(std::exchange(descriptor_, -1)) == 0; }

    fs::path path_;
    int descriptor_ = -1;
    bool exists_ = false;
};

std::ifstream openOrdinaryFile(const fs::path& path)
{
    std::error_code error;
    return fs::is_regular_file(path, error) ? std::ifstream(path, std::ios::binary) : std::ifstream();
}

} // namespace

bool fileExists(std::string_view path)
{
    std::error_code error;
    return fs::exists(path, error);
}

std::optional<Str> readWholeFile(std::string_view path, std::size_t limit)
{
    std::ifstream file = openOrdinaryFile(path);
    std::error_code error;
    const std::uintmax_t size = fs::file_size(path, error);
    if (!file.is_open() || error || size > limit)
        return std::nullopt;
    Str bytes(size, '\0');
    if (!file.read(bytes.data(), static_cast<std::streamsize>(size)))
        return std::nullopt;
    return bytes;
}

bool writeWholeFile(std::string_view path, std::string_view bytes)
{
    std::error_code missing;
    fs::path place = fs::canonical(path, missing);
    if (missing)
        place = path;

    struct stat existing {};
    const bool replaces = ::stat(place.c_str(), &existing) == 0;
    if (replaces &&
        (!S_ISREG(existing.st_mode) || ::faccessat(AT_FDCWD, place.c_str(), W_OK, AT_EACCESS) != 0))
        return false;

    // What replaces a private file must not be readable for a moment either.
    TemporaryFile file(place.parent_path(), replaces ? 0600 : 0666);
    if (!file.isOpen())
        return false;
    if (replaces)
        file.takePermissionsOf(existing);
    return file.write(bytes) && file.moveTo(place);
}

bool copyFile(std::string_view from, std::string_view to)
{
    if (fileExists(to))
        return false;
    std::error_code error;
    if (fs::copy_file(from, to, error))
        return true;
    std::error_code ignored;
    if (error != std::errc::file_exists) // somebody else's, made this moment
        fs::remove(to, ignored);
    return false;
}

bool moveFile(std::string_view from, std::string_view to)
{
    std::error_code error;
    fs::rename(from, to, error);
    return !error;
}

bool isBase64File(std::string_view path)
{
    std::ifstream file = openOrdinaryFile(path);
    if (!file.is_open())
        return false;
    std::array<char, 4096> block;
    do {
        file.read(block.data(), block.size());
        if (!isBase64({block.data(), static_cast<std::size_t>(file.gcount())}))
            return false;
    } while (file);
    return file.eof();
}

} // namespace qorin
