// The tools that move or turn the camera. Most of them are a function or two, and a line in the table:
//
//     // Rolls to the right.
//     void roll(VisuParamsAttributes& camera, const VisuParamsAttributes& start, Vect2 way);
//
//     {CameraRoll, "CameraRoll", "", CameraOrientation, cameraTool<TravelUnit::Radians, roll>}
#pragma once

#include "scene/camera.h"
#include "scene/node_ref.h"
#include "tools/travel_drag.h"

namespace qorin {

class QorObject;

// Every step starts from the camera at the press, so that nothing adds up.
class CameraDrag : public TravelDrag {
protected:
    CameraDrag(IQorinView& view, PixelPoint press, TravelUnit unit);

    virtual void move(VisuParamsAttributes& camera, const VisuParamsAttributes& start, Vect2 way) = 0;

    // Where there is an end to the way, the pointer need not come back from beyond it.
    virtual Vect2 limit(Vect2 way) const { return way; }

    // Whether the camera is where it began when the pointer is. Rounding alone would leave it beside.
    virtual bool comesBack() const { return true; }

private:
    bool changesScene() const final { return isRecorded_; }
    void travel(IQorinView& view, Vect2& way) final;
    bool drop(IQorinView& view) final;
    void putBack(IQorinView& view) final;

    const VisuParamsAttributes start_;
    const bool isRecorded_;
};

using CameraMove = void (*)(VisuParamsAttributes& camera, const VisuParamsAttributes& start, Vect2 way);
using CameraClick = void (*)(IQorinView& view, PixelPoint point);

std::unique_ptr<Activity> makeCameraTool(TravelUnit unit, CameraMove move, CameraClick click);

template <TravelUnit unit, CameraMove move, CameraClick click = nullptr>
std::unique_ptr<Activity> cameraTool()
{
    return makeCameraTool(unit, move, click);
}

// Without perspective: brings to the middle what is so many pixels away from it.
void shiftPicture(VisuParamsAttributes& camera, Vect2 offset);

// Of the camera, in the scene: to the right, up, and away from the eye.
Mat3 getAxes(const VisuParamsAttributes& camera);

} // namespace qorin
