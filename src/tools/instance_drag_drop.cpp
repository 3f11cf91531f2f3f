#include "tools/instance_drag_drop.h"

#include "tools/carry.h"
#include "tools/instance_tool.h"
#include "tools/under_pointer.h"
#include "workspace/host_events.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"

namespace qorin {

namespace {

// The host hears of the end when something has changed.
class CarryInstance final : public Carry {
public:
    using Carry::Carry;

    void begin(IQorinView& view) override
    {
        Carry::begin(view);
        view.getApplication().fireEvent(host_event::ToolActionStarting, IQorinApplication::Synchronous);
    }

private:
    void dropped(IQorinView& view) override
    {
        view.getApplication().fireEvent(host_event::ToolActionFinished, IQorinApplication::Synchronous);
    }
};

class InstanceDragDrop final : public SelectingTool {
public:
    std::unique_ptr<Drag> beginDrag(IQorinView& view, PixelPoint press) override
    {
        SO* const instance = selectUnder(view, press);
        if (!instance || instance->isFrozen())
            return nullptr;
        return std::make_unique<CarryInstance>(view, press, MoveSODAD(instance));
    }
};

} // namespace

std::unique_ptr<Activity> makeInstanceDragDrop() { return std::make_unique<InstanceDragDrop>(); }

} // namespace qorin
