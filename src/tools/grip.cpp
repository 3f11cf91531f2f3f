#include "tools/grip.h"

#include "scene/so.h"
#include "tools/camera_tool.h"
#include "tools/picture_of.h"
#include "workspace/i_qorin_view.h"
#include "workspace/visu_params_x.h"

#include <algorithm>
#include <cmath>

namespace qorin {

namespace {

// Angles between a plane and the line of sight.
constexpr float StraightAhead = 0.02f, Flat = 0.1f, Leaning = 0.2f;

struct Sight {
    Sight(const VisuParamsAttributes& camera, const Vect3& point, const Vect3& up)
        : direction(camera.hasPerspective() ? normalised(point - camera.getPosition()) : getAxes(camera).z),
          ahead(normalised(direction - up * dot(direction, up))),
          angle(-std::asin(std::clamp(dot(direction, up), -1.0f, 1.0f)))
    {
    }

    Vect3 direction;
    Vect3 ahead; // in the plane at right angles to `up`
    float angle; // positive when that is seen from above
};

bool isLevel(const Vect3& way) { return std::abs(way.z) <= 1e-4f * length(way); }

// A line that is seen from the side is held by nothing else.
bool leadsAway(const Vect3& line, const Vect3& ahead)
{
    return std::abs(dot(line, ahead)) > 0.7f * length(line);
}

// What leads straight away from the camera is a mere point in the picture.
bool isPoint(const Vect3& way, const PictureOf& middle)
{
    return way != Vect3() && middle.wayOf(way) == Vect2();
}

} // namespace

Grip findGrip(IQorinView& view, const Vect3& pressed, const SO& instance, const Vect3& first,
              const Vect3& second)
{
    const VisuParamsAttributes& camera = view.getVisuParams();
    const Vect3 across = cross(first, second);
    const bool isFloor = isLevel(first) && isLevel(second), isLine = across == Vect3();
    Vect3 up = isFloor ? Vect3{0, 0, 1} : normalised(across);
    Sight sight(camera, pressed, up);
    const PictureOf middle(view, instance.getBox().center());
    if ((isLine && !(isFloor && leadsAway(first + second, sight.ahead))) ||
        (std::abs(sight.angle) < StraightAhead && (isPoint(first, middle) || isPoint(second, middle))))
        return {pressed, {}, {}};

    Grip grip{pressed, {}, {}};
    const Vect3 foot{pressed.x, pressed.y, instance.getBox().min.z};
    const bool standsBelowEye = camera.hasPerspective() && foot.z < camera.getPosition().z;
    if (isFloor && standsBelowEye && sight.angle < Flat) {
        // Unless the user stands in front of the thing and looks up.
        const Sight down(camera, foot, up);
        if (dot(down.direction, getAxes(camera).z) > 0.5f) {
            grip.point = foot;
            sight = down;
        }
    }
    const bool isCeiling = isFloor && !standsBelowEye && getAxes(camera).z.z > Flat;
    if (sight.angle < 0 && (isCeiling || !isFloor)) { // seen from the other side
        up = -up;
        sight.angle = -sight.angle;
    }
    if (sight.angle < Flat) {
        grip.ahead = sight.ahead;
        grip.rise = up * std::tan(Leaning - sight.angle);
    }
    return grip;
}

} // namespace qorin
