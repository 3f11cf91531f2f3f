// A drag that carries something from the pane to wherever it can be dropped: see tools/drag_and_drop.h.
#pragma once

#include "tools/activity.h"
#include "tools/drag_payloads.h"

namespace qorin {

class Carry : public Drag {
public:
    // The press is in the pane.
    Carry(const IQorinView& view, PixelPoint press, DragAndDropAble payload);

    void begin(IQorinView& view) override;
    void moveTo(IQorinView&, PixelPoint pointer) final { pointer_ = pointer; }
    void end(IQorinView& view, Ending ending) final;

private:
    // Something has changed by it.
    virtual void dropped(IQorinView& /*view*/) {}

    const DragAndDropAble payload_;
    PixelPoint pointer_; // on the screen
    std::shared_ptr<const void> drag_;
};

} // namespace qorin
