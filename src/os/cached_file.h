// What the user's cache has of a file from a server, and where that lies.
//
//     const CachedFile known(address, "/models/chair.qmo");
//     if (known.isFresh())
//         return known.getName();
//
// The cache notes with each file where it came from, and what its server has said of it. On file systems that
// keep no such notes, every file is fetched each time.
#pragma once

#include "core/str.h"

namespace qorin {

class TemporaryFile;

// What a server says of a file for the next time.
struct CacheRules {
    bool mayKeep = true;
    bool asksEachTime = false; // also when it has been asked a moment ago

    // The line in a request by which the server sends only a file that has changed. Empty when it has not
    // said how to tell.
    Str condition;

    // To where it has sent us for the file and its neighbours. Empty in most.
    Str place;
};

class CachedFile {
public:
    // The address tells no login: what somebody was allowed to see, he sees without the server, too. The path
    // says how the name is to end. Throws when the user has no cache.
    CachedFile(const Str& address, std::string_view path);

    // Where the file lies, or will. The same address always gets the same name, so that the cache holds each
    // file once.
    const Str& getName() const { return name_; }

    // Whether it has come from this address before, and may be used again.
    bool exists() const { return exists_; }

    // Whether the server was asked for it a moment ago. The next drop of a product need not ask again.
    bool isFresh() const;

    const CacheRules& getRules() const { return rules_; }

    // The server has no other one. Throws when the cache has let it go meanwhile.
    void confirm() const;

    // Puts what has been downloaded for this name in its place. Throws when the cache cannot be written.
    void replace(TemporaryFile& file, const CacheRules& rules) const;

private:
    Str name_;
    const Str origin_;
    CacheRules rules_;
    bool exists_ = false;
};

} // namespace qorin
