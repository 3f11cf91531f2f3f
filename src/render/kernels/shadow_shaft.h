// The space between a light and some samples, to leave out quickly what does not reach into it. The light is
// the origin.
#pragma once

#include "render/kernels/vectors.h"

namespace qorin::QORIN_LEVEL {

// Eight boxes along the axes.
struct Boxes {
    F8 low[3], high[3];
};

// The space between the light and a box around the samples.
class Shaft {
public:
    Shaft(const Vector<float>& lowCorner, const Vector<float>& highCorner, float slack) : slack_(slack)
    {
        const float low[3]{lowCorner.x, lowCorner.y, lowCorner.z},
            high[3]{highCorner.x, highCorner.y, highCorner.z};
        for (int axis = 0; axis < 3; ++axis) {
            low_[axis] = (low[axis] < 0 ? low[axis] : 0) - slack;
            high_[axis] = (high[axis] > 0 ? high[axis] : 0) + slack;
        }
        for (int axis = 0; axis < 3; ++axis)
            addSides(axis, axis < 2 ? axis + 1 : 0, low, high);
    }

    unsigned touched(const Boxes& boxes) const
    {
        I8 touched = allInts(-1);
        for (int axis = 0; axis < 3; ++axis)
            touched &= (boxes.low[axis] <= high_[axis]) & (boxes.high[axis] >= low_[axis]);
        for (int i = 0; i < sideCount_ && bits(touched); ++i) {
            const Side& side = sides_[i];
            const F8 u = side.u > 0 ? boxes.high[side.axisU] : boxes.low[side.axisU],
                     v = side.v > 0 ? boxes.high[side.axisV] : boxes.low[side.axisV];
            touched &= u * side.u + v * side.v >= side.least;
        }
        return bits(touched);
    }

private:
    // A plane through the light and along one axis. Inside is where u and v times the coordinates come to no
    // less than `least`.
    struct Side {
        int axisU, axisV;
        float u, v, least;
    };

    // Seen along an axis, the samples' box is a rectangle. The outermost of its corners bound the shaft.
    void addSides(int axisU, int axisV, const float (&low)[3], const float (&high)[3])
    {
        // A lane for each corner, and for both ways in which a side through it may look.
        const F8 cornersU = lanesOf(0b01100110) ? all(high[axisU]) : all(low[axisU]),
                 cornersV = lanesOf(0b11001100) ? all(high[axisV]) : all(low[axisV]),
                 sign{1, 1, 1, 1, -1, -1, -1, -1}, u = -cornersV * sign, v = cornersU * sign,
                 least = (abs(u) + abs(v)) * -slack_;
        I8 isOutermost = (u != 0.0f) | (v != 0.0f);
        for (int other = 0; other < 4; ++other)
            isOutermost &= lanesOf(0b10001u << other) | (cornersU[other] * u + cornersV[other] * v >= 0.0f);
        for (unsigned left = bits(isOutermost); left && sideCount_ < MostSides; left &= left - 1) {
            const int lane = __builtin_ctz(left);
            sides_[sideCount_++] = {axisU, axisV, u[lane], v[lane], least[lane]};
        }
    }

    static constexpr int MostSides = 12;

    float low_[3], high_[3], slack_;
    Side sides_[MostSides];
    int sideCount_ = 0;
};

} // namespace qorin::QORIN_LEVEL
