// What an instance and the scene as a whole have alike: a tooltip, and scripts that run at events.
#pragma once

#include "files/record_fields.h"
#include "scene/event_scripts.h"
#include "scene/qor_script.h"

namespace qorin {

inline constexpr std::uint16_t TooltipChunk = 0x8078;

template <std::uint16_t Id>
auto script(SceneEvent event)
{
    return reference<Id, QorScript>(
        [event](const auto& owner) { return owner.getScripts()[event].get(); },
        [event](auto& owner, QorScript* script) { owner.setScript(event, script); });
}

} // namespace qorin
