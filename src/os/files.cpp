#include "os/files.h"

#include "core/base64.h"
#include "os/file_size_signal.h"
#include "os/temporary_file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <array>
#include <filesystem>
#include <fstream>

namespace qorin {

namespace fs = std::filesystem;

namespace {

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

bool canReadFile(std::string_view path) { return openOrdinaryFile(path).is_open(); }

bool canWriteInto(const Str& folder)
{
    std::error_code error;
    return fs::is_directory(folder, error) && access(folder.c_str(), W_OK | X_OK) == 0;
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

Str readStart(std::string_view path, std::size_t count)
{
    std::ifstream file = openOrdinaryFile(path);
    Str bytes(count, '\0');
    file.read(bytes.data(), static_cast<std::streamsize>(count));
    bytes.resize(static_cast<std::size_t>(file.gcount()));
    return bytes;
}

bool writeWholeFile(std::string_view path, std::string_view bytes)
{
    std::error_code missing;
    fs::path place = fs::canonical(path, missing);
    if (missing) // a link may lead to a folder that is away for the moment
        place = fs::is_symlink(path, missing) ? fs::path(path).parent_path() / fs::read_symlink(path, missing)
                                              : fs::path(path);

    struct stat existing {};
    const bool replaces = ::stat(place.c_str(), &existing) == 0;
    if (replaces &&
        (!S_ISREG(existing.st_mode) || ::faccessat(AT_FDCWD, place.c_str(), W_OK, AT_EACCESS) != 0))
        return false;

    // What replaces a private file must not be readable for a moment either.
    TemporaryFile file(place, replaces ? 0600 : 0666);
    if (!file.isOpen())
        return false;
    if (replaces)
        file.takePermissionsOf(existing);
    // The bytes reach the disk first; else the new name could outlive a power cut, and they not.
    return file.write(bytes) && file.flush() && file.moveToPlace();
}

bool copyFile(std::string_view from, std::string_view to)
{
    if (fileExists(to))
        return false;
    const NoFileSizeSignal failsInstead;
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
