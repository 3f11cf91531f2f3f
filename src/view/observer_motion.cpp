#include "view/observer_motion.h"

#include "core/angles.h"
#include "platform/input_devices.h"
#include "tools/camera_tool.h"
#include "workspace/camera_animation.h"

namespace qorin {

namespace {

// In a millisecond: radians, and parts of the scene's diagonal.
constexpr float TurningSpeed = 0.0004f, MovingSpeed = 5e-6f;

constexpr double ShortestStep = 5; // milliseconds

// Straight down is a quarter turn, and straight up three quarters.
float keepFromTurningOver(float pitch)
{
    return pitch > Pi ? std::max(pitch, Pi / 2 + Pi) : std::min(pitch, Pi / 2);
}

void turn(VisuParamsX& camera, Vect2 angles)
{
    const Vect3& now = camera.getOrientation();
    camera.setOrientation(
        {wrapAngle(now.x + angles.x), keepFromTurningOver(wrapAngle(now.y + angles.y)), wrapAngle(now.z)});
}

} // namespace

void ObserverMotion::setObsMover(float direction)
{
    if (isFlyby_ && direction == 0)
        return;
    begin();
    direction_ = direction;
}

void ObserverMotion::setObsRotater(Vect2 direction)
{
    begin();
    turn_ = direction;
}

void ObserverMotion::setFlyby(bool flyby)
{
    isFlyby_ = flyby;
    if (!flyby)
        direction_ = 0;
}

void ObserverMotion::restart()
{
    direction_ = 0;
    turn_ = {};
    speedFactor_ = 1;
}

// The time for which the camera has stood still is no part of its way.
void ObserverMotion::begin()
{
    if (!isOn())
        lastStep_ = inputDevices().milliseconds();
}

bool ObserverMotion::step(VisuParamsX& camera)
{
    if (!isOn())
        return false;
    const float speed = direction_ * speedFactor_ * MovingSpeed * sizeOfScene(camera);
    const double now = inputDevices().milliseconds(), elapsed = now - lastStep_;
    if (elapsed >= ShortestStep) {
        lastStep_ = now;
        const auto time = static_cast<float>(inputDevices().isKeyDown(key::Space) ? elapsed / 10 : elapsed);
        moveCamera(camera, [&] {
            if (turn_ != Vect2())
                turn(camera, turn_ * (TurningSpeed * time));
            camera.setPosition(camera.getPosition() + getAxes(camera).z * (speed * time));
        });
    }
    return speed != 0 || turn_ != Vect2();
}

} // namespace qorin
