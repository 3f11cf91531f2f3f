#include "tools/camera_tool.h"

#include "scene/qor_object.h"
#include "scene/rotation.h"
#include "workspace/camera_animation.h"
#include "workspace/i_qorin_view.h"
#include "workspace/visu_params_x.h"

namespace qorin {

CameraDrag::CameraDrag(IQorinView& view, PixelPoint press, TravelUnit unit)
    : TravelDrag(view, press, unit),
      start_(view.getVisuParams()),
      isRecorded_(isRecorded(view.getVisuParams()))
{
}

void CameraDrag::travel(IQorinView& view, Vect2& way)
{
    way = limit(way);
    if (way == Vect2() && comesBack())
        return putBack(view);
    move(view.getVisuParams(), start_, way);
    carryAlong(view.getVisuParams());
}

// An animation that records gets its keys only now, as from an instance.
bool CameraDrag::drop(IQorinView& view)
{
    keepCameraMove(view.getVisuParams(), start_);
    return true;
}

void CameraDrag::putBack(IQorinView& view)
{
    VisuParamsX& camera = view.getVisuParams();
    camera.setPosition(start_.getPosition());
    camera.setOrientation(start_.getOrientation());
    camera.setFocalLength(start_.getFocalLength());
    camera.setScale(start_.getScale());
    camera.setViewWidth(start_.getViewWidth());
    camera.setEyesSeparation(start_.getEyesSeparation());
    camera.setClipDistance(start_.getClipDistance());
    camera.setFrontClip(start_.hasFrontClip());
    carryAlong(camera);
}

namespace {

class PlainCameraDrag final : public CameraDrag {
public:
    PlainCameraDrag(IQorinView& view, PixelPoint press, TravelUnit unit, CameraMove how)
        : CameraDrag(view, press, unit),
          move_(how)
    {
    }

private:
    void move(VisuParamsAttributes& camera, const VisuParamsAttributes& start, Vect2 way) override
    {
        move_(camera, start, way);
    }

    const CameraMove move_;
};

class CameraTool final : public Activity {
public:
    CameraTool(TravelUnit unit, CameraMove how, CameraClick onClick)
        : unit_(unit),
          move_(how),
          click_(onClick)
    {
    }

    bool takesClicks() const override { return click_; }

    // A click into the void is over, too.
    bool click(IQorinView& view, PixelPoint point) override
    {
        moveCameraWithUndo(view, [&] { click_(view, point); });
        return true;
    }

    std::unique_ptr<Drag> beginDrag(IQorinView& view, PixelPoint press) override
    {
        return std::make_unique<PlainCameraDrag>(view, press, unit_, move_);
    }

private:
    const TravelUnit unit_;
    const CameraMove move_;
    const CameraClick click_;
};

} // namespace

std::unique_ptr<Activity> makeCameraTool(TravelUnit unit, CameraMove move, CameraClick click)
{
    return std::make_unique<CameraTool>(unit, move, click);
}

void shiftPicture(VisuParamsAttributes& camera, Vect2 offset)
{
    const Mat3 axes = getAxes(camera);
    const Vect2 way = offset * camera.unitInScene() / camera.getScale();
    camera.setPosition(camera.getPosition() + axes.x * way.x + axes.y * way.y);
}

Mat3 getAxes(const VisuParamsAttributes& camera)
{
    return transposed(cameraEulerToMatrix(camera.getOrientation()));
}

} // namespace qorin
