#include "scene/rotation.h"

#include "core/angles.h"

#include <cmath>

namespace qorin {

namespace {

struct SinCos {
    explicit SinCos(float angle) : sin(std::sin(angle)), cos(std::cos(angle)) {}
    float sin, cos;
};

// Below this the first and the third turn have the same axis, and the first one takes all.
constexpr float GimbalLock = 1e-4f;

} // namespace

Mat3 eulerToFrameMatrix(const Vect3& angles)
{
    const SinCos a(angles.x), b(angles.y), c(angles.z);
    return {{a.cos * b.cos, a.sin * b.cos, b.sin},
            {-b.sin * a.cos * c.sin - a.sin * c.cos, a.cos * c.cos - a.sin * c.sin * b.sin, c.sin * b.cos},
            {a.sin * c.sin - b.sin * a.cos * c.cos, -a.sin * c.cos * b.sin - a.cos * c.sin, c.cos * b.cos}};
}

Vect3 frameMatrixToEuler(const Mat3& frame)
{
    const float b = clampedAsin(frame.x.z);
    if (std::fabs(std::cos(b)) > GimbalLock)
        return {std::atan2(frame.x.y, frame.x.x), b, std::atan2(frame.y.z, frame.z.z)};
    return {std::atan2(-frame.y.x, frame.y.y), b, 0};
}

Vect3 nearestFrameAngles(Vect3 angles, const Vect3& others)
{
    if (std::fabs(std::cos(angles.y)) <= GimbalLock) {
        // The first turn takes over what the third one has more than the other.
        const float more = angles.z - others.z;
        angles.x += angles.y > 0 ? more : -more;
        angles.z = others.z;
    }
    const auto nearest = [&](Vect3 same) {
        for (int i = 0; i < 3; ++i)
            same[i] += TwoPi * std::round((others[i] - same[i]) / TwoPi);
        return same;
    };
    const Vect3 direct = nearest(angles), over = nearest({angles.x + Pi, Pi - angles.y, angles.z + Pi});
    return length(direct - others) <= length(over - others) ? direct : over;
}

// A camera looks against its frame's x axis, and has y and z as the picture's axes.
Mat3 cameraEulerToMatrix(const Vect3& angles)
{
    const Mat3 frame = eulerToFrameMatrix(angles);
    return transposed({frame.y, frame.z, -frame.x});
}

Vect3 cameraMatrixToEuler(const Mat3& camera)
{
    const Mat3 columns = transposed(camera);
    return frameMatrixToEuler({-columns.z, columns.x, columns.y});
}

Vect3 directionToEuler(const Vect3& direction)
{
    // Straight up and straight down lie in no direction of the compass. The arc tangent of two negative zeros
    // would turn the view half around.
    const bool isUpright = direction.x == 0 && direction.y == 0;
    return {isUpright ? 0 : std::atan2(-direction.y, -direction.x), clampedAsin(-direction.z), 0};
}

Vect3 frameToEuler(const Vect3& direction)
{
    const Vect3 z = normalised(direction);
    // Not -z.y: for a direction straight up, a negative zero would turn the frame half around.
    const Vect3 x = normalised(Vect3{0 - z.y, z.x, 0});
    return frameMatrixToEuler({x, cross(z, x), z});
}

Mat3 axisAngleToMatrix(float angle, const Vect3& axis)
{
    const Vect3 a = normalised(axis);
    const SinCos turn(angle);
    const Vect3 t = a * (1 - turn.cos), s = a * turn.sin;
    return {{turn.cos + t.x * a.x, t.x * a.y - s.z, t.x * a.z + s.y},
            {t.x * a.y + s.z, turn.cos + t.y * a.y, t.y * a.z - s.x},
            {t.x * a.z - s.y, t.y * a.z + s.x, turn.cos + t.z * a.z}};
}

} // namespace qorin
