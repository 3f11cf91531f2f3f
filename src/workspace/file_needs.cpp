#include "workspace/file_needs.h"

#include "core/file_names.h"
#include "core/trace.h"
#include "scene/keepsake.h"
#include "scene/qor_universe.h"
#include "workspace/i_qorin_application.h"

#include <algorithm>

namespace qorin {

bool isFileNeeded(const Str& file, const QorUniverse& scene, const QorObject* object)
{
    const auto refuse = [&](std::string_view user) {
        traceMessage(Str(user) + " objects out of the file that would be replaced: " + file);
        return true;
    };
    const SoughtFile sought = file;
    if (scene.shows(sought))
        return refuse("The scene shows");
    if (scene.hasFile(sought, object))
        return false;
    const auto& players = allPlayers();
    if (std::ranges::any_of(players, [&](auto* player) { return player->getUniverse()->shows(sought); }))
        return refuse("Another player shows");
    if (Keepsake::isForFile(sought))
        return refuse("Undo could bring back");
    return false;
}

} // namespace qorin
