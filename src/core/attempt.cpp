#include "core/attempt.h"

#include "core/trace.h"

#include <exception>

namespace qorin {

Str failureText(std::string_view who)
{
    try {
        throw;
    } catch (const std::exception& exception) {
        return Str(who) + " has failed: " + exception.what();
    } catch (...) {
        return Str(who) + " has failed.";
    }
}

void traceFailure(std::string_view who) noexcept
{
    try {
        traceMessage(failureText(who));
    } catch (...) {
        traceMessage(who); // no memory is left to say more
    }
}

} // namespace qorin
