#include "tools/drag_and_drop.h"

#include "platform/cursor.h"
#include "tools/dad_receiver.h"
#include "tools/drops.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/player_settings.h"
#include "workspace/undo.h"

#include <utility>

namespace qorin {

namespace {

// Milliseconds between two looks at where the pointer is, where nothing else brings a tick.
constexpr int LookPeriod = 20;

bool dropOnViewAt(const DragAndDropAble& payload, PixelPoint pointer, DropMode mode)
{
    IQorinApplication* const player = findPlayerAt(pointer);
    if (!player)
        return false;
    if (mode == DropMode::Drop && player->getSettings().inquiryOnly)
        return false;
    const auto held = player->hold();
    const auto point = player->getView().findPoint(pointer);
    if (!point)
        return false;
    const auto before = mode == DropMode::Drop ? takeSnapshot(*player) : nullptr;
    const bool isDropped = drop(player->getView(), payload, *point, mode);
    pushUndo(*player, before);
    return isDropped;
}

bool dropUnder(PixelPoint pointer, const DragAndDropAble& payload, DropMode mode)
{
    DADReceiver* const receiver = findReceiverAt(pointer);
    if (!receiver)
        return dropOnViewAt(payload, pointer, mode);
    return !isGone(payload) && receiver->canDrop(payload) &&
           (mode == DropMode::Check || receiver->drop(payload));
}

} // namespace

void DragAndDrop::startDrag(IQorinView& source, const DragAndDropAble& payload)
{
    carried_ = std::make_shared<Carried>(Carried{&source, payload});
    inputDevices().watchPresses(true);
    source.getApplication().requestTick();
}

void DragAndDrop::dropAt(PixelPoint pointer)
{
    const auto carried = carried_; // the host may start another drag meanwhile
    if (carried && dropUnder(pointer, carried->payload, DropMode::Drop))
        carried->isDropped = true;
}

bool DragAndDrop::endDrag(PixelPoint pointer)
{
    const auto carried = carried_;
    cancelDrag();
    return carried && (carried->isDropped || dropUnder(pointer, carried->payload, DropMode::Drop));
}

void DragAndDrop::endDrag(const std::shared_ptr<const void>& drag, PixelPoint pointer)
{
    if (drag && drag == carried_)
        endDrag(pointer);
}

void DragAndDrop::cancelDrag()
{
    if (!std::exchange(carried_, nullptr))
        return;
    inputDevices().watchPresses(false);
    showDropCursor(DropCursor::None);
}

void DragAndDrop::catchUp(const IQorinView& view)
{
    const auto carried = carried_;
    for (const Press& press : inputDevices().takePresses()) {
        if (!carried || carried != carried_) // the rest was not meant for another thing
            return;
        if (press.what == Press::Escape)
            cancelDrag();
        else if (press.what == Press::RightPress)
            dropAt(press.pointer);
        else if (!view.isDragging()) // else its tool hears of it, and tells the host
            endDrag(press.pointer);
    }
}

void DragAndDrop::tick(IQorinView& view)
{
    if (!carried_ || carried_->source != &view)
        return;
    catchUp(view);
    if (carried_ && isGone(carried_->payload))
        cancelDrag();
    if (!carried_)
        return;
    const bool canDrop = dropUnder(inputDevices().pointer(), carried_->payload, DropMode::Check);
    showDropCursor(canDrop ? DropCursor::Possible : DropCursor::Impossible);
    view.getApplication().requestTickWithin(LookPeriod);
}

void DragAndDrop::viewCloses(const IQorinView& view)
{
    if (carried_ && carried_->source == &view)
        cancelDrag();
}

DragAndDrop& dragAndDrop()
{
    // Never destroyed: it may watch a scene that a host leaves behind at its end.
    static DragAndDrop& instance = *new DragAndDrop;
    return instance;
}

} // namespace qorin
