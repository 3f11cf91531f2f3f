#include "tools/instance_tool.h"

#include "objects/qor_object.h"
#include "scene/qor_universe.h"
#include "tools/under_pointer.h"
#include "view/i_qorin_view.h"
#include "view/visu_params_x.h"

namespace qorin {

InstanceDrag::InstanceDrag(IQorinView& view, PixelPoint press, TravelUnit unit, SO& instance)
    : TravelDrag(view, press, unit),
      instance_(&instance)
{
}

void InstanceDrag::travel(IQorinView&, Vect2& way)
{
    if (instance_)
        change(*instance_, way);
}

bool InstanceDrag::drop(IQorinView& view)
{
    if (!instance_)
        return true;
    if (!canStay(view, *instance_))
        return false;
    record(*instance_, instance_->getUniverse()->animation);
    return true;
}

void InstanceDrag::putBack(IQorinView&)
{
    if (copy_)
        copy_->getHolder().removeSO(*copy_);
    if (!instance_)
        return;
    const bool isFrozen = instance_->isFrozen(); // by a script, since the press
    instance_->setFrozen(false);
    changeBack(*instance_);
    instance_->setFrozen(isFrozen);
}

bool InstanceTool::click(IQorinView& view, PixelPoint point)
{
    if (selectUnder(view, point))
        return true;
    view.getVisuParams().setCurrentSO(nullptr, VisuParamsX::ClearSelection);
    return false;
}

std::unique_ptr<Drag> InstanceTool::beginDrag(IQorinView& view, PixelPoint press)
{
    SO* const instance = selectUnder(view, press);
    if (!instance || instance->isFrozen())
        return nullptr;
    std::unique_ptr<InstanceDrag> drag = beginDragOf(view, press, *instance);
    if (drag && inputDevices().isKeyDown(key::Control) && !instance->getHookParent())
        drag->copy_ = instance->getHolder().duplicateSO(*instance);
    return drag;
}

} // namespace qorin
