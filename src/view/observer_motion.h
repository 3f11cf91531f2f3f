// A camera that goes on by itself, forward or backward, and turns, until somebody stops it. Commands of the
// view start and stop it, by name or with the keys of flyby mode.
#pragma once

#include "core/vect_math.h"

namespace qorin {

class VisuParamsX;

class ObserverMotion {
public:
    // 1 goes to where the camera looks, and -1 back. 0 stops; but in flyby mode the camera goes on until that
    // ends.
    void setObsMover(float direction);
    // x turns to the left and y down, but never beyond the vertical.
    void setObsRotater(Vect2 direction);

    // A scene has a speed that suits its size. This changes it until another scene is shown.
    void scaleMoveSpeed(float factor) { speedFactor_ *= factor; }

    bool isOn() const { return direction_ != 0 || turn_ != Vect2(); }

    void setFlyby(bool flyby);
    bool isFlyby() const { return isFlyby_; }

    // Another scene is shown. Flyby mode stays as it is.
    void restart();

    // Once a tick. Answers whether the next one should come soon.
    bool step(VisuParamsX& camera);

private:
    void begin();

    float direction_ = 0, speedFactor_ = 1;
    Vect2 turn_;
    bool isFlyby_ = false;
    double lastStep_ = 0;
};

} // namespace qorin
