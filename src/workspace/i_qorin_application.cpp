#include "workspace/i_qorin_application.h"

#include "core/addresses.h"
#include "core/file_names.h"
#include "platform/input_devices.h"
#include "workspace/i_qorin_view.h"
#include "workspace/player_settings.h"

#include <algorithm>

namespace qorin {

namespace {

// In the order in which they were made.
std::vector<IQorinApplication*>& players()
{
    static std::vector<IQorinApplication*>& instance = *new std::vector<IQorinApplication*>;
    return instance;
}

template <class Condition>
IQorinApplication* firstPlayer(Condition condition)
{
    const auto found = std::find_if(players().begin(), players().end(), condition);
    return found == players().end() ? nullptr : *found;
}

} // namespace

IQorinApplication::IQorinApplication() { players().push_back(this); }

IQorinApplication::~IQorinApplication() { leavePlayers(); }
void IQorinApplication::leavePlayers() { std::erase(players(), this); }

std::vector<Str> IQorinApplication::findFile(std::string_view name, const ScriptSource& script) const
{
    std::vector<Str> places = script.findFile(name);
    if (places.empty() || isAddress(places.back()))
        places.push_back(resolvePath(name));
    return places;
}

Str IQorinApplication::resolveNewPath(std::string_view path) const
{
    return placeForNewFile(path, resolvePath(path));
}

ModelPlaces IQorinApplication::getModelPlaces()
{
    ModelPlaces places(resolvePath({}));
    places.forcedRemotePath = getSettings().forcedRemotePath;
    places.hasUnderscoresForPlus = getSettings().planogram;
    return places;
}

const std::vector<IQorinApplication*>& allPlayers() { return players(); }

int countPlayers() { return static_cast<int>(players().size()); }

void requestTicks()
{
    for (IQorinApplication* const player : players())
        player->requestTick();
}

IQorinApplication* findPlayer(std::string_view name)
{
    return firstPlayer(
        [&](IQorinApplication* player) { return !name.empty() && player->getSettings().name == name; });
}

IQorinApplication* findPlayerByNumber(int number)
{
    return firstPlayer([&](IQorinApplication* player) { return player->getNumber() == number; });
}

IQorinApplication* findOwner(const QorUniverse& universe)
{
    return firstPlayer([&](IQorinApplication* player) { return player->getUniverse() == &universe; });
}

IQorinApplication* findPlayerAt(PixelPoint onScreen)
{
    return firstPlayer(
        [&](IQorinApplication* player) { return player->getView().findPoint(onScreen).has_value(); });
}

} // namespace qorin
