// What the user has in hand, from where it was taken to the view of any player. There is one pointer, and so
// there is one of this in the process.
//
// Most drags begin in a window of the host, which hears the release of the button instead of a view. So the
// player that started the drag asks in its ticks what was pressed outside all views. Either way a thing goes
// where the pointer was then, and not where it is when a busy player comes to it.
#pragma once

#include "platform/input_devices.h"
#include "tools/drag_payloads.h"

#include <memory>

namespace qorin {

class IQorinView;

class DragAndDrop {
public:
    // Takes the place of what was in hand before. The drag ends with this view at the latest.
    void startDrag(IQorinView& source, const DragAndDropAble& payload);
    bool isDragging() const { return carried_ != nullptr; }

    // Tells one drag from the next. Null while there is none.
    std::shared_ptr<const void> getDrag() const { return carried_; }

    // Drops it there on the screen, and leaves it in hand to be dropped again: by a click of the right
    // button.
    void dropAt(PixelPoint pointer);

    // Drops it there, unless there was a drop in between. Answers whether anything was dropped at all.
    bool endDrag(PixelPoint pointer);

    // The same for a drag that somebody has seen before. A script may have begun another one, which goes on.
    void endDrag(const std::shared_ptr<const void>& drag, PixelPoint pointer);

    void cancelDrag();

    // Does what the user has meant by what he has pressed outside all views. A view asks for that before it
    // goes on with what he has pressed there since.
    void catchUp(const IQorinView& view);

    // In every tick of a player.
    void tick(IQorinView& view);
    void viewCloses(const IQorinView& view);

private:
    struct Carried {
        const IQorinView* source; // which may have gone: never used but to compare it
        DragAndDropAble payload;
        bool isDropped = false;
    };

    std::shared_ptr<Carried> carried_;
};

DragAndDrop& dragAndDrop();

} // namespace qorin
