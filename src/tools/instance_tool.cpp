#include "tools/instance_tool.h"

#include "plano/elements.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"
#include "tools/under_pointer.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/visu_params_x.h"

namespace qorin {

InstancePlace::InstancePlace(const SO& instance)
    : position(instance.getPosition()),
      orientation(instance.getOrientation()),
      size(instance.getSize())
{
}

// Only what differs, so that an animation gets no key for the rest.
void InstancePlace::applyTo(SO& instance, QorAnimation* animation) const
{
    if (instance.getPosition() != position)
        instance.setPosition(position, animation);
    if (instance.getOrientation() != orientation)
        instance.setOrientation(orientation, animation);
    instance.setSize(size);
}

void InstancePlace::keepChange(SO& instance) const
{
    const InstancePlace end(instance);
    applyTo(instance);
    end.applyTo(instance, &instance.getUniverse()->animation);
}

bool InstancePlace::isKept(const SO& instance) const
{
    return instance.getPosition() == position && instance.getOrientation() == orientation &&
           instance.getSize() == size;
}

void InstancePlace::putBack(SO& instance) const
{
    const SO::Thaw thaw(instance); // a script may have frozen it since the press
    applyTo(instance);
}

InstanceDrag::InstanceDrag(IQorinView& view, PixelPoint press, TravelUnit unit, SO& instance, Room room)
    : TravelDrag(view, press, unit),
      instance_(&instance),
      start_(instance)
{
    if (room == Room::InPlanogram)
        room_.emplace(instance);
}

void InstanceDrag::begin(IQorinView&)
{
    if (leavesCopy_ && instance_)
        copy_ = instance_->getHolder().duplicateSO(*instance_);
}

void InstanceDrag::travel(IQorinView&, Vect2& way)
{
    if (!instance_)
        return;
    if (!room_)
        return change(*instance_, start_, way);
    // A pointer that stands still changes nothing. A statement may have: others find the part where it was.
    if (way == way_ && left_ && left_->isKept(*instance_))
        return;
    room_->beginStep();
    change(*instance_, InstancePlace(*instance_), way);
    room_->endStep();
    way_ = way;
    left_.emplace(*instance_);
}

bool InstanceDrag::drop(IQorinView& view)
{
    if (room_ && left_) // a statement may have come since the latest step
        travel(view, way_);
    if (!instance_)
        return true;
    if (!settle(view, *instance_) || (room_ && !room_->settle()))
        return false;
    if (isFilmed())
        start_.keepChange(*instance_);
    return true;
}

void InstanceDrag::putBack(IQorinView&)
{
    if (copy_)
        copy_->getHolder().removeSO(*copy_);
    if (room_)
        room_->takeBack();
    else if (instance_)
        start_.putBack(*instance_);
}

SO* SelectingTool::select(IQorinView& view, PixelPoint point) { return selectUnder(view, point); }

bool SelectingTool::click(IQorinView& view, PixelPoint point)
{
    if (select(view, point))
        return true;
    view.getVisuParams().setCurrentSO(nullptr, VisuParamsX::ClearSelection);
    return false;
}

std::unique_ptr<Drag> InstanceTool::beginDrag(IQorinView& view, PixelPoint press)
{
    SO* const instance = select(view, press);
    if (!instance || instance->isFrozen())
        return nullptr;
    std::unique_ptr<InstanceDrag> drag = beginDragOf(view, press, *instance);
    if (drag)
        drag->leavesCopy_ =
            leavesCopies() && inputDevices().isKeyDown(key::Control) && !instance->getHookParent();
    return drag;
}

namespace {

class PlainInstanceDrag final : public InstanceDrag {
public:
    PlainInstanceDrag(IQorinView& view, PixelPoint press, TravelUnit unit, SO& instance, InstanceChange how)
        : InstanceDrag(view, press, unit, instance,
                       view.getApplication().getPlanogram() && isPlanoItem(*instance.getObject())
                           ? Room::InPlanogram // what has become larger needs more
                           : Room::Any),
          change_(how)
    {
    }

private:
    void change(SO& instance, const InstancePlace& start, Vect2 way) override
    {
        change_(instance, start, way);
    }

    const InstanceChange change_;
};

} // namespace

std::unique_ptr<InstanceDrag> makeInstanceDrag(IQorinView& view, PixelPoint press, TravelUnit unit,
                                               SO& instance, InstanceChange change)
{
    return std::make_unique<PlainInstanceDrag>(view, press, unit, instance, change);
}

namespace {

class PlainInstanceTool final : public InstanceTool {
public:
    PlainInstanceTool(TravelUnit unit, InstanceChange change) : unit_(unit), change_(change) {}

private:
    std::unique_ptr<InstanceDrag> beginDragOf(IQorinView& view, PixelPoint press, SO& instance) override
    {
        return makeInstanceDrag(view, press, unit_, instance, change_);
    }

    const TravelUnit unit_;
    const InstanceChange change_;
};

} // namespace

std::unique_ptr<Activity> makeInstanceTool(TravelUnit unit, InstanceChange change)
{
    return std::make_unique<PlainInstanceTool>(unit, change);
}

} // namespace qorin
