#include "player/live_players.h"

#include <utility>

namespace qorin {

void* LivePlayers::add(Player player)
{
    players_.emplace(++lastHandle_, std::move(player));
    return reinterpret_cast<void*>(lastHandle_);
}

LivePlayers::Player LivePlayers::find(void* handle) const
{
    const auto found = players_.find(reinterpret_cast<std::uintptr_t>(handle));
    return found == players_.end() ? nullptr : found->second;
}

LivePlayers::Player LivePlayers::remove(void* handle)
{
    auto node = players_.extract(reinterpret_cast<std::uintptr_t>(handle));
    return node ? std::move(node.mapped()) : nullptr;
}

LivePlayers& livePlayers()
{
    // Never destroyed: a host may end the process with players alive, when Qt is already gone.
    static LivePlayers& players = *new LivePlayers;
    return players;
}

} // namespace qorin
