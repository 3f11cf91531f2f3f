#include "pictures/picture_room.h"

#include "os/memory.h"
#include "pictures/true_picture.h"

#include <algorithm>
#include <mutex>

namespace qorin {

namespace {

struct Memory {
    std::mutex mutex; // guards all of this
    std::int64_t coming = 0;
    std::int64_t known = 0; // room that was found, and that nobody has taken yet
};

// Never destroyed, since threads may read pictures until the process ends.
Memory& memory()
{
    static Memory& all = *new Memory;
    return all;
}

// A quarter stays free, but no more than the largest frames take, with all that they see and its shadows.
std::int64_t findRoomBeside(std::int64_t coming)
{
    constexpr std::int64_t ForFrames = std::int64_t{2} << 30;
    const auto free = static_cast<std::int64_t>(getFreeMemory());
    return free - std::min((free + getPicturesMemory()) / 4, ForFrames) - coming;
}

} // namespace

void PictureRoom::take(std::int64_t bytes)
{
    // To look for memory takes as long as to read many small pictures, so it is not done for each.
    constexpr std::int64_t ForSmallOnes = 16 << 20;
    Memory& all = memory();
    const std::lock_guard lock(all.mutex);
    if (all.known < bytes) {
        const std::int64_t room = findRoomBeside(all.coming);
        if (room < bytes)
            throw NoPictureRoom(bytes);
        all.known = std::min(room, bytes + ForSmallOnes);
    }
    all.known -= bytes;
    all.coming += bytes;
    bytes_ += bytes;
}

std::int64_t PictureRoom::find()
{
    Memory& all = memory();
    const std::lock_guard lock(all.mutex);
    return findRoomBeside(all.coming);
}

PictureRoom::~PictureRoom()
{
    Memory& all = memory();
    const std::lock_guard lock(all.mutex);
    all.coming -= bytes_;
}

} // namespace qorin
