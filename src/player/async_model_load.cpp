#include "player/async_model_load.h"

#include "core/file_names.h"
#include "scene/qor_universe.h"
#include "workspace/i_qorin_application.h"
#include "workspace/player_settings.h"

namespace qorin {

AsyncModelLoad::AsyncModelLoad(IQorinApplication& player, std::string_view path, Purpose purpose)
    : player_(player),
      address_(player.resolvePath(path)),
      base_(player.getSettings().forcedRemotePath),
      purpose_(purpose)
{
    findFile(); // so that its download begins
}

// Empty while it is on its way.
Str AsyncModelLoad::findFile()
{
    return needsDownload(address_, base_) ? files_.find(address_, base_) : address_;
}

bool AsyncModelLoad::isReady()
{
    files_.takeArrivals();
    if (files_.areComplete())
        model_ = readModel(player_, findFile(), address_, &files_);
    return files_.areComplete();
}

} // namespace qorin
