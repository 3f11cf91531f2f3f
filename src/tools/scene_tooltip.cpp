#include "tools/scene_tooltip.h"

#include "core/addresses.h"
#include "scene/qor_object.h"
#include "scene/qor_script.h"
#include "scene/qor_universe.h"
#include "tools/scene_events.h"
#include "tools/under_pointer.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/player_settings.h"
#include "workspace/visu_params_x.h"

namespace qorin {

namespace {

Str findInstanceTooltip(IQorinView& view, PixelPoint point)
{
    if (!view.getVisuParams().getObject()->getCounts().tooltips)
        return {};
    const std::optional<Pick> pick = pickUnder(view, point, {.tooltips = true});
    return pick && pick->instance ? pick->instance->getTooltip() : Str();
}

Str block(const char* owner, const char* what, const Str& text)
{
    return Str(owner) + ' ' + what + ":\n" + withoutUsers(text) + '\n';
}

Str describeScript(IQorinView& view, PixelPoint point, SceneEvent event, const char* name)
{
    if (const SO* const instance = findScripted(view, point, {event}))
        return block("Instance", name, getScript(instance->getScripts(), event).code);
    const EventScripts& scene = view.getApplication().getUniverse()->getScripts();
    return scene[event].get() ? block("Model", name, getScript(scene, event).code) : Str();
}

} // namespace

Str findTooltip(IQorinView& view, PixelPoint point)
{
    IQorinApplication& player = view.getApplication();
    const PlayerSettings& settings = player.getSettings();
    if (!settings.experiencing || !view.getVisuParams().getObject())
        return {};
    const Str ofInstance = findInstanceTooltip(view, point), &ofScene = player.getUniverse()->getTooltip();
    const Str& shown = ofInstance.empty() ? ofScene : ofInstance;
    if (!settings.debugExperiencing)
        return shown;

    Str text = shown.empty() ? Str() : block(ofInstance.empty() ? "Model" : "Instance", "Tooltip", shown);
    for (const auto& [event, name] : {std::pair(SceneEvent::Click, "OnClickScript"),
                                      std::pair(SceneEvent::MouseDown, "OnMouseDownScript"),
                                      std::pair(SceneEvent::MouseOut, "OnMouseOutScript"),
                                      std::pair(SceneEvent::MouseOver, "OnMouseOverScript"),
                                      std::pair(SceneEvent::MouseUp, "OnMouseUpScript")})
        if (const Str script = describeScript(view, point, event, name); !script.empty())
            text += (text.empty() ? "" : "\n") + script;
    return text;
}

} // namespace qorin
