// A mouse tool, as the view knows it: what a click does, and a drag. Each view has one at a time.
//
//     class Eraser : public Activity {
//         bool takesClicks() const override { return true; }
//         bool click(IQorinView& view, PixelPoint point) override;
//     };
//
// A tool gets its names in tool_table.cpp. What a drag needs to remember stands in the Drag and goes with it,
// so that most tools have no state at all. Anything may go while a tool runs scripts or tells the host
// something: look up again afterwards what is needed, or hold it by a NodeWatch.
//
// The view tells the host when a drag begins and ends, and keeps its step of undo.
//
// Points are in the pane unless they are said to be on the screen.
#pragma once

#include "core/str.h"
#include "platform/cursor.h"
#include "platform/input_devices.h"

#include <memory>

namespace qorin {

class IQorinView;

// From the moment when the pointer has moved with the button down to the button's release.
class Drag {
public:
    virtual ~Drag() = default;

    // One that does is a step of undo. To remember a large scene takes a while, so the others say that they
    // do not.
    virtual bool changesScene() const { return true; }

    // Whether it certainly has, once it is over. To compare the scenes takes as long as to remember one.
    virtual bool hasChangedScene() const { return false; }

    // The first change. What the tool does before that is not undone.
    virtual void begin(IQorinView& /*view*/) {}

    // Once a tick, also while the pointer stands still. The point is on the screen. What goes on by itself
    // asks the player for the next tick.
    virtual void moveTo(IQorinView& view, PixelPoint pointer) = 0;

    // A drag is interrupted when the tool goes in the middle of it, or the window, or when that shows another
    // object: what has moved stays where it is, and what the release was to bring about does not come. A
    // cancelled drag puts back whatever it has changed.
    enum Ending { Dropped, Interrupted, Cancelled };
    virtual void end(IQorinView& view, Ending ending) = 0;
};

class Activity {
public:
    virtual ~Activity() = default;

    // The host hears when a click begins, and its end only when `click` answers that something came of it.
    virtual bool takesClicks() const { return false; }
    virtual bool click(IQorinView& /*view*/, PixelPoint /*point*/) { return false; }

    // Once a tick: for what the tool shows over the picture as long as the view has it.
    virtual void update(IQorinView& /*view*/) {}

    // What the pointer looks like there, except where a click runs a script. And what it has to say there
    // when the scene says nothing.
    virtual Cursor getCursor(IQorinView& /*view*/, PixelPoint /*point*/) const { return Cursor::Arrow; }
    virtual Str getTooltip(IQorinView& /*view*/, PixelPoint /*point*/) const { return {}; }

    // How far the pointer goes with the button down before that is a drag, in steps of the pane. A drag that
    // then goes on by itself is one of tools/steered_drag.h.
    static constexpr float UsualDragThreshold = 5;
    virtual float getDragThreshold() const { return UsualDragThreshold; }

    // Null refuses the drag.
    virtual std::unique_ptr<Drag> beginDrag(IQorinView& /*view*/, PixelPoint /*press*/) { return nullptr; }
};

} // namespace qorin
