// A model on its way from a server, with those inside it, while the player goes on. Destroying this ends the
// downloads at once. What lies on this machine is read there, and is ready without a download.
#pragma once

#include "core/str.h"
#include "files/model_downloads.h"
#include "os/thread.h"

#include <atomic>
#include <future>
#include <memory>
#include <optional>

namespace qorin {

class AsyncModelLoad {
public:
    enum Purpose { Open, Add }; // replace the scene, or put the model into it

    // The base is that of os/download.h.
    AsyncModelLoad(const Str& address, Purpose purpose, const Str& base = {});

    // Nothing while a download runs; then the name of the file, which is empty when there is none. Reading it
    // may begin further downloads of models inside. The players are woken when it is time to ask again.
    std::optional<Str> findFile();
    ModelDownloads& getModelsInside() { return inside_; }

    const Str& getAddress() const { return address_; }
    Purpose getPurpose() const { return purpose_; }

    // How much has come, from 0 to 1; -1 while nobody knows. The players are woken when it changes.
    float getProgress() const { return *progress_; }

private:
    const Str address_;
    const Purpose purpose_;
    std::shared_future<Str> file_;
    ModelDownloads inside_;
    const std::shared_ptr<std::atomic<float>> progress_ = std::make_shared<std::atomic<float>>(-1.0f);
    std::optional<Task> download_;
};

} // namespace qorin
