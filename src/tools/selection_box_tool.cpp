#include "tools/selection_box_tool.h"

#include "core/rounding.h"
#include "platform/figures.h"
#include "platform/pane.h"
#include "scene/qor_universe.h"
#include "scene/selection_box.h"
#include "tools/under_pointer.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/visu_params_x.h"

namespace qorin {

namespace {

constexpr float Reach = 20; // of a corner, in steps of the pane
constexpr int None = -1;

SelectionBox& boxIn(IQorinView& view) { return view.getApplication().getUniverse()->makeSelectionBox(); }

// The size of the pane in points, each of which may be several pixels.
Vect2 sizeOf(const IQorinView& view)
{
    const PanePlace place = view.getPlace();
    return Vect2{static_cast<float>(place.size.width), static_cast<float>(place.size.height)} *
           (1 / place.pixelRatio);
}

PixelPoint placeOf(IQorinView& view, int corner)
{
    const Vect2 part = boxIn(view).getCorner(corner), size = sizeOf(view);
    return {roundHalfUp(part.x * size.x), roundHalfUp((1 - part.y) * size.y)};
}

int findCorner(IQorinView& view, PixelPoint point)
{
    int nearest = None;
    float least = Reach;
    for (int corner = 0; corner < 4; ++corner)
        if (const float away = distance(placeOf(view, corner), point); away < least) {
            least = away;
            nearest = corner;
        }
    return nearest;
}

void showBox(IQorinView& view, int activeCorner)
{
    constexpr Color24 Blue = Color24::rgb(0, 0, 255), Black;
    std::vector<Figure> figures;
    for (int corner = 0; corner < 4; ++corner)
        figures.push_back({Figure::Line, placeOf(view, corner), placeOf(view, (corner + 1) % 4), Blue});
    for (int corner = 0; corner < 4; ++corner) {
        const auto [x, y] = placeOf(view, corner);
        figures.push_back(
            {Figure::Block, {x - 3, y - 3}, {x + 3, y + 3}, corner == activeCorner ? Black : Blue});
    }
    view.setFigures(std::move(figures));
}

class CornerDrag final : public Drag {
public:
    CornerDrag(IQorinView& view, int corner) : corner_(corner), start_(boxIn(view).getCorner(corner)) {}

    // Where the box would be dented or turned inside out, the corner waits for the pointer to come back.
    void moveTo(IQorinView& view, PixelPoint pointer) override
    {
        const PixelPoint point = toPane(view, pointer);
        const Vect2 size = sizeOf(view);
        boxIn(view).setCorner(
            corner_, {static_cast<float>(point.x) / size.x, 1 - static_cast<float>(point.y) / size.y}, true);
        showBox(view, corner_);
    }

    void end(IQorinView& view, Ending ending) override
    {
        if (ending == Cancelled)
            boxIn(view).setCorner(corner_, start_, false);
    }

private:
    const int corner_;
    const Vect2 start_;
};

class SelectionBoxTool final : public Activity {
public:
    bool takesClicks() const override { return true; }

    bool click(IQorinView& view, PixelPoint point) override
    {
        corner_ = findCorner(view, point);
        return true;
    }

    std::unique_ptr<Drag> beginDrag(IQorinView& view, PixelPoint press) override
    {
        corner_ = findCorner(view, press);
        return corner_ == None ? nullptr : std::make_unique<CornerDrag>(view, corner_);
    }

    void update(IQorinView& view) override { showBox(view, corner_); }

private:
    int corner_ = None; // that was clicked on or moved last
};

} // namespace

void showSelectionBox(IQorinView& view)
{
    if (view.getApplication().getUniverse()->getSelectionBox())
        showBox(view, None);
}

std::unique_ptr<Activity> makeSelectionBoxTool() { return std::make_unique<SelectionBoxTool>(); }

} // namespace qorin
