#include "core/wake.h"

#include <atomic>

namespace qorin {

namespace {
std::atomic<void (*)() noexcept> alarm = nullptr;
}

void wakePlayers() noexcept
{
    if (const auto ring = alarm.load())
        ring();
}

void setPlayersAlarm(void (*ring)() noexcept) noexcept { alarm = ring; }

} // namespace qorin
