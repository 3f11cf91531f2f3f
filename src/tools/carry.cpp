#include "tools/carry.h"

#include "tools/drag_and_drop.h"
#include "tools/under_pointer.h"

namespace qorin {

Carry::Carry(const IQorinView& view, PixelPoint press, DragAndDropAble payload)
    : payload_(std::move(payload)),
      pointer_(toScreen(view, press))
{
}

void Carry::begin(IQorinView& view)
{
    dragAndDrop().startDrag(view, payload_);
    drag_ = dragAndDrop().getDrag();
}

void Carry::end(IQorinView& view, Ending ending)
{
    if (dragAndDrop().getDrag() != drag_) // a script has put something else in the user's hand
        return;
    if (ending == Cancelled)
        dragAndDrop().cancelDrag();
    else if (dragAndDrop().endDrag(pointer_))
        dropped(view);
}

} // namespace qorin
