// The file of a model as a thread has read it, until the host's thread makes a model of it.
//
//     FetchedFile file;
//     file.read("/cache/chair.qmo", true);              // on any thread
//     if (file.load("/cache/chair.qmo"))                // where the model is made
//         model = makeModel(file.getBytes());
#pragma once

#include "core/str.h"

#include <memory>
#include <optional>

namespace qorin {

class FetchedFile {
public:
    // What a server has sent may be a page that asks for a login: then this throws, and has nothing. It also
    // throws for half a model, but keeps that, since it is better than nothing. So the cache keeps what it
    // had, which is read next.
    void read(const Str& path, bool isFromServer);

    // What had no room in memory is read now. False when there is no such file.
    bool load(const Str& path);

    const Str& getBytes() const { return *bytes_; }

private:
    std::optional<Str> bytes_;
    std::shared_ptr<void> room_; // for them
};

} // namespace qorin
