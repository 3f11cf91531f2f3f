#include "tools/clip_plane.h"

#include "tools/camera_tool.h"
#include "tools/under_pointer.h"
#include "workspace/i_qorin_view.h"
#include "workspace/visu_params_x.h"

#include <algorithm>
#include <cmath>

namespace qorin {

namespace {

void clipAt(VisuParamsAttributes& camera, float distance)
{
    camera.setFrontClip(true);
    camera.setClipDistance(distance);
}

void moveClip(VisuParamsAttributes& camera, const VisuParamsAttributes& start, Vect2 way)
{
    clipAt(camera, std::max(start.getClipDistance(), 1e-6f) * std::exp(way.y)); // 0 would stay 0
}

class ClipPlane final : public Activity {
public:
    bool takesClicks() const override { return true; }

    bool click(IQorinView& view, PixelPoint point) override
    {
        const std::optional<Pick> pick = pickUnder(view, point);
        if (pick)
            clipAt(view.getVisuParams(), pick->point.z * 1.0001f);
        return pick.has_value();
    }

    std::unique_ptr<Drag> beginDrag(IQorinView& view, PixelPoint press) override
    {
        return drags_->beginDrag(view, press);
    }

private:
    const std::unique_ptr<Activity> drags_ = cameraTool<TravelUnit::Exponents, moveClip>();
};

} // namespace

std::unique_ptr<Activity> makeClipPlane() { return std::make_unique<ClipPlane>(); }

} // namespace qorin
