// Something else on the screen than a view on which the user can drop what is dragged: see drag_and_drop.h.
#pragma once

#include "platform/input_devices.h"
#include "tools/drag_payloads.h"

namespace qorin {

// Takes drops for as long as it lives.
class DADReceiver {
public:
    DADReceiver();
    virtual ~DADReceiver();
    DADReceiver(const DADReceiver&) = delete;
    DADReceiver& operator=(const DADReceiver&) = delete;

    // Whether the user sees it at this point of the screen.
    virtual bool isAt(PixelPoint onScreen) const = 0;

    virtual bool canDrop(const DragAndDropAble& payload) = 0;

    // Only what can be dropped. Answers whether that has changed anything.
    virtual bool drop(const DragAndDropAble& payload) = 0;
};

DADReceiver* findReceiverAt(PixelPoint onScreen);

} // namespace qorin
