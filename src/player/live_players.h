// The players that hosts hold, found by their handles. A handle is a number that is never used again: a host
// that holds on to a dead one reaches nobody, where an address might have passed to a younger player.
#pragma once

#include "platform/pane.h"

#include <cstdint>
#include <map>
#include <memory>

namespace qorin {

struct Player {
    std::unique_ptr<Pane> pane;
};

class LivePlayers {
public:
    void* add(std::unique_ptr<Player> player);

    // Null for a handle that is dead, null or none at all. It is dead from here on, also for calls that the
    // player's end sets off.
    std::unique_ptr<Player> remove(void* handle);

private:
    std::map<std::uintptr_t, std::unique_ptr<Player>> players_;
    std::uintptr_t lastHandle_ = 0;
};

// Belongs to the user-interface thread.
LivePlayers& livePlayers();

} // namespace qorin
