#include "tools/font_size.h"

#include "plano/planogram.h"
#include "tools/travel_drag.h"
#include "workspace/i_qorin_view.h"
#include "workspace/undo.h"
#include "workspace/view_settings.h"

#include <cmath>

namespace qorin {

namespace {

// What the letters stand on is drawn anew at once, so that undo finds the change.
void setFontScale(IQorinView& view, float scale)
{
    view.getSettings().fontScale = ViewSettings::FontScales.clamp(scale);
    updatePlanogram(view.getApplication(), PlanogramUpdate::WhenChanged);
}

class FontSizeDrag final : public TravelDrag {
public:
    FontSizeDrag(IQorinView& view, PixelPoint press)
        : TravelDrag(view, press, TravelUnit::Exponents),
          start_(view.getSettings().fontScale)
    {
    }

private:
    // Keeps its own: what the letters stand on is drawn anew, also when the user comes back to their size.
    bool changesScene() const override { return false; }
    void begin(IQorinView& view) override { before_ = takeSnapshot(view.getApplication()); }
    bool drop(IQorinView& view) override
    {
        if (view.getSettings().fontScale != start_)
            pushUndo(view.getApplication(), before_);
        return true;
    }
    void travel(IQorinView& view, Vect2& way) override
    {
        setFontScale(view, start_ * std::exp((way.x + way.y) * 1.5f));
    }
    void putBack(IQorinView& view) override { setFontScale(view, start_); }

    const float start_;
    std::shared_ptr<QorUniMemento> before_;
};

class FontSizeTool final : public Activity {
    bool takesClicks() const override { return true; }
    bool click(IQorinView& view, PixelPoint) override
    {
        changeWithUndo(view.getApplication(), [&] { setFontScale(view, 1); });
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
