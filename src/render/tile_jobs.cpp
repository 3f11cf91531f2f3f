#include "render/tile_jobs.h"

#include "core/attempt.h"
#include "os/job_queue.h"
#include "platform/input_devices.h"
#include "platform/work_limit.h"
#include "render/kernels/kernels.h"
#include "render/tile_memory.h"

#include <algorithm>
#include <atomic>
#include <numeric>
#include <optional>
#include <utility>

namespace qorin {

struct TileJobs::Memory {
    // Each worker may have the same millions of things in its tiles.
    const WorkLimit limit{WorkLimit::AnyTime,
                          WorkLimit::UsualMemory / 4 * static_cast<std::size_t>(JobQueue::workerCount())};
    std::vector<std::unique_ptr<TileMemory>> workers[2]; // for plain and for refined frames
};

namespace {

double now() { return inputDevices().milliseconds(); }

// What a failed tile shows: the background. Tiles count from the lower left corner.
void clearTile(const FrameData& frame, int row, int column)
{
    const auto toByte = [&](float light) {
        return frame.tones[static_cast<int>(Range{0, 1}.clamp(light) * 4095)];
    };
    const std::uint8_t pixel[] = {toByte(frame.background[2]), toByte(frame.background[1]),
                                  toByte(frame.background[0]), 255};
    const int left = column * frame.tileStep, bottom = row * frame.tileStep;
    for (int y = bottom; y < std::min(bottom + frame.tileStep, frame.view.height); ++y)
        for (int x = left; x < std::min(left + frame.tileStep, frame.view.width); ++x)
            std::ranges::copy(pixel, frame.target + frame.stride * y + std::ptrdiff_t{4} * x);
}

} // namespace

// What one call draws.
class TileJobs::Run {
public:
    Run(TileJobs& all, const FrameData& frame, double time)
        : all_(all),
          frame_(frame),
          time_(time),
          reason_(all.areSlow() ? Missing::IsSlow : Missing::Waits),
          isRefined_(frame.samples.groups == SampleGrid::RefinedGroups),
          columns_(tilesAlong(frame.view.width)),
          rows_(tilesAlong(frame.view.height)),
          goesOn_(all.wanted_.size() == tileCount()),
          tilesPerJob_(goesOn_ ? 1 : chooseTilesPerJob()),
          times_(goesOn_ ? timesOfRest_ : all.times_[isRefined_])
    {
        all.memory_->workers[isRefined_].resize(static_cast<std::size_t>(JobQueue::workerCount()));
        if (all.colors_.size() != tileCount())
            all.colors_.assign(tileCount(), 0);
        all.missing_.resize(tileCount());
    }

    void draw()
    {
        const std::vector<std::size_t> jobs = chooseJobs();
        JobQueue::forEach(static_cast<int>(jobs.size()), [&](int number, int worker) {
            drawInTime(jobs[static_cast<std::size_t>(number)], worker);
        });
    }

private:
    // They look for their shapes in the whole list together. In small windows there are fewer, or some
    // workers would have nothing to do.
    int chooseTilesPerJob() const
    {
        constexpr int MostTilesPerJob = 4, JobsPerWorker = 4;
        return std::clamp(columns_ * rows_ / (JobsPerWorker * JobQueue::workerCount()), 1, MostTilesPerJob);
    }
    int tilesAlong(int pixels) const { return (pixels + frame_.tileStep - 1) / frame_.tileStep; }
    int jobsAcross() const { return (columns_ + tilesPerJob_ - 1) / tilesPerJob_; }
    std::size_t tileCount() const { return static_cast<std::size_t>(columns_ * rows_); }

    // Those that take longest come first.
    std::vector<std::size_t> chooseJobs()
    {
        times_.resize(static_cast<std::size_t>(jobsAcross() * rows_));
        std::vector<std::size_t> jobs(times_.size());
        std::iota(jobs.begin(), jobs.end(), 0);
        if (goesOn_) {
            const auto isLater = [&](std::size_t tile) { return all_.wanted_[tile] != reason_; };
            std::erase_if(jobs, isLater);
            for (std::size_t tile = 0; tile < tileCount(); ++tile)
                if (isLater(tile))
                    all_.missing_[tile] = all_.wanted_[tile];
        }
        std::ranges::sort(jobs, std::greater(), [&](std::size_t job) { return times_[job]; });
        return jobs;
    }

