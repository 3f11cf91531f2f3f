#include "tools/eyes_separation.h"

#include "tools/camera_tool.h"
#include "workspace/i_qorin_view.h"
#include "workspace/visu_params_x.h"

#include <utility>

namespace qorin {

namespace {

class EyesDrag final : public CameraDrag {
public:
    EyesDrag(IQorinView& view, PixelPoint press) : CameraDrag(view, press, TravelUnit::Pixels) {}

private:
    // Goes on from the current value, so that it turns back with the pointer also at its limits.
    void move(VisuParamsAttributes& camera, const VisuParamsAttributes& /*start*/, Vect2 way) override
    {
        const float all = (way.x + way.y) * 2e-4f;
        camera.setEyesSeparation(camera.getEyesSeparation() + all - std::exchange(last_, all));
    }

    bool comesBack() const override { return false; } // but for a rounding error that nobody sees

    float last_ = 0;
};

class EyesSeparation final : public Activity {
public:
    bool takesClicks() const override { return true; }

    bool click(IQorinView& view, PixelPoint) override
    {
        view.getVisuParams().setEyesSeparation(VisuParamsAttributes().getEyesSeparation());
        return true;
    }

    std::unique_ptr<Drag> beginDrag(IQorinView& view, PixelPoint press) override
    {
        return std::make_unique<EyesDrag>(view, press);
    }
};

} // namespace

std::unique_ptr<Activity> makeEyesSeparation() { return std::make_unique<EyesSeparation>(); }

} // namespace qorin
