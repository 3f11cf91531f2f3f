// The tools that work on an instance. A click selects it, or nothing; a drag begins on one that is not
// frozen, and leaves a copy behind when Control is held. A drag that is cancelled, or cannot end where it is
// dropped, takes the copy away again and puts the instance back.
#pragma once

#include "scene/node_ref.h"
#include "tools/travel_drag.h"

namespace qorin {

class QorAnimation;
class SO;

// Ends by itself when the instance goes.
class InstanceDrag : public TravelDrag {
protected:
    InstanceDrag(IQorinView& view, PixelPoint press, TravelUnit unit, SO& instance);

    // From how it was at the press, by all the way since then.
    virtual void change(SO& instance, Vect2 way) = 0;
    virtual void changeBack(SO& instance) = 0;
    virtual bool canStay(IQorinView& /*view*/, const SO& /*instance*/) { return true; }

    // An animation that records gets one key, at the end.
    virtual void record(SO& instance, QorAnimation& animation) = 0;

private:
    friend class InstanceTool;

    void travel(IQorinView& view, Vect2& way) final;
    bool drop(IQorinView& view) final;
    void putBack(IQorinView& view) final;

    const NodeWatch<SO> instance_;
    NodeWatch<SO> copy_;
};

class InstanceTool : public Activity {
public:
    bool takesClicks() const final { return true; }
    bool click(IQorinView& view, PixelPoint point) final;
    std::unique_ptr<Drag> beginDrag(IQorinView& view, PixelPoint press) final;

private:
    // Changes nothing yet. Null refuses the drag.
    virtual std::unique_ptr<InstanceDrag> beginDragOf(IQorinView& view, PixelPoint press, SO& instance) = 0;
};

} // namespace qorin
