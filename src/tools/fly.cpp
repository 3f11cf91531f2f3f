#include "tools/fly.h"

#include "core/angles.h"
#include "tools/growth.h"
#include "tools/steered_drag.h"
#include "workspace/i_qorin_view.h"

#include <cmath>

namespace qorin {

namespace {

constexpr float FullTurn = 1000, FullSpeed = 2000; // pixels
constexpr float TurningSpeed = Pi / 2000;          // in a millisecond
constexpr float DriftingSpeed = 0.002f;            // of the full one; what is in the air never stands

class FlyDrag final : public SteeredDrag {
public:
    FlyDrag(IQorinView& view, PixelPoint press)
        : SteeredDrag(view, press),
          fullSpeed_(sizeOfScene(view.getVisuParams()) / 2 * 0.0005f)
    {
    }

private:
    void step(VisuParamsAttributes& camera, Vect2 way, float elapsed) override
    {
        if (inputDevices().isDown(Button::Right)) {
            push(throttle_, way.y / FullSpeed);
        } else {
            push(sideways_, way.x / FullTurn);
            push(up_, way.y / FullTurn);
            const float turn = TurningSpeed * elapsed;
            camera.setOrientation(camera.getOrientation() - Vect3{sideways_ * turn, up_ * turn, 0});
        }
        const float speed = std::copysign(growth(std::abs(throttle_)), throttle_) + DriftingSpeed;
        camera.setPosition(camera.getPosition() + getAxes(camera).z * (speed * fullSpeed_ * elapsed));
    }

    const float fullSpeed_; // in a millisecond
    float sideways_ = 0, up_ = 0, throttle_ = 0;
};

class Fly final : public Activity {
public:
    std::unique_ptr<Drag> beginDrag(IQorinView& view, PixelPoint press) override
    {
        return std::make_unique<FlyDrag>(view, press);
    }
};

} // namespace

std::unique_ptr<Activity> makeFly() { return std::make_unique<Fly>(); }

} // namespace qorin
