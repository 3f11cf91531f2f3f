#include "tools/single_axis.h"

#include "core/segment2.h"
#include "objects/qor_object.h"
#include "scene/rotation.h"
#include "tools/instance_move.h"
#include "tools/picture_of.h"
#include "tools/under_pointer.h"
#include "view/i_qorin_view.h"
#include "view/scene_symbols.h"
#include "view/view_input.h"
#include "view/view_settings.h"
#include "view/visu_params_x.h"

#include <limits>

namespace qorin {

namespace {

int findNearestAxis(IQorinView& view, Vect2 point, const SO& instance, const PictureOf& origin)
{
    const float size = SceneSymbols::AxesSize * instance.getObject()->getBox().largestCoordinate();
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
    // A click into the void is over, too.
    bool click(IQorinView& view, PixelPoint point) final
    {
        if (!InstanceTool::click(view, point) || !view.getSettings().symbols.axes)
            return true;
        const SO& instance = *view.getVisuParams().getCurrentSO();
        if (const PictureOf origin(view, instance.getMatrix().origin); origin.isThere())
            view.getInput().setAxis(findNearestAxis(view, toViewPoint(view, point), instance, origin));
        return true;
    }
};

class SingleAxisMove final : public SingleAxisTool {
    std::unique_ptr<InstanceDrag> beginDragOf(IQorinView& view, PixelPoint press, SO& instance) override
    {
        const Mat3 axes = eulerToFrameMatrix(instance.getOrientation());
        return dragAlong(view, press, instance, axes[view.getInput().getAxis()]);
    }
};

class SpinDrag final : public InstanceDrag {
public:
    SpinDrag(IQorinView& view, PixelPoint press, SO& instance)
        : InstanceDrag(view, press, TravelUnit::Radians, instance),
          axis_(view.getInput().getAxis())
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
    std::unique_ptr<InstanceDrag> beginDragOf(IQorinView& view, PixelPoint press, SO& instance) override
    {
        return std::make_unique<SpinDrag>(view, press, instance);
    }
};

} // namespace

std::unique_ptr<Activity> makeSingleAxisMove() { return std::make_unique<SingleAxisMove>(); }
std::unique_ptr<Activity> makeSpin() { return std::make_unique<Spin>(); }

} // namespace qorin
