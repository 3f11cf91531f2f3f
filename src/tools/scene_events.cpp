#include "tools/scene_events.h"

#include "scene/qor_object.h"
#include "scene/qor_script.h"
#include "scene/qor_universe.h"
#include "tools/under_pointer.h"
#include "workspace/guest_model.h"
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

SceneScript getScript(const EventScripts& scripts, SceneEvent event)
{
    const QorScript* const script = scripts[event];
    return script ? SceneScript{script->getCode(), script->getUniverse()->weak_from_this().lock()}
                  : SceneScript();
}

void runScriptOfScene(IQorinApplication& player, const SceneScript& script)
{
    if (!player.getSettings().experiencing)
        return;
    if (!script.model || script.model.get() == player.getUniverse()) {
        const QorUniverse::OnlyShown::Pause pause; // a thing out of a file may just have opened this scene
        return player.runScript(script.code, {player.getUniverse()->findFolders()});
    }
    // Nobody has to save a scene because a lid in it stands open.
    const QorUniverse::OnlyShown onlyShown;
    const auto held = player.hold();
    const std::uint32_t before = script.model->getChangeId();
    GuestModel guest(script.model);
    player.runScript(script.code, {script.model->findFolders(), &guest});
    if (script.model->getChangeId() != before)
        player.getUniverse()->touch(); // who shows the scene does not hear of all changes inside
}

bool runSceneScript(IQorinView& view, PixelPoint point, SceneEvent event, const std::function<void()>& before)
{
    IQorinApplication& player = view.getApplication();
    if (!player.getSettings().experiencing)
        return false;
    const SO* const instance = findScripted(view, point, {event});
    const EventScripts& scripts = instance ? instance->getScripts() : player.getUniverse()->getScripts();
    if (!scripts[event].get())
        return false;
    if (before)
        before();
    runScriptOfScene(player, getScript(scripts, event));
    return true;
}

} // namespace qorin
