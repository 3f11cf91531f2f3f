#include "tools/instance_drag_drop.h"

#include "tools/carry.h"
#include "tools/instance_tool.h"
#include "tools/under_pointer.h"

namespace qorin {

namespace {

class InstanceDragDrop final : public SelectingTool {
public:
    // Also one into the void is over.
    bool click(IQorinView& view, PixelPoint point) override
    {
        SelectingTool::click(view, point);
        return true;
    }

    std::unique_ptr<Drag> beginDrag(IQorinView& view, PixelPoint press) override
    {
        SO* const instance = selectUnder(view, press);
        if (!instance || instance->isFrozen())
            return nullptr;
        return std::make_unique<Carry>(view, press, MoveSODAD(instance));
    }
};

} // namespace

std::unique_ptr<Activity> makeInstanceDragDrop() { return std::make_unique<InstanceDragDrop>(); }

} // namespace qorin
