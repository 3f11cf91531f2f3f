// The tools that work on an instance. A click selects it, or nothing; a drag begins on one that is not
// frozen, and leaves a copy behind when Control is held. A drag that is cancelled, or cannot end where it is
// dropped, takes the copy away again and puts the instance back.
//
// Many of them are a function, and a line in the table:
//
//     void grow(SO& instance, const InstancePlace& start, Vect2 way);
//
//     {InstanceSizing, "InstanceSizing", "", InstanceSize, instanceTool<TravelUnit::Exponents, grow>, ...}
#pragma once

#include "plano/planogram_change.h"
#include "tools/travel_drag.h"

#include <optional>

namespace qorin {

class QorAnimation;

// What tools change of an instance: taken before they do.
struct InstancePlace {
    explicit InstancePlace(const SO& instance);

    // An animation that records gets its keys now: one for a whole drag, and none for a drag that is taken
    // back.
    void keepChange(SO& instance) const;
    bool isKept(const SO& instance) const;
    void putBack(SO& instance) const;

    Vect3 position, orientation;
    float size;

private:
    void applyTo(SO& instance, QorAnimation* animation = nullptr) const;
};

// Every step starts from the place at the press. The drag ends by itself when the instance goes.
class InstanceDrag : public TravelDrag {
public:
    bool hasChangedScene() const final { return instance_ && !start_.isKept(*instance_); }

protected:
    // A part of a planogram has to find room where it is dropped.
    enum class Room { Any, InPlanogram };
    InstanceDrag(IQorinView& view, PixelPoint press, TravelUnit unit, SO& instance, Room room = Room::Any);

    virtual void change(SO& instance, const InstancePlace& start, Vect2 way) = 0;
    // Where it is dropped. What this changes is undone together with the drag. False, and nothing has changed
    // but the instance, when that cannot stay there.
    virtual bool settle(IQorinView& /*view*/, SO& /*instance*/) { return true; }
    // Whether an animation that records may take it back when it ends. Others may have come to its place.
    virtual bool isFilmed() const { return true; }

private:
    friend class InstanceTool;

    void begin(IQorinView& view) final;
    void travel(IQorinView& view, Vect2& way) final;
    bool drop(IQorinView& view) final;
    void putBack(IQorinView& view) final;

    const NodeWatch<SO> instance_;
    const InstancePlace start_;
    std::optional<PlanogramChange> room_;
    std::optional<InstancePlace> left_; // by the latest step
    Vect2 way_;
    bool leavesCopy_ = false;
    NodeWatch<SO> copy_;
};

class SelectingTool : public Activity {
public:
    bool takesClicks() const final { return true; }
    bool click(IQorinView& view, PixelPoint point) override;

protected:
    // What a press there means: it becomes the current instance. Null for nothing.
    virtual SO* select(IQorinView& view, PixelPoint point);
};

class InstanceTool : public SelectingTool {
public:
    std::unique_ptr<Drag> beginDrag(IQorinView& view, PixelPoint press) final;

private:
    virtual bool leavesCopies() const { return true; }

    // Changes nothing yet. Null refuses the drag.
    virtual std::unique_ptr<InstanceDrag> beginDragOf(IQorinView& view, PixelPoint press, SO& instance) = 0;
};

using InstanceChange = void (*)(SO& instance, const InstancePlace& start, Vect2 way);

std::unique_ptr<InstanceDrag> makeInstanceDrag(IQorinView& view, PixelPoint press, TravelUnit unit,
                                               SO& instance, InstanceChange change);
std::unique_ptr<Activity> makeInstanceTool(TravelUnit unit, InstanceChange change);

template <TravelUnit unit, InstanceChange change>
std::unique_ptr<Activity> instanceTool()
{
    return makeInstanceTool(unit, change);
}

} // namespace qorin
