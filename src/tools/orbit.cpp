#include "tools/orbit.h"

#include "core/angles.h"
#include "scene/qor_object.h"
#include "tools/camera_tool.h"
#include "tools/under_pointer.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/player_settings.h"
#include "workspace/visu_params_x.h"

namespace qorin {

namespace {

bool isUpsideDown(const VisuParamsAttributes& camera)
{
    const float pitch = wrapAngle(camera.getOrientation().y);
    return pitch >= Pi / 2 && pitch <= 3 * Pi / 2;
}

class OrbitDrag final : public CameraDrag {
public:
    OrbitDrag(IQorinView& view, PixelPoint press, const Vect3& center)
        : CameraDrag(view, press, TravelUnit::Radians),
          center_(center),
          seen_(center * view.getVisuParams().viewTransform()),
          yawSign_(isUpsideDown(view.getVisuParams()) ? 1.0f : -1.0f)
    {
    }

private:
    void move(VisuParamsAttributes& camera, const VisuParamsAttributes& start, Vect2 way) override
    {
        const Vect3& angles = start.getOrientation();
        VisuParamsAttributes turned = start;
        turned.setOrientation({angles.x + yawSign_ * way.x, angles.y - way.y, angles.z});
        const Mat4 transform = turned.viewTransform();
        const Vect3 shift = (center_ * transform - seen_) * inverse(transform.linear);
        camera.setOrientation(turned.getOrientation());
        camera.setPosition(start.getPosition() + shift);
    }

    const Vect3 center_, seen_; // in the scene, and by the camera
    const float yawSign_;       // the scene follows the pointer also when it stands on its head
};

Vect3 findCenter(IQorinView& view, PixelPoint press, OrbitMode mode)
{
    const VisuParamsX& camera = view.getVisuParams();
    if (mode == OrbitMode::Position)
        return view.getApplication().getSettings().orbitCenter;
    if (mode == OrbitMode::Pick)
        if (const std::optional<Pick> pick = pickUnder(view, press))
            return toScene(camera, *pick);
    return camera.getObject() ? camera.getObject()->getBox().center() : Vect3();
}

class Orbit final : public Activity {
public:
    explicit Orbit(bool isAroundMiddle) : isAroundMiddle_(isAroundMiddle) {}

    std::unique_ptr<Drag> beginDrag(IQorinView& view, PixelPoint press) override
    {
        const OrbitMode mode =
            isAroundMiddle_ ? OrbitMode::ObjectCenter : view.getApplication().getSettings().orbitMode;
        return std::make_unique<OrbitDrag>(view, press, findCenter(view, press, mode));
    }

private:
    const bool isAroundMiddle_;
};

} // namespace

std::unique_ptr<Activity> makeOrbit() { return std::make_unique<Orbit>(false); }
std::unique_ptr<Activity> makeOrbitCenter() { return std::make_unique<Orbit>(true); }

} // namespace qorin
