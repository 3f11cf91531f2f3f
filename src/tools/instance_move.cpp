#include "tools/instance_move.h"

#include "platform/pane.h"
#include "scene/qor_object.h"
#include "tools/grip.h"
#include "tools/picture_of.h"
#include "tools/snap_current_so.h"
#include "tools/under_pointer.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/player_settings.h"
#include "workspace/visu_params_x.h"

#include <cmath>
#include <utility>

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
Vect3 getPressedPoint(IQorinView& view, PixelPoint press, const SO& instance)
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

// How steps along both directions look in the picture, and by which part of it they make the distance from
// the eye grow.
struct SeenMove::Look {
    struct Seen {
        Direction direction;
        Vect2 way;
        float growth = 0;
    };

    // Of the distance, if a step looked the same wherever it leads.
    float growthFor(Vect2 way) const
    {
        const Vect2 steps = solveSteps(first.way, second.way, way);
        return first.growth * steps.x + second.growth * steps.y;
    }

    // Who looks along a plane or a line sees no way in it that a hand could go.
    bool beginsAtHorizon() const
    {
        constexpr float Least = 10; // pixels from there
        return length(Vect2{growthFor({1, 0}), growthFor({0, 1})}) * Least > 1;
    }

    Vect2 place; // of the point that is held
    Seen first, second;
};

std::optional<SeenMove::Look> SeenMove::look() const
{
    const PictureOf held(*view_, held_);
    if (!held.isThere())
        return std::nullopt;
    const auto see = [&](const Direction& direction) {
        return Look::Seen{direction, held.wayOf(direction.inScene), held.growthOf(direction.inScene)};
    };
    const Look::Seen first = see(first_), second = see(second_),
                     longer = length(first.way) >= length(second.way) ? first : second;
    for (const Look& look : {Look{held.place(), first, second}, Look{held.place(), longer, {}}})
        if (longer.way != Vect2() && !look.beginsAtHorizon())
            return look;
    return std::nullopt;
}

std::optional<SeenMove> SeenMove::make(IQorinView& view, PixelPoint press, const SO& instance,
                                       Direction first, Direction second)
{
    const Grip grip =
        findGrip(view, getPressedPoint(view, press, instance), instance, first.inScene, second.inScene);
    first.inScene = grip.lean(first.inScene);
    second.inScene = grip.lean(second.inScene);
    SeenMove move(view, grip.point, first, second);
    const auto look = move.look();
    if (!look)
        return std::nullopt;
    move.press_ = look->place;
    move.width_ = view.getPlace().size.width;
    return move;
}

std::optional<SeenMove> SeenMove::along(IQorinView& view, PixelPoint press, const SO& instance,
                                        const Vect3& first, const Vect3& second)
{
    const Mat3 axes = instance.getPositionAxes();
    return make(view, press, instance, {withoutHeldAxes(first, axes), first * axes},
                {withoutHeldAxes(second, axes), second * axes});
}

std::optional<SeenMove> SeenMove::inScene(IQorinView& view, PixelPoint press, const SO& instance,
                                          const Vect3& first, const Vect3& second)
{
    return make(view, press, instance, {first, first}, {second, second});
}

// The farther away, the shorter a step looks. One that would make the distance grow by a part g of it, if it
// always looked as at the press, has to be 1 / (1 - g) times as long. At the horizon g is 1.
Vect3 SeenMove::stepFor(Vect2 way)
{
    constexpr float Farthest = 30; // times the distance at the press
    if (const int width = view_->getPlace().size.width; width != std::exchange(width_, width))
        takeHoldAnew(way);
    const std::optional<Look> now = look();
    if (!now)
        return last_;
    way += press_ - now->place; // which is something once the camera has moved
    const Vect2 steps = solveSteps(now->first.way, now->second.way, way);
    const float left = 1 - now->growthFor(way);
    if (left * Farthest > 1) {
        const Direction &first = now->first.direction, &second = now->second.direction;
        last_ = (first.step * steps.x + second.step * steps.y) / left;
        reached_ = held_ + (first.inScene * steps.x + second.inScene * steps.y) / left;
    }
    return last_;
}

// A window of another width shows the scene larger or smaller. Nothing moves by that, and so the pointer has
// left the point that it held.
void SeenMove::takeHoldAnew(Vect2 way)
{
    if (const PictureOf reached(*view_, reached_); reached.isThere())
        press_ = reached.place() - way;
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
