#include "tools/aim.h"

#include "scene/qor_object.h"
#include "scene/rotation.h"
#include "tools/instance_tool.h"
#include "tools/under_pointer.h"
#include "tools/view_input.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/undo.h"
#include "workspace/visu_params_x.h"

#include <utility>

namespace qorin {

namespace {

// The orientation counts from the hook on which the instance hangs.
Mat3 getSurroundings(const SO& instance)
{
    const HooksAssociation* const hooks = instance.getAssociation();
    return hooks ? hooks->parentHook->frameMatrix().linear * hooks->parent->getMatrix().linear : Mat3();
}

// Nothing happens where the user points at no surface.
void aimAt(IQorinView& view, PixelPoint point, SO& instance)
{
    const std::optional<Pick> pick = pickUnder(view, point);
    if (!pick)
        return;
    const Vect3 way = toScene(view.getVisuParams(), *pick) - instance.getAbsolutePosition();
    if (way != Vect3())
        instance.setOrientation(frameToEuler(way * inverse(getSurroundings(instance))));
}

class AimDrag final : public Drag {
public:
    explicit AimDrag(SO& instance) : instance_(&instance), start_(instance) {}

    void moveTo(IQorinView& view, PixelPoint pointer) override
    {
        if (instance_)
            aimAt(view, toPane(view, pointer), *instance_);
    }

    void end(IQorinView&, Ending ending) override
    {
        if (instance_ && ending == Cancelled)
            start_.putBack(*instance_);
        else if (instance_)
            start_.keepChange(*instance_);
    }

private:
    const NodeWatch<SO> instance_;
    const InstancePlace start_;
};

class Aim final : public Activity {
public:
    bool takesClicks() const override { return true; }
    Cursor getCursor(IQorinView&, PixelPoint) const override
    {
        return isAiming_ ? Cursor::Cross : Cursor::Arrow;
    }

    bool click(IQorinView& view, PixelPoint point) override
    {
        isAiming_ = !isAiming_ || view.getInput().mustKeepScene();
        if (isAiming_) {
            selectUnder(view, point);
        } else if (SO* const instance = view.getVisuParams().getCurrentSO()) {
            changeWithUndo(view.getApplication(), [&] {
                const InstancePlace start(*instance);
                aimAt(view, point, *instance);
                start.keepChange(*instance);
            });
        }
        return true;
    }

    std::unique_ptr<Drag> beginDrag(IQorinView& view, PixelPoint) override
    {
        SO* const instance = view.getVisuParams().getCurrentSO();
        return std::exchange(isAiming_, false) && instance ? std::make_unique<AimDrag>(*instance) : nullptr;
    }

private:
    bool isAiming_ = false; // the next click or drag says where to
};

} // namespace

std::unique_ptr<Activity> makeAim() { return std::make_unique<Aim>(); }

} // namespace qorin
