// A drag that carries something from the pane to wherever it can be dropped: see tools/drag_and_drop.h.
#pragma once

#include "tools/activity.h"
#include "tools/drag_payloads.h"

namespace qorin {

class Carry final : public Drag {
public:
    // The press is in the pane.
    Carry(IQorinView& view, PixelPoint press, const DragAndDropAble& payload);

    bool changesScene() const override { return false; } // but the drop does, wherever that is
    void moveTo(IQorinView&, PixelPoint pointer) override { pointer_ = pointer; }
    void end(IQorinView& view, Ending ending) override;

private:
    PixelPoint pointer_; // on the screen
    std::shared_ptr<const void> drag_;
};

} // namespace qorin
