#include "tools/instance_drag_drop.h"

#include "player/i_qorin_application.h"
#include "tools/instance_tool.h"
#include "tools/under_pointer.h"
#include "view/drag_and_drop.h"
#include "view/i_qorin_view.h"

namespace qorin {

namespace {

class CarryInstance final : public Drag {
public:
    CarryInstance(SO& instance, PixelPoint press) : instance_(&instance), pointer_(press) {}

    void begin(IQorinView& view) override
    {
        dragAndDrop().startDrag(view, MoveSODAD(instance_.get()));
        drag_ = dragAndDrop().getDrag();
        view.getApplication().fireEvent("ToolActionStarting", IQorinApplication::Synchronous);
    }

    void moveTo(IQorinView&, PixelPoint pointer) override { pointer_ = pointer; }

    // The host hears of the end when something has changed.
    void end(IQorinView& view, Ending ending) override
    {
        if (dragAndDrop().getDrag() != drag_) // a script has put something else in the user's hand
            return;
        if (ending == Cancelled)
            dragAndDrop().cancelDrag();
        else if (dragAndDrop().endDrag(pointer_))
            view.getApplication().fireEvent("ToolActionFinished", IQorinApplication::Synchronous);
    }

private:
    const NodeWatch<SO> instance_;
    PixelPoint pointer_; // on the screen
    std::shared_ptr<const void> drag_;
};

class InstanceDragDrop final : public SelectingTool {
public:
    std::unique_ptr<Drag> beginDrag(IQorinView& view, PixelPoint press) override
    {
        SO* const instance = selectUnder(view, press);
        if (!instance || instance->isFrozen())
            return nullptr;
        return std::make_unique<CarryInstance>(*instance, toScreen(view, press));
    }
};

} // namespace

std::unique_ptr<Activity> makeInstanceDragDrop() { return std::make_unique<InstanceDragDrop>(); }

} // namespace qorin
