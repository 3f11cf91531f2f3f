// The edge where exceptions end: calls from the host, event handlers and timers. Above them stands code that
// cannot take an exception, so what is thrown below is told to the trace and the player goes on.
#pragma once

#include "core/trace.h"

#include <exception>

namespace qorin {

template <typename Action>
void catchAndTrace(Action&& action) noexcept
{
    try {
        action();
    } catch (const std::exception& exception) {
        traceMessage(exception.what());
    } catch (...) {
        traceMessage("Unknown exception");
    }
}

} // namespace qorin
