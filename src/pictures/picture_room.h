// Room in memory for pictures out of files. A few bytes can stand for millions of pixels, and a small scene
// may name hundreds of such files. So whoever brings a picture into memory asks for room before it is
// decoded:
//
//     PictureRoom room;                                      // until the picture is there
//     room.take(PictureRoom::bytesFor({4096, 4096}));        // throws where there is none
//
// All pictures together leave free what everything else in the process and in the machine needs.
#pragma once

#include "core/exceptions.h"
#include "pictures/picture_geometry.h"

#include <cstdint>

namespace qorin {

// The picture can come later: when others have gone, or when another program has ended.
struct NoPictureRoom : Exception {
    explicit NoPictureRoom(std::int64_t wanted)
        : Exception("There is no memory for it beside the other pictures"),
          bytes(wanted)
    {
    }
    const std::int64_t bytes;
};

class PictureRoom {
public:
    PictureRoom() = default;
    ~PictureRoom();
    PictureRoom(const PictureRoom&) = delete;
    PictureRoom& operator=(const PictureRoom&) = delete;

    // Also for what only reading it needs. From any thread.
    void take(std::int64_t bytes);

    // How many there are to take.
    static std::int64_t find();

    // What a picture keeps, with its smaller copies.
    static std::int64_t bytesFor(PictureSize size) { return size.pixels() * 9 / 2; }

private:
    std::int64_t bytes_ = 0;
};

} // namespace qorin
