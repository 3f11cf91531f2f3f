// What the user does in a view, and who is told of it: the tool that the view has at the moment, the scripts
// of the scene, and the host.
//
// A short press is a click, a longer way with the button down a drag. A drag gets one step in a tick, with
// the latest place of the pointer, however many events there were and however long a frame takes.
//
// Who presses with something in hand means to drop that, and no tool sees it.
//
// In any script or event the host may choose another tool, delete what is dragged, or destroy the player.
// So each call holds the player and the tool that it works with, and asks again for all the rest.
#pragma once

#include "pictures/picture_geometry.h"
#include "scene/node_ref.h"
#include "tools/activity.h"
#include "tools/hover.h"

namespace qorin {

class IQorinApplication;
class QorObject;
class QorUniMemento;
struct ToolEntry;
enum class ToolId;

class ViewInput {
public:
    explicit ViewInput(IQorinView& view) : view_(view), hover_(view) {}

    // Interrupts a drag, unless the view has the tool already.
    void setActivity(ToolId id);
    void setDefaultActivity();
    void releaseActivity();

    // Null when the view has no tool.
    const ToolEntry* getTool() const { return tool_; }
    bool hasTool(ToolId id) const;

    // Which of an instance's own axes the tools work along that need one: 0 to 2.
    int getAxis() const { return axis_; }
    void setAxis(int axis) { axis_ = axis; }

    // Another object is shown.
    void objectChanged();

    void buttonPressed(PixelPoint point);
    void buttonReleased(PixelPoint point);
    void pointerMoved(PixelPoint point);
    void pointerLeft() { hover_.leave(); }

    bool isDragging() const { return gesture_ && gesture_->drag; }
    // Answers whether there was one.
    bool cancelDrag();

    // Whether the tool has nothing to work on here but what belongs to another model. It still selects.
    bool mustKeepScene() const;

    // Whether the key is none of the host's.
    bool keyPressed(int key);

    void tick();

    // The pointer is on something else now, and nobody will hear the release of the button.
    void viewHidden();

    // The view is about to go.
    void close();

private:
    // From the press of the button to its release.
    struct Gesture {
        PixelPoint press;
        bool isDrop = false;                   // of what was in hand then, even when that has gone meanwhile
        std::shared_ptr<QorUniMemento> before; // what undo brings back, if this becomes a drag
        std::shared_ptr<Drag> drag;            // once the pointer has moved far enough, and this with it:
        NodeWatch<QorObject> shown;
        PictureSize size; // of the picture
        bool isStepping = false;
    };

    void setTool(const ToolEntry* tool);
    void dropUnfittingTool();
    void clearUnusedSelection();

    void beginDrag(const std::shared_ptr<Gesture>& gesture);
    void stepDrag(const std::shared_ptr<Gesture>& gesture, PixelPoint pointer);
    void runActionScript();
    void endDrag(Drag::Ending ending);
    void endDrag(Gesture& gesture, Drag::Ending ending);
    bool hasLostItsView(const Gesture& gesture) const;
    void click(PixelPoint point, bool isDrop);

    // The release may have gone to a message box, or to another window.
    bool isReleaseLost() const;

    IQorinView& view_;
    const ToolEntry* tool_ = nullptr;
    std::shared_ptr<Activity> activity_;
    std::shared_ptr<Gesture> gesture_;
    bool mayHaveSelection_ = true;
    int axis_ = 0;
    Hover hover_;
};

} // namespace qorin
