// What a player may change: its own scene, and nothing else.
//
// A model inside the scene is in a file of its own, and another player has a scene of its own. Neither is
// saved with this one, and no undo of this player knows them. So they can be looked at, selected, asked
// about, referred to and copied from, but no tool, drop, command or statement changes them, and whoever tries
// is told.
//
//     if (!isOwn(player, *lamp))
//         return refuse();
//
// Only a script of a model inside changes that: see workspace/guest_model.h.
#pragma once

#include <string_view>

namespace qorin {

class IQorinApplication;
class IQorinView;
class Refresher;

bool isOwn(IQorinApplication& player, const Refresher& item);

// Whether what stands in the view may change. It may show an object of a model inside by itself.
bool showsOwnScene(IQorinView& view);

// For the user and for the log.
inline constexpr std::string_view NotOwn =
    "This belongs to another model. It can be changed in its own file.";

} // namespace qorin
