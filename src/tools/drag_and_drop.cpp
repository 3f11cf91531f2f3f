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

// Milliseconds between two looks at the pointer and its buttons, where nothing else brings a tick.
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
    isLeftDown_ = inputDevices().isDownAnywhere(Button::Left);
    isRightDown_ = inputDevices().isDownAnywhere(Button::Right);
    source.getApplication().requestTick();
}

void DragAndDrop::dropAt(PixelPoint pointer)
{
    if (std::exchange(isRightDown_, true)) // a tick may have seen it before the view has heard of it
        return;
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

void DragAndDrop::cancelDrag()
{
    if (std::exchange(carried_, nullptr))
        showDropCursor(DropCursor::None);
}

void DragAndDrop::tick(IQorinView& view)
{
    if (!carried_ || carried_->source != &view)
        return;
    const PixelPoint pointer = inputDevices().pointer();
    const bool wasLeftDown = isLeftDown_;
    if (!view.isDragging()) // else its tool hears of the release, and tells the host
        isLeftDown_ = inputDevices().isDownAnywhere(Button::Left);
    if (isGone(carried_->payload) || inputDevices().isKeyDown(key::Escape))
        return cancelDrag();
    if (wasLeftDown && !isLeftDown_) {
        endDrag(pointer);
        return;
    }
    if (inputDevices().isDownAnywhere(Button::Right))
        dropAt(pointer);
    else
        isRightDown_ = false;
    if (!carried_)
        return;
    showDropCursor(dropUnder(pointer, carried_->payload, DropMode::Check) ? DropCursor::Possible
                                                                          : DropCursor::Impossible);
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
