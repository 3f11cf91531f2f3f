#include "tools/scene_events.h"

#include "scene/qor_object.h"
#include "scene/qor_script.h"
#include "scene/qor_universe.h"
#include "tools/under_pointer.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/player_settings.h"
#include "workspace/visu_params_x.h"

namespace qorin {

SO* findScripted(IQorinView& view, PixelPoint point, const std::vector<SceneEvent>& events)
{
    const QorObject* const object = view.getVisuParams().getObject();
    if (!view.getApplication().getSettings().experiencing || !object || !object->getCounts().scripts)
        return nullptr;
    const std::optional<Pick> pick = pickUnder(view, point, {.scripts = events});
    SO* const instance = pick ? pick->instance : nullptr;
    return instance && instance->getScripts().hasAny(events) ? instance : nullptr;
}

Str getScript(const EventScripts& scripts, SceneEvent event)
{
    const QorScript* const script = scripts[event];
    return script ? script->getCode() : Str();
}

void runScriptOfScene(IQorinApplication& player, std::string_view code)
{
    if (player.getSettings().experiencing)
        player.runScript(code);
}

bool runSceneScript(IQorinView& view, PixelPoint point, SceneEvent event)
{
    IQorinApplication& player = view.getApplication();
    if (!player.getSettings().experiencing)
        return false;
    const SO* const instance = findScripted(view, point, {event});
    const EventScripts& scripts = instance ? instance->getScripts() : player.getUniverse()->getScripts();
    if (!scripts[event].get())
        return false;
    runScriptOfScene(player, getScript(scripts, event));
    return true;
}

} // namespace qorin
