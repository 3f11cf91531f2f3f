#include "tools/hover.h"

#include "scene/qor_script.h"
#include "scene/qor_universe.h"
#include "tools/activity.h"
#include "tools/drag_and_drop.h"
#include "tools/scene_events.h"
#include "tools/scene_tooltip.h"
#include "tools/view_input.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/own_scene.h"
#include "workspace/player_settings.h"
#include "workspace/visu_params_x.h"

#include <utility>

namespace qorin {

namespace {

const std::vector<SceneEvent> HoverEvents{SceneEvent::MouseOver, SceneEvent::MouseOut};
const std::vector<SceneEvent> MouseEvents{SceneEvent::Click, SceneEvent::MouseDown, SceneEvent::MouseOut,
                                          SceneEvent::MouseOver, SceneEvent::MouseUp};

} // namespace

void Hover::update(const std::shared_ptr<const Activity>& tool)
{
    IQorinApplication& player = view_.getApplication();
    const Subject subject{point_, player.getSettings().experiencing, player.getUniverse()->getChangeId(),
                          view_.getVisuParams()};
    if (seen_ == subject)
        return;
    seen_ = subject; // before a script changes it, or runs the event loop
    updateCursor(subject, tool.get());
    if (subject.runsScripts)
        runScripts();
    if (!point_ || dragAndDrop().isDragging())
        return view_.setTooltip({});
    if (view_.getInput().mustKeepScene())
        return view_.setTooltip(Str(NotOwn));
    const Str ofScene = findTooltip(view_, *point_);
    view_.setTooltip(ofScene.empty() && tool ? tool->getTooltip(view_, *point_) : ofScene);
}

void Hover::interrupt()
{
    view_.setTooltip({});
    seen_.reset();
}

void Hover::updateCursor(const Subject& subject, const Activity* tool)
{
    if (!point_)
        return;
    const bool isHand =
        subject.runsScripts && (view_.getApplication().getUniverse()->getScripts().hasAny(MouseEvents) ||
                                findScripted(view_, *point_, MouseEvents));
    const Cursor ofTool = !isHand && tool ? tool->getCursor(view_, *point_) : Cursor::Arrow;
    view_.setCursor(isHand ? Cursor::Hand : ofTool);
}

// Onto the instance, or else onto the scene. It has not where another scene is shown now, and came under a
// pointer that rests: scenes that open each other when the pointer comes would do so for ever.
bool Hover::hasComeOnto(const SO* instance)
{
    const QorObject* const shown = view_.getVisuParams().getObject();
    const std::uint64_t identity = shown ? shown->getIdentity() : 0;
    const bool isSame = std::exchange(heardOf_, identity) == identity;
    const std::optional<PixelPoint> before = std::exchange(heardAt_, point_);
    return isSame || !before || findScripted(view_, *before, HoverEvents) != instance;
}

void Hover::runScripts()
{
    IQorinApplication& player = view_.getApplication();
    SO* const instance = point_ ? findScripted(view_, *point_, HoverEvents) : nullptr;
    const bool isOnScene = point_ && !instance;
    QorUniverse& universe = *player.getUniverse();
    const auto [before, wasOnScene] = std::exchange(universe.pointed, {NodeWatch<SO>(instance), isOnScene});
    const bool hasCome = hasComeOnto(instance);

    // What is left comes first. All texts are fetched before one of the scripts deletes anything.
    const EventScripts& scene = universe.getScripts();
    std::vector<SceneScript> scripts;
    if (wasOnScene && !isOnScene)
        scripts.push_back(getScript(scene, SceneEvent::MouseOut));
    if (before && before != instance)
        scripts.push_back(getScript(before->getScripts(), SceneEvent::MouseOut));
    if (instance && before != instance && hasCome)
        scripts.push_back(getScript(instance->getScripts(), SceneEvent::MouseOver));
    if (isOnScene && !wasOnScene && hasCome)
        scripts.push_back(getScript(scene, SceneEvent::MouseOver));
    for (const SceneScript& script : scripts)
        if (!script.code.empty()) {
            view_.setTooltip({}); // it would hide what the script shows
            runScriptOfScene(player, script);
        }
}

} // namespace qorin
