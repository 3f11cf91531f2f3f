// Runs what nobody stands behind to catch: a job, a thread, a timer. What it throws goes no further, but is
// told to the trace.
#pragma once

#include "core/str.h"

#include <concepts>

namespace qorin {

// The exception that is being handled, as a sentence: 'A job has failed: no paper'.
Str failureText(std::string_view who);

// Tells the trace of the exception that is being handled.
void traceFailure(std::string_view who) noexcept;

// Answers whether the function returned.
template <std::invocable Function>
bool attempt(std::string_view who, const Function& function) noexcept
{
    try {
        function();
        return true;
    } catch (...) {
        traceFailure(who);
        return false;
    }
}

} // namespace qorin
