// A model on its way from a server or a disk, with those inside it, while the player goes on. Destroying this
// ends the downloads.
#pragma once

#include "core/chrono.h"
#include "files/model_downloads.h"
#include "workspace/model_opening.h"

namespace qorin {

class AsyncModelLoad {
public:
    // What becomes of the model: showModel or mergeModel.
    using Purpose = LoadStatus (*)(IQorinApplication& player, std::unique_ptr<QorUniverse> model);

    AsyncModelLoad(IQorinApplication& player, std::string_view path, const ScriptSource& script,
                   Purpose purpose);

    bool bringsScene() const { return purpose_ == showModel; }

    // Whether all has come that can be had; of the pictures, what is there in a moment. The players are woken
    // when it is time to ask again.
    bool isReady();
    LoadStatus finish() { return purpose_(player_, std::move(model_)); }

    float getProgress() const { return files_.getProgress(); }

private:
    bool read();

    IQorinApplication& player_;
    const std::vector<Str> places_;
    const Purpose purpose_;
    ModelDownloads files_;
    std::unique_ptr<QorUniverse> model_;
    std::optional<StopWatch> sinceReading_; // whose pictures are awaited
};

} // namespace qorin
