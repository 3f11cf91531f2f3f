#include "tools/measure.h"

#include "core/units.h"
#include "platform/pane.h"
#include "tools/under_pointer.h"
#include "workspace/i_qorin_view.h"
#include "workspace/visu_params_x.h"

namespace qorin {

namespace {

class MeasureDrag final : public Drag {
public:
    explicit MeasureDrag(PixelPoint press) : from_(press) {}

    bool changesScene() const override { return false; }

    void moveTo(IQorinView& view, PixelPoint pointer) override
    {
        const PixelPoint to = toPane(view, pointer);
        const VisuParamsX& camera = view.getVisuParams();
        const float step = view.getPlace().pixelRatio * camera.unitInScene() / camera.getScale();
        view.setFigures({{Figure::Line, from_, to, {}},
                         {Figure::Label, to, to, {}, formatLength(distance(from_, to) * step)}});
    }

    void end(IQorinView& view, Ending) override { view.setFigures({}); }

private:
    const PixelPoint from_;
};

class Measure final : public Activity {
public:
    std::unique_ptr<Drag> beginDrag(IQorinView&, PixelPoint press) override
    {
        return std::make_unique<MeasureDrag>(press);
    }
};

} // namespace

std::unique_ptr<Activity> makeMeasure() { return std::make_unique<Measure>(); }

} // namespace qorin
