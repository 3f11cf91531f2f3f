// The parts of a file's name, and where a stored name lies on this system.
//
// Scenes name their pictures and models as the machine did on which they were made: with backslashes, a drive
// letter and any letter case. Such names stay as they are in the scene; resolveStoredPath finds the file
// when it is to be opened. The other functions only look at the text, take "/" and "\" alike, and answer a
// part of it.
//
// A scene may also lie at an address, which names its files in its own way: "Nr #5.png" is
// http://server/Nr%20%235.png there. Each function that goes from one to the other takes care of it.
#pragma once

#include "core/str.h"

#include <cstdint>
#include <optional>
#include <unordered_map>
#include <utility>

namespace qorin {

// Up to the last separator, which belongs to it; empty when there is none.
std::string_view directoryOf(std::string_view path);
std::string_view fileNameOf(std::string_view path);

// What the file is called, also where an address says it with escapes.
Str bareNameOf(std::string_view place);

// What follows the file name's last dot. A dot in a folder's name begins no extension.
std::string_view extensionOf(std::string_view path);
[[nodiscard]] std::string_view stripExtension(std::string_view path);

// The extension is given without its dot; letter case does not count.
bool hasExtension(std::string_view path, std::string_view extension);

// Whether the path needs no folder to start from: it begins with "/" or names a drive, or is an address.
bool isAbsolutePath(std::string_view path);

// The path on this system, and an address as it is. A relative path is taken from the folder, which may be an
// address too, and then gives one; the drive of an absolute one is left out. Folders and files that differ in
// letter case only are found. What does not exist keeps its spelling, so that a new file lands in the folder
// that is there.
Str resolveStoredPath(std::string_view path, std::string_view folder = {});

// The same for a file that a scene in the folder names. One that has gone, as have the folders of the machine
// on which the scene was made, may lie beside the scene: people send both together.
Str findNamedFile(std::string_view path, std::string_view folder);

// Where a file of this name is to be written, when that was `found` for it. Another one whose name differs in
// letter case only is somebody else's here, and must not be replaced.
Str placeForNewFile(std::string_view name, Str found);

// The name by which a stored path finds the same file from any other folder. Two that lead to one file get
// one name.
Str absoluteStoredPath(std::string_view path, std::string_view folder);

// A path of this system from the root on, where it starts from the current folder of the program. Nothing is
// looked for, so it serves for files that are yet to be written.
Str absolutePath(const Str& path);

// The way from the folder to an absolute path, also up through the folders around both. Empty where there is
// none, or only one that leads up at a server. Links may lead to both: it is the way from where the folder
// really is, and the shortest one, since any folder on it may get another name.
Str relativeStoredPath(std::string_view path, std::string_view folder);

// The same way to what a stored path finds from one folder, beginning in another one. The path stays as it is
// where that will do.
Str wayToStoredPath(std::string_view path, std::string_view folder, std::string_view otherFolder);

// Whether such a way stays in its folder.
bool leadsDown(std::string_view way);

// The name by which a stored path finds the same file from one other folder. It stays as it is where that
// will do, and tells no folder around the other one for what lies in there, since folders are moved with all
// that is in them.
Str movedStoredPath(std::string_view path, std::string_view folder, std::string_view otherFolder);

// Whether two paths of this system lead to one file. Where there is none, they have to be equal.
bool isSameFile(const Str& one, const Str& other);

// The same for one path and many others. A slow disk is asked for each only once, and for none where there is
// no file yet.
class SoughtFile {
public:
    SoughtFile(Str path) : path_(std::move(path)) {}

    bool isAt(const Str& path) const;

private:
    using Identity = std::optional<std::pair<std::uint64_t, std::uint64_t>>; // none without a file
    const Identity& find(const Str& path) const;

    const Str path_;
    mutable std::unordered_map<Str, Identity> found_;
};

// With a base address, the file is looked for under its bare name behind that base, unless it lies in a
// folder directly below one called "zprops".
Str addressToFetch(const Str& url, const Str& base);

} // namespace qorin
