// What the user's cache has of a file from a server, and where that lies.
//
//     const CachedFile known(address, "/models/chair.qmo");
//     if (known.isFresh())
//         return known.getName();
//
// The cache notes with each file where it came from, and how to ask the server whether there is another one
// by now. On file systems that keep no such notes, every file is fetched each time.
#pragma once

#include "core/str.h"

#include <optional>

namespace qorin {

class TemporaryFile;

class CachedFile {
public:
    // The path says how the name is to end. Throws when the user has no cache.
    CachedFile(const Str& address, std::string_view path);

    // Where the file lies, or will. The same address always gets the same name, so that the cache holds each
    // file once.
    const Str& getName() const { return name_; }

    // Whether it has come from this address before, and may be used again.
    bool exists() const { return exists_; }

    // Whether the server was asked for it a moment ago. The next drop of a product need not ask again.
    bool isFresh() const;

    // The line in a request by which the server sends only a file that has changed. Empty when it has not
    // said how to tell.
    const Str& getCondition() const { return condition_; }

    // The server has no other one. Throws when the cache has let it go meanwhile.
    void confirm() const;

    // Puts what has been downloaded for this name in its place, with the condition for the next request.
    // Without one it is not used again. Throws when the cache cannot be written.
    void replace(TemporaryFile& file, const std::optional<Str>& nextCondition) const;

private:
    Str name_;
    const Str origin_; // the address, without a user's name and password
    Str condition_;
    bool exists_ = false;
};

} // namespace qorin
