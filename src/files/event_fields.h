// What an instance and the scene as a whole have alike: a tooltip, and scripts that run at events.
#pragma once

#include "files/record_fields.h"
#include "scene/event_scripts.h"
#include "scene/qor_script.h"

namespace qorin {

template <std::uint16_t Id>
auto script(std::string_view when, SceneEvent event)
{
    return reference<Id, QorScript>(
        when, [event](const auto& owner) { return owner.getScripts()[event].get(); },
        [event](auto& owner, QorScript* script) { owner.setScript(event, script); });
}

inline auto tooltip()
{
    return field<0x8078>(
               "shows up under a resting pointer",
               [](const auto& owner) -> const Str& { return owner.getTooltip(); },
               [](auto& owner, const Str& text) { owner.setTooltip(text); })
        .unless("");
}

} // namespace qorin
