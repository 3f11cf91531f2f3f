// A drag that steers the camera like a vehicle. The way of the pointer is how far the stick is pushed, and
// the camera goes on for as long as the button is held, as fast on a slow machine as on a quick one.
#pragma once

#include "tools/camera_tool.h"

namespace qorin {

class SteeredDrag : public CameraDrag {
protected:
    SteeredDrag(IQorinView& view, PixelPoint press);

    // What the pointer has gone since the last step, and the milliseconds since then.
    virtual void step(VisuParamsAttributes& camera, Vect2 way, float elapsed) = 0;

    IQorinView& view_;

private:
    void move(VisuParamsAttributes& camera, const VisuParamsAttributes& start, Vect2 way) final;
    bool comesBack() const final { return false; }

    double lastStep_; // as a float, the clock would stand still after some hours
    Vect2 lastWay_;
};

// Moves a stick, which goes from -1 to 1.
void push(float& stick, float way);

} // namespace qorin
