// Vectors and matrices of the scene, as plain values with the usual operators.
//
// Points are row vectors, so products read in the order in which they act: p * object * world. The rows of a
// matrix are the images of the axes; a point goes through a Mat4, a direction through its linear part only.
// What has no length (1e-20 or less) is left as it is where others are brought to length 1.
#pragma once

#include "core/range.h"

#include <cmath>

namespace qorin {

struct Vect2 {
    float x = 0, y = 0;

    friend constexpr bool operator==(const Vect2&, const Vect2&) = default;
};

constexpr Vect2 operator+(Vect2 a, Vect2 b) { return {a.x + b.x, a.y + b.y}; }
constexpr Vect2 operator-(Vect2 a, Vect2 b) { return {a.x - b.x, a.y - b.y}; }
constexpr Vect2 operator-(Vect2 v) { return {-v.x, -v.y}; }
constexpr Vect2 operator*(Vect2 v, float factor) { return {v.x * factor, v.y * factor}; }
constexpr Vect2 operator*(float factor, Vect2 v) { return v * factor; }
constexpr Vect2 operator/(Vect2 v, float divisor) { return {v.x / divisor, v.y / divisor}; }
constexpr Vect2& operator+=(Vect2& a, Vect2 b) { return a = a + b; }
constexpr Vect2& operator-=(Vect2& a, Vect2 b) { return a = a - b; }
constexpr Vect2& operator*=(Vect2& v, float factor) { return v = v * factor; }

constexpr float dot(Vect2 a, Vect2 b) { return a.x * b.x + a.y * b.y; }
// Positive when b lies counter-clockwise of a.
constexpr float cross(Vect2 a, Vect2 b) { return a.x * b.y - a.y * b.x; }
inline float length(Vect2 v) { return std::sqrt(dot(v, v)); }

// A vector of the plane by its length and its direction, counter-clockwise from the x axis.
struct Polar {
    float length = 0, angle = 0;
};
// The angle lies between 0 and 2 pi; the null vector's is that of "down", 3/2 pi.
Polar toPolar(Vect2 v);
Vect2 fromPolar(Polar polar);

// A point, a direction, a colour, three angles or three factors. The fourth value is 0 and means nothing. It
// goes along in sums and products: each is one vector instruction then, and twice as fast.
struct alignas(16) Vect3 {
    float x = 0, y = 0, z = 0, w = 0;

    constexpr float& operator[](int axis) { return axis == 0 ? x : axis == 1 ? y : z; }
    constexpr const float& operator[](int axis) const { return axis == 0 ? x : axis == 1 ? y : z; }

