#include "player/async_model_load.h"

#include "core/wake.h"
#include "os/download.h"

#include <chrono>

namespace qorin {

namespace {

class DownloadFileToCacheCommand final : public StopableCommand, IDownloadClient {
public:
    DownloadFileToCacheCommand(const Str& address, const Str& base, std::promise<Str> file,
                               std::shared_ptr<std::atomic<float>> progress)
        : address_(address),
          base_(base),
          file_(std::move(file)),
          progress_(std::move(progress))
    {
    }

    void execute() override
    {
        Str file;
        downloadToCache(this, address_, base_, file);
        file_.set_value(std::move(file));
        wakePlayers();
    }
    void stop() override { isStopped_ = true; }

private:
    bool isCancelled() override { return isStopped_; }
    void progress(float fraction) override
    {
        *progress_ = fraction;
        wakePlayers();
    }

    const Str address_, base_;
    std::promise<Str> file_;
    const std::shared_ptr<std::atomic<float>> progress_;
    std::atomic<bool> isStopped_ = false;
};

} // namespace

AsyncModelLoad::AsyncModelLoad(const Str& address, Purpose purpose, const Str& base)
    : address_(address),
      purpose_(purpose)
{
    std::promise<Str> file;
    file_ = file.get_future();
    if (needsDownload(address, base))
        download_.emplace("model load", std::make_unique<DownloadFileToCacheCommand>(
                                            address, base, std::move(file), progress_));
    else
        file.set_value(address);
}

std::optional<Str> AsyncModelLoad::findFile()
{
    inside_.takeArrivals();
    if (!inside_.areComplete() || file_.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
        return std::nullopt;
    return file_.get();
}

} // namespace qorin
