#include "os/temporary_file.h"

#include "core/numbers.h"

#include <fcntl.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <utility>

namespace qorin {

TemporaryFile::TemporaryFile(const std::filesystem::path& folder, mode_t permissions)
{
    static std::atomic<unsigned> count;
    do {
        path_ = folder / (".qorin-" + intToText(::getpid()) + '-' + intToText(++count));
        descriptor_ = ::open(path_.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, permissions);
    } while (descriptor_ < 0 && errno == EEXIST);
    exists_ = descriptor_ >= 0;
}

TemporaryFile::~TemporaryFile()
{
    close();
    if (exists_)
        ::unlink(path_.c_str());
}

void TemporaryFile::takePermissionsOf(const struct stat& other)
{
    [[maybe_unused]] const int refused = ::fchown(descriptor_, static_cast<uid_t>(-1), other.st_gid);
    ::fchmod(descriptor_, other.st_mode & 0777);
}

void TemporaryFile::addNote(const char* name, std::string_view text)
{
    [[maybe_unused]] const int refused = ::fsetxattr(descriptor_, name, text.data(), text.size(), 0);
}

bool TemporaryFile::write(std::string_view bytes)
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

bool TemporaryFile::flush() { return ::fsync(descriptor_) == 0; }

bool TemporaryFile::moveTo(const std::filesystem::path& place)
{
    if (!close() || ::rename(path_.c_str(), place.c_str()) != 0)
        return false;
    exists_ = false;
    return true;
}

// Some file systems tell only here that they are full.
bool TemporaryFile::close() { return !isOpen() || ::close(std::exchange(descriptor_, -1)) == 0; }

} // namespace qorin
