#include "tools/pan.h"

#include "platform/pane.h"
#include "scene/qor_object.h"
#include "tools/camera_tool.h"
#include "tools/under_pointer.h"
#include "workspace/i_qorin_view.h"
#include "workspace/visu_params_x.h"

namespace qorin {

namespace {

class PanDrag final : public CameraDrag {
public:
    PanDrag(IQorinView& view, PixelPoint press, float pixel)
        : CameraDrag(view, press, TravelUnit::Pixels),
          pixel_(pixel)
    {
    }

private:
    void move(VisuParamsAttributes& camera, const VisuParamsAttributes& start, Vect2 way) override
    {
        const Mat3 axes = getAxes(camera);
        camera.setPosition(start.getPosition() - (axes.x * way.x + axes.y * way.y) * pixel_);
    }

    const float pixel_; // how long it is in the scene, at the distance of what is pressed on
};

// By the camera. Where nothing is pressed on, the far side of the scene counts.
float findDepth(IQorinView& view, PixelPoint press)
{
    if (const std::optional<Pick> pick = pickUnder(view, press))
        return pick->point.z;
    const VisuParamsX& camera = view.getVisuParams();
    const Box3 box = camera.getObject() ? camera.getObject()->getBox() : Box3();
    return box.valid() ? box.transformed(camera.viewTransform()).max.z : 0;
}

class Pan final : public Activity {
public:
    std::unique_ptr<Drag> beginDrag(IQorinView& view, PixelPoint press) override
    {
        const VisuParamsX& camera = view.getVisuParams();
        const float unit = camera.unitInScene();
        if (!camera.hasPerspective())
            return std::make_unique<PanDrag>(view, press, unit / camera.getScale());
        const float depth = findDepth(view, press);
        if (depth < 1e-20f)
            return nullptr;
        const auto width = static_cast<float>(view.getPlace().size.width);
        return std::make_unique<PanDrag>(view, press, unit * depth / camera.scaledFocalLength(width));
    }
};

} // namespace

std::unique_ptr<Activity> makePan() { return std::make_unique<Pan>(); }

} // namespace qorin
