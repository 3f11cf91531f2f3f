#include "tools/font_size.h"

#include "tools/travel_drag.h"
#include "workspace/i_qorin_view.h"
#include "workspace/view_settings.h"

#include <cmath>

namespace qorin {

namespace {

class FontSizeDrag final : public TravelDrag {
public:
    FontSizeDrag(IQorinView& view, PixelPoint press)
        : TravelDrag(view, press, TravelUnit::Exponents),
          start_(view.getSettings().fontScale)
    {
    }

private:
    bool changesScene() const override { return false; }
    void travel(IQorinView& view, Vect2& way) override
    {
        view.getSettings().fontScale =
            ViewSettings::FontScales.clamp(start_ * std::exp((way.x + way.y) * 1.5f));
    }
    void putBack(IQorinView& view) override { view.getSettings().fontScale = start_; }

    const float start_;
};

class FontSizeTool final : public Activity {
    bool takesClicks() const override { return true; }
    bool click(IQorinView& view, PixelPoint) override
    {
        view.getSettings().fontScale = 1;
        return true;
    }
    std::unique_ptr<Drag> beginDrag(IQorinView& view, PixelPoint press) override
    {
        return std::make_unique<FontSizeDrag>(view, press);
    }
};

} // namespace

std::unique_ptr<Activity> makeFontSize() { return std::make_unique<FontSizeTool>(); }

} // namespace qorin
