#include "player/async_model_load.h"

#include "os/download.h"

#include <atomic>
#include <chrono>

namespace qorin {

namespace {

class DownloadFileToCacheCommand final : public StopableCommand, IDownloadClient {
public:
    DownloadFileToCacheCommand(const Str& address, std::promise<Str> file)
        : address_(address),
          file_(std::move(file))
    {
    }

    void execute() override
    {
        Str file;
        downloadToCache(this, address_, {}, file);
        file_.set_value(std::move(file));
    }
    void stop() override { isStopped_ = true; }

private:
    bool isCancelled() override { return isStopped_; }
    void progress(float) override {} // the view has no place to show it

    const Str address_;
    std::promise<Str> file_;
    std::atomic<bool> isStopped_ = false;
};

} // namespace

AsyncModelLoad::AsyncModelLoad(const Str& address, Purpose purpose)
    : AsyncModelLoad(address, purpose, std::promise<Str>())
{
}

AsyncModelLoad::AsyncModelLoad(const Str& address, Purpose purpose, std::promise<Str> file)
    : purpose_(purpose),
      file_(file.get_future()),
      task_("model load", std::make_unique<DownloadFileToCacheCommand>(address, std::move(file)))
{
}

std::optional<Str> AsyncModelLoad::takeFile()
{
    if (!file_.valid() || file_.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
        return std::nullopt;
    return file_.get();
}

} // namespace qorin
