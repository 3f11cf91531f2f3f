#include "tools/smart_perspective.h"

#include "tools/approach.h"
#include "tools/camera_tool.h"
#include "tools/under_pointer.h"
#include "workspace/i_qorin_view.h"
#include "workspace/visu_params_x.h"

namespace qorin {

namespace {

class PerspectiveDrag final : public CameraDrag {
public:
    PerspectiveDrag(IQorinView& view, PixelPoint press, float distance)
        : CameraDrag(view, press, TravelUnit::Pixels),
          distance_(distance),
          approach_(distance, 100 * distance)
    {
    }

private:
    void move(VisuParamsAttributes& camera, const VisuParamsAttributes& start, Vect2 way) override
    {
        // The camera goes as far as its focal length can follow.
        const float wanted = approach_.distanceAfter(-(way.x + way.y)) / distance_;
        camera.setFocalLength(start.getFocalLength() * wanted);
        const float factor = camera.getFocalLength() / start.getFocalLength();
        camera.setPosition(start.getPosition() + getAxes(start).z * (distance_ * (1 - factor)));
    }

    const float distance_; // of the target, straight ahead
    const Approach approach_;
};

class SmartPerspective final : public Activity {
public:
    std::unique_ptr<Drag> beginDrag(IQorinView& view, PixelPoint press) override
    {
        const VisuParamsX& camera = view.getVisuParams();
        const QorObject* const object = camera.getObject();
        if (!camera.hasPerspective() || !object)
            return nullptr;
        const std::optional<Pick> pick = pickUnder(view, press);
        const Vect3 target = pick ? toScene(camera, *pick) : object->getBox().center();
        const float distance = dot(target - camera.getPosition(), getAxes(camera).z);
        return distance > 0 ? std::make_unique<PerspectiveDrag>(view, press, distance) : nullptr;
    }
};

} // namespace

std::unique_ptr<Activity> makeSmartPerspective() { return std::make_unique<SmartPerspective>(); }

} // namespace qorin
