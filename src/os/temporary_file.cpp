#include "os/temporary_file.h"

#include "core/numbers.h"
#include "os/file_size_signal.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <cerrno>
#include <functional>
#include <utility>

namespace qorin {

namespace {

namespace fs = std::filesystem;

constexpr std::string_view Prefix = ".qorin-";

// The writer of a file holds a lock on it until it has its place. So a file without one was left behind. It
// may have gone, or have got its place, while somebody waited for the lock.
bool isStillAt(const fs::path& path, int descriptor)
{
    struct stat own {};
    struct stat there {};
    return ::fstat(descriptor, &own) == 0 && ::lstat(path.c_str(), &there) == 0 &&
           own.st_ino == there.st_ino && own.st_dev == there.st_dev;
}

} // namespace

TemporaryFile::TemporaryFile(fs::path place, mode_t permissions) : place_(std::move(place))
{
    const std::size_t hash = std::hash<Str>{}(place_.filename().string()); // the name itself may be too long
    const Str name = Str(Prefix) + intToHexText(static_cast<std::uint32_t>(hash)) + '-',
              extension = place_.extension().native().substr(0, 20);
    for (int number = 1; !isOpen(); ++number) {
        path_ = place_.parent_path() / (name + intToText(number) + extension);
        clearLeftover(path_);
        descriptor_ = ::open(path_.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, permissions);
        if (!isOpen() && errno == EEXIST) // somebody else writes it
            continue;
        if (!isOpen())
            return;
        ::flock(descriptor_, LOCK_EX);      // where there are no locks, there is nobody who clears up either
        if (!isStillAt(path_, descriptor_)) // somebody has taken it for a leftover
            ::close(std::exchange(descriptor_, -1));
    }
}

TemporaryFile::~TemporaryFile()
{
    if (!isOpen())
        return;
    ::unlink(path_.c_str());
    ::close(descriptor_);
}

bool TemporaryFile::isTemporary(const fs::path& path) { return path.filename().string().starts_with(Prefix); }

void TemporaryFile::clearLeftover(const fs::path& path)
{
    const int descriptor = ::open(path.c_str(), O_WRONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
    if (descriptor < 0)
        return;
    if (::flock(descriptor, LOCK_EX | LOCK_NB) == 0 && isStillAt(path, descriptor))
        ::unlink(path.c_str());
    ::close(descriptor);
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
    const NoFileSizeSignal failsInstead;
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

bool TemporaryFile::moveToPlace()
{
    // Some file systems tell only when a file is closed that they are full. Another descriptor keeps the
    // lock.
    const int lock = ::fcntl(descriptor_, F_DUPFD_CLOEXEC, 0);
    const bool isMoved =
        ::close(std::exchange(descriptor_, -1)) == 0 && ::rename(path_.c_str(), place_.c_str()) == 0;
    if (!isMoved)
        ::unlink(path_.c_str());
    ::close(lock);
    return isMoved;
}

} // namespace qorin
