#include "tools/clip_plane.h"

#include "scene/qor_object.h"
#include "tools/camera_tool.h"
#include "tools/under_pointer.h"
#include "workspace/i_qorin_view.h"
#include "workspace/visu_params_x.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace qorin {

namespace {

void clipAt(VisuParamsAttributes& camera, float distance)
{
    camera.setFrontClip(true);
    camera.setClipDistance(distance);
}

// Where the first of it would be cut away. With the eye in its middle, a hand's breadth of a room.
float findBeginning(const VisuParamsX& camera)
{
    const Box3 scene = camera.getObject() ? camera.getObject()->getBox() : Box3();
    if (!scene.valid())
        return 0;
    float nearest = std::numeric_limits<float>::infinity();
    for (const Vect3& corner : scene.corners())
        nearest = std::min(nearest, (corner * camera.viewTransform()).z);
    return std::max(nearest, sizeOfScene(camera) / 100);
}

class ClipDrag final : public CameraDrag {
public:
    ClipDrag(IQorinView& view, PixelPoint press)
        : CameraDrag(view, press, TravelUnit::Exponents),
          beginning_(findBeginning(view.getVisuParams()))
    {
    }

private:
    void move(VisuParamsAttributes& camera, const VisuParamsAttributes& start, Vect2 way) override
    {
        const float former = start.hasFrontClip() ? start.getClipDistance() : 0;
        if (way.y != 0)
            return clipAt(camera, std::max(former, beginning_) * std::exp(way.y));
        camera.setFrontClip(start.hasFrontClip()); // no way, no plane
        camera.setClipDistance(start.getClipDistance());
    }

    const float beginning_;
};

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
        return std::make_unique<ClipDrag>(view, press);
    }
};

} // namespace

std::unique_ptr<Activity> makeClipPlane() { return std::make_unique<ClipPlane>(); }

} // namespace qorin
