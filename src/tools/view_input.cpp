#include "tools/view_input.h"

#include "core/attempt.h"
#include "plano/planogram.h"
#include "platform/figures.h"
#include "platform/pane.h"
#include "scene/qor_object.h"
#include "scene/qor_script.h"
#include "tools/drag_and_drop.h"
#include "tools/scene_events.h"
#include "tools/tool_table.h"
#include "tools/under_pointer.h"
#include "workspace/host_events.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/own_scene.h"
#include "workspace/undo.h"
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
    if (!isDragging())
        leaveClipEnd(view_.getApplication());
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
    endDrag(Drag::Interrupted);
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
    const auto gesture = std::make_shared<Gesture>();
    gesture->press = point;
    gesture_ = gesture;
    // A drag that begins here is taken back together with the look of what is pressed.
    runSceneScript(view_, point, SceneEvent::MouseDown, [&] {
        if (tool_ && !tool_->changesCamera())
            gesture->before = takeSnapshot(view_.getApplication());
    });
    gesture->isDrop = dragAndDrop().isDragging();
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
    IQorinApplication& application = view_.getApplication();
    const auto player = application.hold();
    const auto activity = activity_;
    gesture_ = nullptr; // until the tool has agreed
    if (activity && !mustKeepScene() && !dragAndDrop().isDragging())
        gesture->drag = activity->beginDrag(view_, gesture->press);
    if (!gesture->drag)
        return;
    if (!gesture->drag->changesScene())
        gesture->before = nullptr;
    else if (!gesture->before)
        gesture->before = takeSnapshot(application);
    gesture->drag->begin(view_);
    gesture->shown = view_.getVisuParams().getObject();
    gesture->size = view_.getPlace().size;
    gesture_ = gesture;
    application.fireEvent(host_event::ToolActionStarting, IQorinApplication::Synchronous);
}

void ViewInput::stepDrag(const std::shared_ptr<Gesture>& gesture, PixelPoint pointer)
{
    // A script that shows a message box lets the ticks go on. They would pile up.
    if (gesture->isStepping)
        return;
    if (hasLostItsView(*gesture))
        return endDrag(Drag::Interrupted);
    gesture->isStepping = true;
    attempt("A step of a drag", [&] {
        gesture->drag->moveTo(view_, pointer);
        runActionScript();
    });
    gesture->isStepping = false;
}

// Another object comes with a camera, a light and a selection box that are none of the drag's. And the
// pointer's way counts in pixels: in a picture of a few it would lead out of the scene. Hosts that show
// something beside the view while the user drags leave more than half of it.
bool ViewInput::hasLostItsView(const Gesture& gesture) const
{
    const PictureSize size = view_.getPlace().size;
    return view_.getVisuParams().getObject() != gesture.shown.get() || size.width * 2 < gesture.size.width ||
           size.height * 2 < gesture.size.height;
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
    if (const auto gesture = std::exchange(gesture_, nullptr); gesture && gesture->drag)
        endDrag(*gesture, ending);
}

// Each end comes here, and so the host hears of it, also when something fails. What the user has taken back
// has never happened.
void ViewInput::endDrag(Gesture& gesture, Drag::Ending ending)
{
    IQorinApplication& application = view_.getApplication();
    const auto player = application.hold();
    if (hasLostItsView(gesture))
        ending = Drag::Interrupted;
    attempt("The end of a drag", [&] { gesture.drag->end(view_, ending); });
    attempt("A step of undo", [&] {
        if (ending == Drag::Cancelled)
            dropUndo(application, gesture.before, gesture.drag->hasChangedScene());
        else
            pushUndo(application, std::move(gesture.before), gesture.drag->hasChangedScene());
    });
    if (ending == Drag::Cancelled)
        return;
    application.fireEvent(host_event::ToolActionFinished, IQorinApplication::Synchronous);
}

void ViewInput::buttonReleased(PixelPoint point)
{
    const auto player = view_.getApplication().hold();
    const auto gesture = gesture_;
    const auto inHand = dragAndDrop().getDrag();
    const PixelPoint pointer = toScreen(view_, point);
    // A quick drag may be over before the first tick.
    if (gesture && gesture->drag)
        stepDrag(gesture, pointer);
    const bool isMine = gesture && gesture == gesture_; // unless a script has ended it
    gesture_ = nullptr;
    runSceneScript(view_, point, SceneEvent::MouseUp);
    if (isMine && gesture->drag)
        endDrag(*gesture, Drag::Dropped);
    else if (isMine && distance(gesture->press, point) <= ClickTolerance)
        click(point, gesture->isDrop || inHand);
    dragAndDrop().endDrag(inHand, pointer);
}

void ViewInput::click(PixelPoint point, bool isDrop)
{
    const bool isForScene = runSceneScript(view_, point, SceneEvent::Click);
    const auto activity = activity_;
    if (isForScene || isDrop || !activity || !activity->takesClicks())
        return;
    IQorinApplication& player = view_.getApplication();
    player.fireEvent(host_event::ToolClickStarting, IQorinApplication::Synchronous);
    if (activity->click(view_, point))
        player.fireEvent(host_event::ToolClickFinished, IQorinApplication::Synchronous);
}

bool ViewInput::mustKeepScene() const { return tool_ && tool_->changesShown() && !showsOwnScene(view_); }

void ViewInput::viewHidden()
{
    hover_.leave();
    endDrag(Drag::Interrupted);
}

bool ViewInput::isReleaseLost() const { return !inputDevices().isDown(Button::Left); }

bool ViewInput::keyPressed(int key) { return key == key::Escape && cancelDrag(); }

bool ViewInput::cancelDrag()
{
    if (!gesture_ || !gesture_->drag)
        return false;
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
