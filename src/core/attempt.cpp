#include "core/attempt.h"

#include "core/str.h"
#include "core/trace.h"

#include <exception>

namespace qorin {

void traceFailure(std::string_view who) noexcept
{
    try {
        try {
            throw;
        } catch (const std::exception& exception) {
            traceMessage(Str(who) + " has failed: " + exception.what());
        } catch (...) {
            traceMessage(Str(who) + " has failed.");
        }
    } catch (...) {
        traceMessage(who); // no memory is left to say more
    }
}

} // namespace qorin
