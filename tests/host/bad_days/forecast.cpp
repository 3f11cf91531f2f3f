#include "tests/host/bad_days/forecast.h"

namespace bad_days {

// In the other folders all is well.
const Answer& Forecast::answerFor(const QString& folder, const QString& file) const
{
    return folder == Home ? *answers.value(file, &Answers[0]) : Answers[0];
}

Find Forecast::fetch(const QString& folder, const QString& file)
{
    const Answer& answer = answerFor(folder, file);
    const Find missing{Find::Missing, folder, file}, unclear{Find::Unclear, folder, file, folder},
        now{Find::There, folder, file, *answer.from ? answer.from : folder, editions.value(file)};
    Find& kept = kept_.try_emplace(folder + file, missing).first->second;
    if (isAway)
        return kept;
    if (wantsLogin && !knowsLogin && folder == Home)
        return missing;
    switch (answer.meaning) {
    case Answer::Comes:
        return kept = now;
    case Answer::ComesForToday:
        kept = unclear;
        return now;
    case Answer::Refused:
        return missing;
    case Answer::Fails:
        return kept;
    case Answer::Unclear:
        return kept = unclear;
    }
    return unclear;
}

bool Forecast::isKept(const QString& folder, const QString& file) const
{
    const auto kept = kept_.find(folder + file);
    return kept != kept_.end() && kept->second.is == Find::There;
}

void Forecast::doubt(const QString& folder, const QString& file)
{
    fetch(folder, file);
    if (!isAway)
        kept_[folder + file] = {Find::Unclear, folder, file, folder};
}

} // namespace bad_days
