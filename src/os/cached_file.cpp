#include "os/cached_file.h"

#include "core/file_names.h"
#include "core/numbers.h"
#include "os/cache_limit.h"
#include "os/temporary_file.h"

#include <sys/xattr.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <iterator>
#include <stdexcept>

namespace qorin {

namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

// Long enough for products that are dropped one after the other, and for the models of one scene. Somebody
// who has put a new file on the server sees it soon.
constexpr auto Fresh = 10s;

constexpr const char* Note = "user.qorin3dsharp.origin";
constexpr std::string_view AskEachTime = "ask each time";

// Readers choose by the extension, which comes from outside: only letters and digits of it are safe in a
// name.
Str cacheName(const Str& address, std::string_view path)
{
    const std::uint64_t hash = std::hash<Str>{}(address);
    Str name = intToHexText(static_cast<std::uint32_t>(hash >> 32)) +
               intToHexText(static_cast<std::uint32_t>(hash)) + ".";
    const std::string_view extension = extensionOf(path);
    std::copy_if(extension.begin(), extension.end(), std::back_inserter(name), isLetterOrDigit);
    trimTrailing(name, '.');
    return name;
}

Str readNote(const Str& file)
{
    std::array<char, 4096> note;
    const ssize_t size = ::getxattr(file.c_str(), Note, note.data(), note.size());
    return size > 0 ? Str(note.data(), static_cast<std::size_t>(size)) : Str();
}

} // namespace

// Two addresses may get one name, by chance or because a server has chosen its own for that. So the note
// tells the address as well, in its first line.
CachedFile::CachedFile(const Str& address, std::string_view path)
    : name_(cacheFolder() / cacheName(address, path)),
      origin_(address + '\n')
{
    const Str note = readNote(name_);
    exists_ = note.starts_with(origin_);
    if (!exists_)
        return;
    std::string_view rules = std::string_view(note).substr(origin_.size());
    rules_.condition = cutAt(rules, '\n');
    rules_.place = cutAt(rules, '\n');
    rules_.asksEachTime = rules == AskEachTime;
}

bool CachedFile::isFresh() const
{
    std::error_code isMissing;
    const auto age = fs::file_time_type::clock::now() - fs::last_write_time(name_, isMissing);
    return exists_ && !rules_.asksEachTime && !isMissing && age >= 0s && age < Fresh;
}

void CachedFile::confirm() const { fs::last_write_time(name_, fs::file_time_type::clock::now()); }

void CachedFile::replace(TemporaryFile& file, const CacheRules& rules) const
{
    if (rules.mayKeep)
        file.addNote(Note, origin_ + rules.condition + '\n' + rules.place + '\n' +
                               Str(rules.asksEachTime ? AskEachTime : ""));
    // A name that outlived a power cut without its bytes would count as unchanged ever after.
    const bool isSafe = !rules.mayKeep || file.flush();
    if (!isSafe || !file.moveToPlace())
        throw std::runtime_error("The cache cannot be written");
    CacheUse::noteComing(fs::file_size(name_));
}

} // namespace qorin
