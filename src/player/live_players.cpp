#include "player/live_players.h"

#include "core/exceptions.h"

#include <utility>

namespace qorin {

void* LivePlayers::add(Player player)
{
    thread_ = std::this_thread::get_id();
    players_.emplace(++lastHandle_, std::move(player));
    return reinterpret_cast<void*>(lastHandle_);
}

LivePlayers::Player LivePlayers::find(void* handle) const
{
    checkThread();
    const auto found = players_.find(reinterpret_cast<std::uintptr_t>(handle));
    return found == players_.end() ? nullptr : found->second;
}

LivePlayers::Player LivePlayers::remove(void* handle)
{
    checkThread();
    auto node = players_.extract(reinterpret_cast<std::uintptr_t>(handle));
    return node ? std::move(node.mapped()) : nullptr;
}

void LivePlayers::checkThread() const
{
    const std::thread::id thread = thread_;
    if (thread != std::thread::id() && thread != std::this_thread::get_id())
        throw Exception("This is not the thread on which the player was made");
}

LivePlayers& livePlayers()
{
    // Never destroyed: a host may end the process with players alive, when Qt is already gone.
    static LivePlayers& players = *new LivePlayers;
    return players;
}

} // namespace qorin
