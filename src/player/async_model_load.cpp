#include "player/async_model_load.h"

#include "core/attempt.h"
#include "core/chrono.h"
#include "scene/preparation.h"
#include "scene/qor_universe.h"
#include "workspace/i_qorin_application.h"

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
    constexpr int Moment = 250; // milliseconds, in which the user would only see pictures pop up
    if (!hasModel())
        return files_.areComplete();
    bool isFinished = false;
    if (!attempt("Reading a model", [&] { isFinished = finishWithPictures(*model_); }))
        model_ = nullptr;
    if (!model_ || isFinished || steadyMilliseconds() - start_ > Moment)
        return true;
    player_.requestTickWithin(Moment);
    return false;
}

// False while it is on its way, and when there is none.
bool AsyncModelLoad::hasModel()
{
    if (model_)
        return true;
    files_.takeArrivals();
    if (!files_.areComplete())
        return false;
    model_ = readModel(player_, address_, files_);
    if (!model_)
        return false;
    fetchPictures(*model_);
    start_ = steadyMilliseconds();
    return true;
}

} // namespace qorin
