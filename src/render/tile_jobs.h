// The tiles of frames, as jobs for all workers: a few tiles side by side in each.
//
// A frame takes its time where the one before did. What takes long comes first, so that no worker begins with
// it when the others are done. Tiles for which there was no time stay as they are, and come first in the next
// frame.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

namespace qorin {

struct FrameData;

class TileJobs {
public:
    TileJobs();
    ~TileJobs();

    // A new frame. One that goes on draws only the tiles for which the last one had no time.
    void begin(bool goesOn);

    // Whether those take longer than a step, all of them.
    bool areSlow() const;

    // So many milliseconds long, which the frame's limit counts. Each eye is drawn by itself.
    void draw(const FrameData& frame, double time);

    // Whether it is worth while to go on with what is missing: some cannot be drawn in the time at all.
    bool isAnyMissing() const;

    // Whether the tiles have more to show than there is memory for.
    bool isMemoryFull() const;

    // The picture is another one.
    void forgetColors() { colors_.clear(); }

    // Until the next frame.
    void releaseMemory();

private:
    class Run;
    struct Memory;

    // Why a tile is still wanted: others were before it, or it takes longer than a step.
    enum class Missing : std::uint8_t { No, Waits, IsSlow };
    std::vector<Missing> wanted_;  // now; without any, all are
    std::vector<Missing> missing_; // in the next frame

    std::vector<std::uint32_t> colors_; // of each tile that shows a single one, or 0
    std::vector<double> times_[2]; // milliseconds of each job in the last plain frame, and in a refined one
    std::unique_ptr<Memory> memory_;
};

} // namespace qorin
