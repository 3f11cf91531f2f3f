// Elements of other players in the statements of this one: Shop:'logo' and Shop:2 are nodes of the player
// named Shop. Such a node goes on belonging to its own player, and what refers to it follows its changes.
#pragma once

#include "api/value_types.h"

namespace qorin {

// Takes a player's name and its colon off the arguments, and answers that player's universe; this player's
// when there is no name, null after a report when nobody has it.
QorUniverse* resolvePlayerReference(Call& call);

// The place in a list of its universe, behind the name of another player and a colon. What has come with a
// model inside a scene is in no list that a statement knows: "null".
Str formatShared(Call& call, const UniNode& element, const ListBase& list);

namespace as {

// A node of one of the lists of any player.
template <class T>
struct SharedElement {
    using Value = T*;

    std::string_view name;
    UniList<T> QorUniverse::*list;

    std::optional<T*> parse(Call& call) const
    {
        QorUniverse* const universe = resolvePlayerReference(call);
        const std::optional<Node*> node = universe ? parseElement(call, universe->*list) : std::nullopt;
        return node ? std::optional(static_cast<T*>(*node)) : std::nullopt;
    }

    Str format(Call& call, T* element) const
    {
        return element ? formatShared(call, *element, element->getUniverse()->*list) : "null";
    }
};

inline constexpr SharedElement<QorMaterial> sharedMaterial = {"Material or player:Material",
                                                              &QorUniverse::materials};
inline constexpr SharedElement<QorPicture> sharedPicture = {"Picture or player:Picture",
                                                            &QorUniverse::pictures};

} // namespace as

} // namespace qorin
