#include "player/async_model_load.h"

#include "core/attempt.h"
#include "files/model_files.h"
#include "scene/preparation.h"
#include "scene/qor_universe.h"
#include "workspace/i_qorin_application.h"

namespace qorin {

AsyncModelLoad::AsyncModelLoad(IQorinApplication& player, std::string_view path, const ScriptSource& script,
                               Purpose purpose)
    : player_(player),
      places_(findModelFile(player, path, script)),
      purpose_(purpose)
{
    files_.want(places_.front());
}

bool AsyncModelLoad::isReady()
{
    constexpr int Moment = 250; // milliseconds, in which the user would only see pictures pop up
    if (!sinceReading_ && !read())
        return false;
    bool isFinished = false;
    if (model_ && !attempt("Reading a model", [&] { isFinished = finishWithPictures(*model_); }))
        model_ = nullptr;
    if (!model_ || isFinished || sinceReading_->elapsed() > Moment)
        return true;
    player_.requestTickWithin(Moment);
    return false;
}

// A step of it. Answers whether that was the last one.
bool AsyncModelLoad::read()
{
    files_.takeArrivals();
    if (readAhead(player_.getModelPlaces(), files_)) {
        player_.requestTick();
        return false;
    }
    if (files_.areComplete())
        model_ = readModel(player_, places_, files_);
    if (!files_.areComplete())
        return false;
    if (model_)
        fetchPictures(*model_);
    sinceReading_.emplace();
    return true;
}

} // namespace qorin
