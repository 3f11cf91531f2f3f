// The players that hosts hold, found by their handles. A handle is a number that is never used again: a host
// that holds on to a dead one reaches nobody, where an address might have passed to a younger player.
//
// Players have no locks. So whoever looks for one on another thread than theirs gets an exception.
#pragma once

#include <atomic>
#include <cstdint>
#include <map>
#include <memory>
#include <thread>

namespace qorin {

class QorinPlayerApplication;

class LivePlayers {
public:
    using Player = std::shared_ptr<QorinPlayerApplication>;

    void* add(Player player);

    // Both answer null for a handle that is dead, null or none at all. A removed one is dead from here on,
    // also for calls that the player's end sets off.
    Player find(void* handle) const;
    Player remove(void* handle);

private:
    void checkThread() const;

    std::map<std::uintptr_t, Player> players_;
    std::uintptr_t lastHandle_ = 0;
    std::atomic<std::thread::id> thread_; // none before there is a player
};

LivePlayers& livePlayers();

} // namespace qorin