    struct Strip {
        int row, first, count;
    };
    Strip stripOf(std::size_t job) const
    {
        const int number = static_cast<int>(job), first = number % jobsAcross() * tilesPerJob_;
        return {number / jobsAcross(), first, std::min(tilesPerJob_, columns_ - first)};
    }

    void drawInTime(std::size_t job, int worker)
    {
        const Strip strip = stripOf(job);
        std::optional<double> start;
        try {
            lookAtTime(frame_);
            start = now();
            drawStrip(strip, worker);
            times_[job] = now() - *start;
        } catch (const OutOfTime&) {
            const double taken = start ? now() - *start : 0;
            // The next frame begins with these, and first of all with those that this one has not begun.
            times_[job] = 2 * time_ - taken;
            leaveOut(strip, taken);
        }
    }

    // A single tile that has had most of the time is slow, and a slow one would never be done.
    void leaveOut(const Strip& strip, double taken)
    {
        const bool hadItsTime = goesOn_ && taken >= time_ / 2;
        if (!hadItsTime || reason_ != Missing::IsSlow)
            std::fill_n(all_.missing_.begin() + strip.row * columns_ + strip.first, strip.count,
                        hadItsTime ? Missing::IsSlow : reason_);
    }

    void drawStrip(const Strip& strip, int worker)
    {
        if (drawTiles(strip, worker))
            return;
        for (int column = strip.first; column < strip.first + strip.count; ++column)
            if (!drawTiles({strip.row, column, 1}, worker))
                clearTile(frame_, strip.row, column);
    }

    bool drawTiles(const Strip& strip, int worker)
    {
        std::unique_ptr<TileMemory>& memory =
            all_.memory_->workers[isRefined_][static_cast<std::size_t>(worker)];
        try {
            if (!memory)
                memory = std::make_unique<TileMemory>(isRefined_ ? 4 : 1, all_.memory_->limit);
            getKernels().drawTiles(frame_, strip.row, strip.first, strip.count,
                                   all_.colors_.data() + strip.row * columns_ + strip.first, *memory);
            return true;
        } catch (const OutOfTime&) {
            throw;
        } catch (...) {
            memory.reset(); // others may need it
            if (!hasFailed_.test_and_set())
                traceFailure("A part of the picture");
            return false;
        }
    }

    TileJobs& all_;
    const FrameData& frame_;
    const double time_;
    const Missing reason_; // of the tiles that are drawn now
    const bool isRefined_;
    const int columns_, rows_;
    const bool goesOn_;
    const int tilesPerJob_;
    std::vector<double> timesOfRest_;
    std::vector<double>& times_;
    std::atomic_flag hasFailed_;
};

TileJobs::TileJobs() = default;
TileJobs::~TileJobs() = default;

void TileJobs::begin(bool goesOn)
{
    wanted_ = std::exchange(missing_, {});
    if (!goesOn)
        wanted_.clear();
}

bool TileJobs::areSlow() const
{
    return !wanted_.empty() && std::ranges::find(wanted_, Missing::Waits) == wanted_.end();
}

void TileJobs::draw(const FrameData& frame, double time)
{
    if (!memory_)
        memory_ = std::make_unique<Memory>();
    Run(*this, frame, time).draw();
}

bool TileJobs::isAnyMissing() const
{
    return std::ranges::any_of(missing_, [](Missing reason) { return reason != Missing::No; });
}

bool TileJobs::isMemoryFull() const { return memory_ && memory_->limit.hasStopped(); }

void TileJobs::releaseMemory() { memory_.reset(); }

void lookAtTime(const FrameData& frame)
{
    if (frame.limit && frame.limit->isOver())
        throw OutOfTime();
}

} // namespace qorin
