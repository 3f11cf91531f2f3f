// Work on the rows of a picture, shared among all workers.
#pragma once

#include "core/exceptions.h"
#include "os/job_queue.h"

#include <algorithm>
#include <cstdint>

namespace qorin {

// Calls work(first, end) for strips of rows that make up 0 to `rows`, several at a time. A strip stands for
// some 65,000 pixels: enough to be worth a job, and few enough to share the work evenly.
template <class Work>
void forEachStrip(int rows, std::int64_t pixels, const Work& work)
{
    constexpr std::int64_t StripPixels = 1 << 16;
    const int height = static_cast<int>(std::clamp<std::int64_t>(
        StripPixels * rows / std::max<std::int64_t>(pixels, 1), 1, std::max(rows, 1)));
    const int strips = (rows + height - 1) / height;
    const auto run = [&](int strip, int) { work(strip * height, std::min((strip + 1) * height, rows)); };
    if (strips == 1)
        run(0, 0);
    else if (!JobQueue::forEach(strips, run))
        throw Exception("A picture could not be worked on");
}

} // namespace qorin
