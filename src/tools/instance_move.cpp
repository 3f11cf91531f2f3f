#include "tools/instance_move.h"

#include "objects/qor_object.h"
#include "platform/pane.h"
#include "scene/qor_universe.h"
#include "tools/instance_tool.h"
#include "tools/under_pointer.h"
#include "view/i_qorin_view.h"
#include "view/visu_params_x.h"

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

// Where a point of the scene is in the picture, in pixels from its middle, and how a direction looks there.
class PictureOf {
public:
    PictureOf(IQorinView& view, const Vect3& point)
        : toCamera_(view.getVisuParams().viewTransform()),
          seen_(point * toCamera_),
          isParallel_(!view.getVisuParams().hasPerspective()),
          factor_(isParallel_ ? view.getVisuParams().getScale()
                              : view.getVisuParams().scaledFocalLength(
                                    static_cast<float>(view.getPlace().size.width)))
    {
    }

    // What lies behind the eye is nowhere.
    bool isThere() const { return isParallel_ || seen_.z > 1e-20f; }

    // Nothing for a direction that the camera looks along.
    Vect2 wayOf(const Vect3& direction) const
    {
        const Vect3 step = direction * toCamera_.linear;
        Vect2 way{step.x, step.y};
        if (!isParallel_)
            way -= Vect2{seen_.x, seen_.y} * (step.z / seen_.z);
        return length(way) > 1e-4f * length(step) ? way * (isParallel_ ? factor_ : factor_ / seen_.z)
                                                  : Vect2();
    }

private:
    const Mat4 toCamera_;
    const Vect3 seen_;
    const bool isParallel_;
    const float factor_;
};

Vect3 getMiddle(const SO& instance) { return instance.getObject()->getBox().centre() * instance.getMatrix(); }

class InstanceMoveDrag final : public InstanceDrag {
public:
    InstanceMoveDrag(IQorinView& view, PixelPoint press, SO& instance, Vect2 first, Vect2 second,
                     int firstAxis, int secondAxis)
        : InstanceDrag(view, press, TravelUnit::Pixels, instance),
          first_(first),
          second_(second),
          firstAxis_(firstAxis),
          secondAxis_(secondAxis)
    {
    }

private:
    void change(SO& instance, const InstancePlace& start, Vect2 way) override
    {
        const Vect2 steps = solveSteps(first_, second_, way);
        Vect3 position = start.position;
        position[firstAxis_] += steps.x;
        position[secondAxis_] += steps.y;
        instance.setPosition(position);
    }

    // Behind the eye is where nobody has dropped it.
    bool canStay(IQorinView& view, const SO& instance) override
    {
        return PictureOf(view, getMiddle(instance)).isThere();
    }

    const Vect2 first_, second_; // pixels to a step along each axis
    const int firstAxis_, secondAxis_;
};

class InstanceMove final : public InstanceTool {
public:
    InstanceMove(int firstAxis, int secondAxis) : firstAxis_(firstAxis), secondAxis_(secondAxis) {}

private:
    std::unique_ptr<InstanceDrag> beginDragOf(IQorinView& view, PixelPoint press, SO& instance) override
    {
        const PictureOf picture(view, getMiddle(instance));
        if (!picture.isThere())
            return nullptr;
        const Mat3 axes = instance.getPositionAxes();
        const Vect2 first = picture.wayOf(axes[firstAxis_]),
                    second = firstAxis_ == secondAxis_ ? Vect2() : picture.wayOf(axes[secondAxis_]);
        if (first == Vect2() && second == Vect2())
            return nullptr;
        return std::make_unique<InstanceMoveDrag>(view, press, instance, first, second, firstAxis_,
                                                  secondAxis_);
    }

    const int firstAxis_, secondAxis_;
};

} // namespace

std::unique_ptr<Activity> makeInstanceMove(int firstAxis, int secondAxis)
{
    return std::make_unique<InstanceMove>(firstAxis, secondAxis);
}

} // namespace qorin
