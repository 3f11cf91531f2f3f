#include "tools/single_axis.h"

#include "core/segment2.h"
#include "scene/qor_object.h"
#include "scene/rotation.h"
#include "tools/instance_move.h"
#include "tools/picture_of.h"
#include "tools/under_pointer.h"
#include "tools/view_input.h"
#include "workspace/i_qorin_view.h"
#include "workspace/view_settings.h"
#include "workspace/visu_params_x.h"

#include <limits>

namespace qorin {

namespace {

int findNearestAxis(IQorinView& view, Vect2 point, const SO& instance, const PictureOf& origin)
{
    const float size = ShownSymbols::AxesSize * instance.getObject()->getBoxWithLights().largestCoordinate();
    int nearest = 0;
    float least = std::numeric_limits<float>::infinity();
    for (int axis = 0; axis < 3; ++axis) {
        const PictureOf tip(view, Mat3()[axis] * size * instance.getMatrix());
        if (!tip.isThere())
            continue;
        const float away = Segment2{origin.place(), tip.place()}.distance(point);
        if (away < least) {
            least = away;
            nearest = axis;
        }
    }
    return nearest;
}

class SingleAxisTool : public InstanceTool {
public:
    explicit SingleAxisTool(int axis) : axis_(axis) {}

    bool click(IQorinView& view, PixelPoint point) final
    {
        const bool isSelected = InstanceTool::click(view, point);
        if (axis_ != ChosenAxis)
            return isSelected;
        // A click into the void is over, too.
        if (!isSelected || !view.getSettings().symbols.axes)
            return true;
        const SO& instance = *view.getVisuParams().getCurrentSO();
        if (const PictureOf origin(view, instance.getMatrix().origin); origin.isThere())
            view.getInput().setAxis(findNearestAxis(view, toViewPoint(view, point), instance, origin));
        return true;
    }

protected:
    int getAxis(IQorinView& view) const { return axis_ == ChosenAxis ? view.getInput().getAxis() : axis_; }

private:
    const int axis_;
};

class AxisMove final : public SingleAxisTool {
    using SingleAxisTool::SingleAxisTool;
    std::unique_ptr<InstanceDrag> beginDragOf(IQorinView& view, PixelPoint press, SO& instance) override
    {
        const Mat3 axes = eulerToFrameMatrix(instance.getOrientation());
        return dragAlong(view, press, instance, axes[getAxis(view)]);
    }
};

class SpinDrag final : public InstanceDrag {
public:
    SpinDrag(IQorinView& view, PixelPoint press, SO& instance, int axis)
        : InstanceDrag(view, press, TravelUnit::Radians, instance),
          axis_(axis)
    {
    }

private:
    void change(SO& instance, const InstancePlace& start, Vect2 way) override
    {
        const Mat3 axes = eulerToFrameMatrix(start.orientation);
        instance.setOrientation(frameMatrixToEuler(rotationAbout(axis_, way.x) * axes));
    }

    const int axis_;
};

class Spin final : public SingleAxisTool {
    using SingleAxisTool::SingleAxisTool;
    std::unique_ptr<InstanceDrag> beginDragOf(IQorinView& view, PixelPoint press, SO& instance) override
    {
        return std::make_unique<SpinDrag>(view, press, instance, getAxis(view));
    }
};

} // namespace

std::unique_ptr<Activity> makeAxisMove(int axis) { return std::make_unique<AxisMove>(axis); }
std::unique_ptr<Activity> makeAxisTurn(int axis) { return std::make_unique<Spin>(axis); }

} // namespace qorin
