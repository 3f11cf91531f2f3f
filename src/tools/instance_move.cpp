#include "tools/instance_move.h"

#include "scene/qor_object.h"
#include "tools/picture_of.h"
#include "tools/snap_current_so.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/player_settings.h"
#include "workspace/visu_params_x.h"

#include <cmath>

namespace qorin {

Vect2 solveSteps(Vect2 first, Vect2 second, Vect2 way)
{
    constexpr float Least = 1e-4f; // of an angle that can be told from none
    const float firstLength = length(first), secondLength = length(second), span = cross(first, second);
    if (std::abs(span) > Least * firstLength * secondLength)
        return {cross(way, second) / span, cross(first, way) / span};
    if (firstLength == 0 && secondLength == 0)
        return {};
    return firstLength >= secondLength ? Vect2{dot(way, first) / dot(first, first), 0}
                                       : Vect2{0, dot(way, second) / dot(second, second)};
}

namespace {

Vect3 getMiddle(const SO& instance) { return instance.getObject()->getBox().center() * instance.getMatrix(); }

// A hook may hold its instance along some axes. A position that changed there would show once it lets go.
Vect3 withoutHeldAxes(Vect3 step, const Mat3& positionAxes)
{
    for (int axis = 0; axis < 3; ++axis)
        if (positionAxes[axis] == Vect3())
            step[axis] = 0;
    return step;
}

class InstanceMoveDrag final : public InstanceDrag {
public:
    InstanceMoveDrag(IQorinView& view, PixelPoint press, SO& instance, const SeenMove& move)
        : InstanceDrag(view, press, TravelUnit::Pixels, instance),
          view_(view),
          move_(move)
    {
    }

private:
    void change(SO& instance, const InstancePlace& start, Vect2 way) override
    {
        instance.setPosition(start.position + move_.stepFor(way));
        // A script may have made another instance the current one.
        if (view_.getApplication().getSettings().snapMoves &&
            view_.getVisuParams().getCurrentSO() == &instance)
            snapCurrentSO(view_);
    }

    // Behind the eye is where nobody has dropped it.
    bool settle(IQorinView& view, SO& instance) override
    {
        return PictureOf(view, getMiddle(instance)).isThere();
    }

    IQorinView& view_;
    const SeenMove move_;
};

class InstanceMove final : public InstanceTool {
public:
    InstanceMove(int firstAxis, int secondAxis) : firstAxis_(firstAxis), secondAxis_(secondAxis) {}

private:
    std::unique_ptr<InstanceDrag> beginDragOf(IQorinView& view, PixelPoint press, SO& instance) override
    {
        const Mat3 axes;
        return dragAlong(view, press, instance, axes[firstAxis_],
                         firstAxis_ == secondAxis_ ? Vect3() : axes[secondAxis_]);
    }

    const int firstAxis_, secondAxis_;
};

} // namespace

std::optional<SeenMove> SeenMove::make(const Direction& first, const Direction& second)
{
    SeenMove move;
    move.first_ = first;
    move.second_ = second;
    return first.seen == Vect2() && second.seen == Vect2() ? std::nullopt : std::optional(move);
}

std::optional<SeenMove> SeenMove::along(IQorinView& view, const SO& instance, const Vect3& first,
                                        const Vect3& second)
{
    const PictureOf picture(view, getMiddle(instance));
    const Mat3 axes = instance.getPositionAxes();
    return picture.isThere() ? make({withoutHeldAxes(first, axes), picture.wayOf(first * axes)},
                                    {withoutHeldAxes(second, axes), picture.wayOf(second * axes)})
                             : std::nullopt;
}

std::optional<SeenMove> SeenMove::inScene(IQorinView& view, const SO& instance, const Vect3& first,
                                          const Vect3& second)
{
    const PictureOf picture(view, getMiddle(instance));
    return picture.isThere() ? make({first, picture.wayOf(first)}, {second, picture.wayOf(second)})
                             : std::nullopt;
}

Vect3 SeenMove::stepFor(Vect2 way) const
{
    const Vect2 steps = solveSteps(first_.seen, second_.seen, way);
    return first_.step * steps.x + second_.step * steps.y;
}

std::unique_ptr<InstanceDrag> dragAlong(IQorinView& view, PixelPoint press, SO& instance, const Vect3& first,
                                        const Vect3& second)
{
    const auto move = SeenMove::along(view, instance, first, second);
    return move ? std::make_unique<InstanceMoveDrag>(view, press, instance, *move) : nullptr;
}

std::unique_ptr<Activity> makeInstanceMove(int firstAxis, int secondAxis)
{
    return std::make_unique<InstanceMove>(firstAxis, secondAxis);
}

} // namespace qorin
