#include "tools/view_input.h"

#include "platform/figures.h"
#include "scene/qor_object.h"
#include "scene/qor_script.h"
#include "tools/drag_and_drop.h"
#include "tools/scene_events.h"
#include "tools/tool_table.h"
#include "tools/under_pointer.h"
#include "workspace/host_events.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/visu_params_x.h"

#include <utility>

namespace qorin {

namespace {

// How far away a release still makes a click, in steps of the pane.
constexpr float ClickTolerance = 20;

} // namespace

// Tools.

void ViewInput::setActivity(ToolId id)
{
    if (!hasTool(id))
        setTool(&entryOf(id));
}

void ViewInput::releaseActivity() { setTool(nullptr); }

void ViewInput::setDefaultActivity()
{
    if (!view_.getVisuParams().hasPerspective())
        setActivity(ToolId::CameraFrontalMove);
    else
        setActivity(view_.hasPanorama() ? ToolId::CameraLookAt : ToolId::CameraMove);
}

bool ViewInput::hasTool(ToolId id) const { return tool_ && tool_->id == id; }

void ViewInput::setTool(const ToolEntry* tool)
{
    endDrag(Drag::Dropped);
    tool_ = tool;
    activity_ = tool ? tool->make() : nullptr;
    view_.setFigures({}); // of the tool before
    hover_.interrupt();
    mayHaveSelection_ = true;
    clearUnusedSelection();
}

void ViewInput::objectChanged()
{
    mayHaveSelection_ = true;
    if (tool_ && tool_->onlyTurnsCamera())
        setDefaultActivity();
}

void ViewInput::dropUnfittingTool()
{
    const auto other =
        view_.getVisuParams().hasPerspective() ? ToolEntry::ParallelOnly : ToolEntry::PerspectiveOnly;
    if (tool_ && tool_->projection == other)
        setDefaultActivity();
}

// A statement may make an instance current at any time. Selected ones come with a scene or from a tool.
void ViewInput::clearUnusedSelection()
{
    if (!tool_)
        return;
    VisuParamsX& camera = view_.getVisuParams();
    SO* const kept = tool_->worksOnSceneObjects ? camera.getCurrentSO() : nullptr;
    const bool clearsAll = std::exchange(mayHaveSelection_, false);
    if (clearsAll || kept != camera.getCurrentSO())
        camera.setCurrentSO(kept, clearsAll ? VisuParamsX::ClearSelection : VisuParamsX::KeepSelection);
}

// The button and the pointer.

void ViewInput::buttonPressed(PixelPoint point)
{
    const auto player = view_.getApplication().hold();
    endDrag(Drag::Dropped); // of a release that nobody has heard
    hover_.interrupt();
    const auto gesture = std::make_shared<Gesture>(Gesture{point, nullptr});
    gesture_ = gesture;
    runSceneScript(view_, point, SceneEvent::MouseDown);
    if (gesture_ == gesture && isReleaseLost())
        gesture_ = nullptr;
}

void ViewInput::pointerMoved(PixelPoint point)
{
    hover_.moveTo(point);
    const auto gesture = gesture_;
    const float threshold = activity_ ? activity_->getDragThreshold() : Activity::UsualDragThreshold;
    if (gesture && !gesture->drag && !isReleaseLost() && distance(gesture->press, point) >= threshold)
        beginDrag(gesture);
}

void ViewInput::beginDrag(const std::shared_ptr<Gesture>& gesture)
{
    const auto player = view_.getApplication().hold();
    const auto activity = activity_;
    gesture_ = nullptr; // until the tool has agreed
    if (activity && !dragAndDrop().isDragging())
        gesture->drag = activity->beginDrag(view_, gesture->press);
    if (!gesture->drag)
        return;
    gesture_ = gesture;
    gesture->drag->begin(view_);
}

void ViewInput::stepDrag(const std::shared_ptr<Gesture>& gesture, PixelPoint pointer)
{
    // A script that shows a message box lets the ticks go on. They would pile up.
    if (std::exchange(gesture->isStepping, true))
        return;
    gesture->drag->moveTo(view_, pointer);
    runActionScript();
    gesture->isStepping = false;
}

void ViewInput::runActionScript()
{
    const SO* const instance = view_.getVisuParams().getCurrentSO();
    if (tool_ && tool_->worksOnSceneObjects && instance && instance->getScripts()[SceneEvent::ActionRefresh])
        runScriptOfScene(view_.getApplication(),
                         getScript(instance->getScripts(), SceneEvent::ActionRefresh));
}

void ViewInput::endDrag(Drag::Ending ending)
{
    const auto gesture = std::exchange(gesture_, nullptr);
    if (gesture && gesture->drag)
        gesture->drag->end(view_, ending);
}

void ViewInput::buttonReleased(PixelPoint point)
{
    const auto player = view_.getApplication().hold();
    const auto gesture = gesture_;
    // A quick drag may be over before the first tick.
    if (gesture && gesture->drag)
        stepDrag(gesture, toScreen(view_, point));
    const bool isMine = gesture && gesture == gesture_; // unless a script has ended it
    gesture_ = nullptr;
    runSceneScript(view_, point, SceneEvent::MouseUp);
    if (!isMine)
        return;
    if (gesture->drag)
        gesture->drag->end(view_, Drag::Dropped);
    else if (distance(gesture->press, point) <= ClickTolerance)
        click(point);
}

void ViewInput::click(PixelPoint point)
{
    if (runSceneScript(view_, point, SceneEvent::Click))
        return;
    const auto activity = activity_;
    if (!activity || !activity->takesClicks())
        return;
    IQorinApplication& player = view_.getApplication();
    player.fireEvent(host_event::ToolClickStarting, IQorinApplication::Synchronous);
    if (activity->click(view_, point))
        player.fireEvent(host_event::ToolClickFinished, IQorinApplication::Synchronous);
}

bool ViewInput::isReleaseLost() const { return !inputDevices().isDown(Button::Left); }

bool ViewInput::keyPressed(int key) { return key == key::Escape && cancelDrag(); }

bool ViewInput::cancelDrag()
{
    if (!gesture_ || !gesture_->drag)
        return false;
    const auto player = view_.getApplication().hold();
    endDrag(Drag::Cancelled);
    return true;
}

// The tick.

void ViewInput::tick()
{
    dropUnfittingTool();
    clearUnusedSelection();
    if (activity_)
        activity_->update(view_);
    if (const auto gesture = gesture_; gesture && isReleaseLost())
        endDrag(Drag::Dropped);
    else if (gesture && gesture->drag)
        stepDrag(gesture, inputDevices().pointer());
    else if (!gesture)
        hover_.update(activity_);
    dragAndDrop().tick(view_);
}

void ViewInput::close()
{
    endDrag(Drag::Cancelled);
    dragAndDrop().viewCloses(view_);
    tool_ = nullptr;
    activity_ = nullptr;
}

} // namespace qorin
