// The scripts that a scene runs when the user points at something in a view.
#pragma once

#include "core/str.h"
#include "platform/input_devices.h"
#include "scene/event_scripts.h"

#include <functional>
#include <memory>
#include <vector>

namespace qorin {

class IQorinApplication;
class IQorinView;
class QorUniverse;
class SO;

// The innermost instance under the point that has a script for one of the events. Null when there is none,
// and when the player is told not to run any.
SO* findScripted(IQorinView& view, PixelPoint point, const std::vector<SceneEvent>& events);

// A copy, since a script may delete itself. Empty when there is none.
struct SceneScript {
    Str code;
    std::shared_ptr<QorUniverse> model = nullptr; // that the names in it are about
};
SceneScript getScript(const EventScripts& scripts, SceneEvent event);

// All scripts of a scene and of the models inside run through here, and none does when the player is told not
// to run any.
void runScriptOfScene(IQorinApplication& player, const SceneScript& script);

// The script of the instance under the point, or else that of the scene. Answers whether there was one.
// `before` is called only then, and before it runs.
bool runSceneScript(IQorinView& view, PixelPoint point, SceneEvent event,
                    const std::function<void()>& before = {});

} // namespace qorin
