#include "tools/carry.h"

#include "tools/drag_and_drop.h"
#include "tools/under_pointer.h"

namespace qorin {

Carry::Carry(IQorinView& view, PixelPoint press, const DragAndDropAble& payload)
    : pointer_(toScreen(view, press))
{
    dragAndDrop().startDrag(view, payload);
    drag_ = dragAndDrop().getDrag();
}

void Carry::end(IQorinView&, Ending ending)
{
    if (dragAndDrop().getDrag() != drag_) // a script has put something else in the user's hand
        return;
    if (ending == Dropped)
        dragAndDrop().endDrag(pointer_);
    else
        dragAndDrop().cancelDrag();
}

} // namespace qorin
