// The players sleep while nothing happens. Whoever has news for them on a thread of its own, such as a
// picture that has arrived, wakes them here, and each looks around on the user-interface thread.
#pragma once

namespace qorin {

// From any thread. Many calls cost little more than one, and it does not matter whether there is a player.
void wakePlayers() noexcept;

// What waking is, for the one who knows the event loop. It may be called on any thread, at any time.
void setPlayersAlarm(void (*ring)() noexcept) noexcept;

} // namespace qorin
