#include "api/player_reference.h"

#include "workspace/player_settings.h"

namespace qorin {

QorUniverse* resolvePlayerReference(Call& call)
{
    const std::string_view reference = restOfStatement(call);
    const std::size_t colon = reference.find(':');
    // A quoted name may have a colon of its own.
    if (colon == std::string_view::npos || reference.starts_with('\''))
        return &call.universe();

    const std::string_view name = reference.substr(0, colon);
    call.arguments = ListLexer(reference.substr(colon + 1));
    if (IQorinApplication* const player = findPlayer(name))
        return player->getUniverse();
    call.report(Str("Player \"").append(name).append("\" not found"));
    return nullptr;
}

Str formatShared(Call& call, const UniNode& element, const ListBase& list)
{
    const Str place = formatElement(&element, list);
    if (element.getUniverse() == &call.universe())
        return place;
    IQorinApplication* const owner = findOwner(*element.getUniverse());
    return owner ? owner->getSettings().name + ':' + place : "null";
}

} // namespace qorin
