#include "tools/instance_move.h"

#include "scene/qor_object.h"
#include "tools/picture_of.h"
#include "tools/snap_current_so.h"
#include "tools/under_pointer.h"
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

// In the scene. A tool may move what is current wherever the user presses.
Vect3 getHeldPoint(IQorinView& view, PixelPoint press, const SO& instance)
{
    const std::optional<Pick> pick = pickUnder(view, press);
    return pick ? toScene(view.getVisuParams(), *pick) : getMiddle(instance);
}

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
    SeenMove move_;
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
    const Direction& longer = length(first.seen) >= length(second.seen) ? first : second;
    for (const SeenMove& move : {SeenMove(first, second), SeenMove(longer, {})})
        if (longer.seen != Vect2() && !move.beginsAtHorizon())
            return move;
    return std::nullopt;
}

std::optional<SeenMove> SeenMove::along(IQorinView& view, PixelPoint press, const SO& instance,
                                        const Vect3& first, const Vect3& second)
{
    const PictureOf held(view, getHeldPoint(view, press, instance));
    const Mat3 axes = instance.getPositionAxes();
    const auto look = [&](const Vect3& step) {
        return Direction{withoutHeldAxes(step, axes), held.wayOf(step * axes), held.growthOf(step * axes)};
    };
    return held.isThere() ? make(look(first), look(second)) : std::nullopt;
}

std::optional<SeenMove> SeenMove::inScene(IQorinView& view, PixelPoint press, const SO& instance,
                                          const Vect3& first, const Vect3& second)
{
    const PictureOf held(view, getHeldPoint(view, press, instance));
    const auto look = [&](const Vect3& step) {
        return Direction{step, held.wayOf(step), held.growthOf(step)};
    };
    return held.isThere() ? make(look(first), look(second)) : std::nullopt;
}

// Of the distance from the eye, if a step looked the same wherever it leads.
float SeenMove::growthFor(Vect2 way) const
{
    const Vect2 steps = solveSteps(first_.seen, second_.seen, way);
    return first_.growth * steps.x + second_.growth * steps.y;
}

// Who looks along a plane or a line sees no way in it that a hand could go.
bool SeenMove::beginsAtHorizon() const
{
    constexpr float Least = 10; // pixels from there
    return length(Vect2{growthFor({1, 0}), growthFor({0, 1})}) * Least > 1;
}

// The farther away, the shorter a step looks. One that would make the distance grow by a part g of it, if it
// always looked as at the press, has to be 1 / (1 - g) times as long. At the horizon g is 1.
Vect3 SeenMove::stepFor(Vect2 way)
{
    constexpr float Farthest = 30; // times the distance at the press
    const Vect2 steps = solveSteps(first_.seen, second_.seen, way);
    const float left = 1 - growthFor(way);
    if (left * Farthest > 1)
        last_ = (first_.step * steps.x + second_.step * steps.y) / left;
    return last_;
}

std::unique_ptr<InstanceDrag> dragAlong(IQorinView& view, PixelPoint press, SO& instance, const Vect3& first,
                                        const Vect3& second)
{
    const auto move = SeenMove::along(view, press, instance, first, second);
    return move ? std::make_unique<InstanceMoveDrag>(view, press, instance, *move) : nullptr;
}

std::unique_ptr<Activity> makeInstanceMove(int firstAxis, int secondAxis)
{
    return std::make_unique<InstanceMove>(firstAxis, secondAxis);
}

} // namespace qorin
