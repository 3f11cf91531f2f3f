#include "tools/color_pipette.h"

#include "tools/carry.h"
#include "workspace/i_qorin_view.h"

namespace qorin {

namespace {

class ColorPipette final : public Activity {
    std::unique_ptr<Drag> beginDrag(IQorinView& view, PixelPoint press) override
    {
        const std::optional<Color24> color = view.getShownColor(press);
        return color ? std::make_unique<Carry>(view, press, PlanoColorDAD{*color}) : nullptr;
    }
};

} // namespace

std::unique_ptr<Activity> makeColorPipette() { return std::make_unique<ColorPipette>(); }

} // namespace qorin