    friend constexpr bool operator==(const Vect3& a, const Vect3& b)
    {
        return a.x == b.x && a.y == b.y && a.z == b.z;
    }
};

constexpr Vect3 operator+(const Vect3& a, const Vect3& b)
{
    return {a.x + b.x, a.y + b.y, a.z + b.z, a.w + b.w};
}
constexpr Vect3 operator-(const Vect3& a, const Vect3& b)
{
    return {a.x - b.x, a.y - b.y, a.z - b.z, a.w - b.w};
}
constexpr Vect3 operator-(const Vect3& v) { return {-v.x, -v.y, -v.z}; }
constexpr Vect3 operator*(const Vect3& v, float factor)
{
    return {v.x * factor, v.y * factor, v.z * factor, v.w * factor};
}
constexpr Vect3 operator*(float factor, const Vect3& v) { return v * factor; }
constexpr Vect3 operator/(const Vect3& v, float divisor)
{
    return {v.x / divisor, v.y / divisor, v.z / divisor};
}
// Each component by its own factor: scales of an axis, light on a colour.
constexpr Vect3 operator*(const Vect3& a, const Vect3& b)
{
    return {a.x * b.x, a.y * b.y, a.z * b.z, a.w * b.w};
}
constexpr Vect3& operator+=(Vect3& a, const Vect3& b) { return a = a + b; }
constexpr Vect3& operator-=(Vect3& a, const Vect3& b) { return a = a - b; }
constexpr Vect3& operator*=(Vect3& v, float factor) { return v = v * factor; }

constexpr float dot(const Vect3& a, const Vect3& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
constexpr Vect3 cross(const Vect3& a, const Vect3& b)
{
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline float length(const Vect3& v) { return std::sqrt(dot(v, v)); }

template <class Vect>
Vect normalised(const Vect& v)
{
    const float size = length(v);
    return size > 1e-20f ? v / size : v;
}

// Of each component, the smaller or the larger. A component of `b` that is no number does not count.
constexpr Vect3 smallerOfEach(const Vect3& a, const Vect3& b)
{
    return {b.x < a.x ? b.x : a.x, b.y < a.y ? b.y : a.y, b.z < a.z ? b.z : a.z, b.w < a.w ? b.w : a.w};
}
constexpr Vect3 largerOfEach(const Vect3& a, const Vect3& b)
{
    return {b.x > a.x ? b.x : a.x, b.y > a.y ? b.y : a.y, b.z > a.z ? b.z : a.z, b.w > a.w ? b.w : a.w};
}
constexpr Vect3 clampEach(const Vect3& v, Range range)
{
    return {range.clamp(v.x), range.clamp(v.y), range.clamp(v.z)};
}
constexpr Vect3 withComponent(Vect3 v, int axis, float value)
{
    v[axis] = value;
    return v;
}

// True when each component differs by less than the tolerance.
constexpr bool vectorsNear(const Vect3& a, const Vect3& b, float tolerance)
{
    const auto near = [tolerance](float d) { return d < tolerance && -d < tolerance; };
    return near(a.x - b.x) && near(a.y - b.y) && near(a.z - b.z);
}

// Some direction at a right angle to v, of length 1.
Vect3 perpendicularVector(const Vect3& v);

// A linear map. A new one is the identity.
struct Mat3 {
    Vect3 x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};

    constexpr Vect3& operator[](int row) { return row == 0 ? x : row == 1 ? y : z; }
    constexpr const Vect3& operator[](int row) const { return row == 0 ? x : row == 1 ? y : z; }

    friend constexpr bool operator==(const Mat3&, const Mat3&) = default;
};

constexpr Vect3 operator*(const Vect3& v, const Mat3& m) { return v.x * m.x + v.y * m.y + v.z * m.z; }
constexpr Mat3 operator*(const Mat3& a, const Mat3& b) { return {a.x * b, a.y * b, a.z * b}; }
constexpr Mat3 operator*(const Mat3& m, float factor) { return {m.x * factor, m.y * factor, m.z * factor}; }

constexpr Mat3 transposed(const Mat3& m)
{
    return {{m.x.x, m.y.x, m.z.x}, {m.x.y, m.y.y, m.z.y}, {m.x.z, m.y.z, m.z.z}};
}
// Negative when the map mirrors.
constexpr float determinant(const Mat3& m) { return dot(m.x, cross(m.y, m.z)); }

constexpr bool matricesNear(const Mat3& a, const Mat3& b, float tolerance)
{
    return vectorsNear(a.x, b.x, tolerance) && vectorsNear(a.y, b.y, tolerance) &&
           vectorsNear(a.z, b.z, tolerance);
}

// A map that flattens space has no inverse; it gets its adjugate, which is finite.
constexpr Mat3 inverse(const Mat3& m)
{
    // In double, since the cube of a very small or large scale leaves the range of a float.
    double cofactors[3][3] = {};
    for (int row = 0; row < 3; ++row) {
        const Vect3 &next = m[(row + 1) % 3], &last = m[(row + 2) % 3];
        for (int column = 0; column < 3; ++column) {
            const int right = (column + 1) % 3, left = (column + 2) % 3;
            cofactors[row][column] = double(next[right]) * last[left] - double(next[left]) * last[right];
        }
    }
    const double det = m.x.x * cofactors[0][0] + m.x.y * cofactors[0][1] + m.x.z * cofactors[0][2];
    const double divisor = det == 0 ? 1 : det;
    Mat3 result;
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column)
            result[row][column] = static_cast<float>(cofactors[column][row] / divisor);
    return result;
}

// Takes the normals of a surface along when the surface goes through a map. They change their length, and a
// map that mirrors turns them round, as it does with the order of the corners.
constexpr Mat3 normalMatrix(const Mat3& m) { return {cross(m.y, m.z), cross(m.z, m.x), cross(m.x, m.y)}; }

// Turns by an angle in radians; seen from the tip of the axis, a positive one is counter-clockwise.
Mat3 rotationX(float angle);
Mat3 rotationY(float angle);
Mat3 rotationZ(float angle);
Mat3 rotationAbout(int axis, float angle);

// A placement: a linear map, then a move. A new one leaves everything where it is.
struct Mat4 {
    Mat3 linear;
    Vect3 origin;

    friend constexpr bool operator==(const Mat4&, const Mat4&) = default;
};

constexpr Vect3 operator*(const Vect3& point, const Mat4& m) { return point * m.linear + m.origin; }
constexpr Mat4 operator*(const Mat4& a, const Mat4& b) { return {a.linear * b.linear, a.origin * b}; }
constexpr Mat4 inverse(const Mat4& m)
{
    const Mat3 back = inverse(m.linear);
    return {back, -(m.origin * back)};
}

} // namespace qorin
