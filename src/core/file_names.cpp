#include "core/file_names.h"

#include "core/addresses.h"
#include "core/encoding.h"
#include "core/folder_names.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>

namespace qorin {

namespace {

constexpr std::string_view Separators = "/\\";

bool exists(const Str& path) { return ::access(path.c_str(), F_OK) == 0; }

bool endsWithSeparator(std::string_view path)
{
    return !path.empty() && Separators.find(path.back()) != std::string_view::npos;
}

Str joined(std::string_view folder, std::string_view path)
{
    const bool needsSeparator = !folder.empty() && !path.empty() && !endsWithSeparator(folder);
    return Str(folder).append(needsSeparator ? "/" : "").append(path);
}

// A drive is one letter; anything longer before the colon is the scheme of an address.
bool beginsWithDrive(std::string_view path)
{
    return path.size() > 2 && isLetter(path[0]) && path[1] == ':' && endsWithSeparator(path.substr(0, 3));
}

// Goes down from folder to folder as long as there is one.
Str inRealSpelling(std::string_view path)
{
    Str real;
    while (!path.empty()) {
        const std::string_view name = before(path, '/');
        if (name.empty() || exists(Str(real).append(name)))
            real += name;
        else if (const Str other = entryInOtherCase(real, name); !other.empty())
            real += other;
        else
            break;
        path.remove_prefix(name.size());
        if (!path.empty()) {
            real += '/';
            path.remove_prefix(1);
        }
    }
    return real.append(path);
}

std::string_view folderAround(std::string_view address)
{
    while (address.ends_with('/') && address != serverOf(address) + '/')
        address.remove_suffix(1);
    return directoryOf(address);
}

// What a ".." takes back of the folder has gone before the name becomes a part of the address.
Str addressOf(std::string_view name, std::string_view folder)
{
    constexpr std::string_view Up = "../";
    Str way(name);
    replaceChar(way, '\\', '/');
    way = std::filesystem::path(way).lexically_normal().native();
    std::string_view below = way;
    for (; below.starts_with(Up); below.remove_prefix(Up.size()))
        folder = folderAround(folder);
    return joined(folder, escaped(below));
}

// Empty, too, for what no name can say, such as a query.
Str nameOfAddress(std::string_view address, std::string_view folder)
{
    Str place = inOneSpelling(Str(address)), start = inOneSpelling(Str(folder));
    if (!start.ends_with('/'))
        start += '/';
    if (!place.starts_with(start))
        return {};
    Str name = unescaped(place.substr(start.size()));
    return inOneSpelling(resolveStoredPath(name, start)) == place ? name : Str();
}

std::filesystem::path withoutLinks(const std::filesystem::path& path)
{
    std::error_code error;
    std::filesystem::path real = std::filesystem::weakly_canonical(path, error);
    return error ? path : real;
}

// One name for a file, from whichever folder somebody has gone up to it. Only behind a link does ".." lead
// elsewhere than the name tells.
Str withoutWaysUp(const Str& path)
{
    if (isAddress(path) || path.find("/../") == Str::npos)
        return path;
    const std::filesystem::path whole = path, plain = whole.lexically_normal();
    return isSameFile(path, plain.native()) ? plain : withoutLinks(whole.parent_path()) / whole.filename();
}

} // namespace

std::string_view directoryOf(std::string_view path)
{
    // An address may end with its server.
    return path.substr(0, std::max(withoutQuery(path).find_last_of(Separators) + 1, serverOf(path).size()));
}

std::string_view fileNameOf(std::string_view path)
{
    return withoutQuery(path).substr(directoryOf(path).size());
}

Str bareNameOf(std::string_view place)
{
    const std::string_view name = fileNameOf(place);
    return isAddress(place) ? Str(fileNameOf(unescaped(name))) : Str(name);
}

std::string_view extensionOf(std::string_view path)
{
    const std::string_view name = fileNameOf(path);
    const auto dot = name.rfind('.');
    return dot == std::string_view::npos ? std::string_view() : name.substr(dot + 1);
}

std::string_view stripExtension(std::string_view path)
{
    const auto dot = fileNameOf(path).rfind('.');
    return dot == std::string_view::npos ? path : path.substr(0, directoryOf(path).size() + dot);
}

bool hasExtension(std::string_view path, std::string_view extension)
{
    return equalsIgnoringCase(extensionOf(path), extension);
}

bool isAbsolutePath(std::string_view path)
{
    return path.starts_with('/') || beginsWithDrive(path) || isAddress(path);
}

Str resolveStoredPath(std::string_view path, std::string_view folder)
{
    if (isAddress(path))
        return Str(path);
    if (isAddress(folder) && !isAbsolutePath(path))
        return addressOf(path, folder);
    Str whole = isAbsolutePath(path) ? Str(path) : joined(folder, path);
    if (exists(whole)) // a backslash may also be a part of a name here
        return whole;
    replaceChar(whole, '\\', '/');
    if (beginsWithDrive(whole))
        whole.erase(0, 2);
    // Where stored names come from, a ".." only takes back what stands before it. It also keeps a hostile
    // name from going in and out of one folder a thousand times.
    return inRealSpelling(std::filesystem::path(whole).lexically_normal().native());
}

Str findNamedFile(std::string_view path, std::string_view folder)
{
    Str place = resolveStoredPath(path, folder);
    if (isAddress(place) || exists(place))
        return place;
    Str beside = resolveStoredPath(fileNameOf(path), folder);
    return isAddress(beside) || exists(beside) ? beside : place;
}

Str placeForNewFile(std::string_view name, Str found)
{
    const std::string_view file = fileNameOf(name);
    if (toUpperEverywhere(fileNameOf(found)) ==
        toUpperEverywhere(file)) // not when an address has it in another spelling
        found.replace(directoryOf(found).size(), Str::npos, file);
    return found;
}

Str absoluteStoredPath(std::string_view path, std::string_view folder)
{
    if (path.empty() || isAddress(path) || (isAbsolutePath(path) && exists(Str(path))))
        return Str(path);
    const Str found = findNamedFile(path, folder);
    const bool isAbsolute = isAbsolutePath(path) && found == resolveStoredPath(path);
    return isAbsolute ? Str(path) : withoutWaysUp(absolutePath(found));
}

Str absolutePath(const Str& path)
{
    std::error_code hasNoCurrentFolder;
    const std::filesystem::path absolute = std::filesystem::absolute(path, hasNoCurrentFolder);
    return hasNoCurrentFolder || isAddress(path) ? path : Str(absolute.native());
}

Str relativeStoredPath(std::string_view path, std::string_view folder)
{
    if (isAddress(path) || isAddress(folder))
        return isAddress(path) && isAddress(folder) ? nameOfAddress(path, folder) : Str();
    const std::filesystem::path file = absolutePath(resolveStoredPath(path)),
                                start = absolutePath(resolveStoredPath(folder)),
                                realFile = withoutLinks(file), realStart = withoutLinks(start);
    Str best;
    const auto stepsUp = [](const Str& way) { return way.find_first_not_of("./"); };
    const auto leadsToFile = [&](const Str& way) {
        const std::filesystem::path end = resolveStoredPath(way, realStart.native());
        return end.lexically_normal() == realFile || withoutLinks(end) == realFile; // the first needs no disk
    };
    for (const auto& [to, from] : {std::pair(file, start), {file, realStart}, {realFile, realStart}}) {
        Str way = to.lexically_normal().lexically_relative(from.lexically_normal()).native();
        if ((best.empty() || stepsUp(way) < stepsUp(best)) && leadsToFile(way))
            best = std::move(way);
    }
    return best;
}

bool leadsDown(std::string_view way) { return !way.empty() && !way.starts_with(".."); }

Str wayToStoredPath(std::string_view path, std::string_view folder, std::string_view otherFolder)
{
    const bool mayGoUp = path.find("..") != std::string_view::npos; // and down through a folder around it
    if (!isAbsolutePath(path) && !mayGoUp &&
        isSameFile(findNamedFile(path, folder), resolveStoredPath(path, otherFolder)))
        return Str(path);
    return relativeStoredPath(absoluteStoredPath(path, folder), otherFolder);
}

Str movedStoredPath(std::string_view path, std::string_view folder, std::string_view otherFolder)
{
    Str way = wayToStoredPath(path, folder, otherFolder);
    return leadsDown(way) ? way : absoluteStoredPath(path, folder);
}

bool isSameFile(const Str& one, const Str& other) { return SoughtFile(one).isAt(other); }

bool SoughtFile::isAt(const Str& path) const
{
    return path == path_ || (find(path_) && find(path) == find(path_));
}

const SoughtFile::Identity& SoughtFile::find(const Str& path) const
{
    const auto [known, isNew] = found_.try_emplace(path);
    struct stat file {};
    if (isNew && ::stat(path.c_str(), &file) == 0)
        known->second.emplace(file.st_dev, file.st_ino);
    return known->second;
}

Str addressToFetch(const Str& url, const Str& base)
{
    Str folder(withoutQuery(url));
    truncateAtLast(folder, '/');
    truncateAtLast(folder, '/');
    if (base.empty() || folder.ends_with("zprops"))
        return url;
    if (!isAddress(base))
        return base + bareNameOf(url);
    // A part of an address stays as it is, also the end of a query that names a file.
    return base + (isAddress(url) ? url.substr(url.find_last_of(Separators) + 1) : escaped(fileNameOf(url)));
}

} // namespace qorin
