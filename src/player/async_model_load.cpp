#include "player/async_model_load.h"

#include "scene/qor_universe.h"

namespace qorin {

AsyncModelLoad::AsyncModelLoad(IQorinApplication& player, std::string_view path, Purpose purpose)
    : player_(player),
      address_(findModelFile(player, path)),
      purpose_(purpose)
{
    files_.want(address_);
}

bool AsyncModelLoad::isReady()
{
    files_.takeArrivals();
    if (files_.areComplete())
        model_ = readModel(player_, address_, files_);
    return files_.areComplete();
}

} // namespace qorin
