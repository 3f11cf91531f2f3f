// Points and directions, for one sample (of float) or for eight (of F8). Both go together in all that
// follows.
#pragma once

#include "core/box3.h"
#include "render/kernels/lanes.h"

namespace qorin::QORIN_LEVEL {

template <class T>
struct Vector {
    T x, y, z;
};

template <class A, class B>
QORIN_INLINE auto dot(const Vector<A>& a, const Vector<B>& b)
{
    return a.x * b.x + a.y * b.y + a.z * b.z;
}
template <class A, class B>
QORIN_INLINE auto operator+(const Vector<A>& a, const Vector<B>& b)
{
    return Vector<decltype(a.x + b.x)>{a.x + b.x, a.y + b.y, a.z + b.z};
}
template <class A, class B>
QORIN_INLINE auto operator-(const Vector<A>& a, const Vector<B>& b)
{
    return Vector<decltype(a.x - b.x)>{a.x - b.x, a.y - b.y, a.z - b.z};
}
template <class A, class B>
QORIN_INLINE auto operator*(const Vector<A>& v, B factor)
{
    return Vector<decltype(v.x * factor)>{v.x * factor, v.y * factor, v.z * factor};
}
template <class A, class B>
QORIN_INLINE auto cross(const Vector<A>& a, const Vector<B>& b)
{
    return Vector<decltype(a.x * b.x)>{a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

// What has no length, or none that is a number, stays short.
template <class T>
QORIN_INLINE Vector<T> normalised(const Vector<T>& v)
{
    return v * (1.0f / sqrt(max(dot(v, v), T{} + 1e-30f)));
}

// A direction through a linear map, whose rows are the images of the axes.
template <class T>
QORIN_INLINE Vector<T> turned(const Vector<T>& v, const float (&axes)[3][3])
{
    return {v.x * axes[0][0] + v.y * axes[1][0] + v.z * axes[2][0],
            v.x * axes[0][1] + v.y * axes[1][1] + v.z * axes[2][1],
            v.x * axes[0][2] + v.y * axes[1][2] + v.z * axes[2][2]};
}

QORIN_INLINE Vector<float> vectorOf(const float (&v)[3]) { return {v[0], v[1], v[2]}; }
QORIN_INLINE Vector<float> vectorOf(const Vect3& v) { return {v.x, v.y, v.z}; }

// The number of a corner has a bit for each of x, y and z that is at the high end.
QORIN_INLINE Vector<F8> findBoxCorners(const Box3& box)
{
    return {lanesOf(0b10101010) ? all(box.max.x) : all(box.min.x),
            lanesOf(0b11001100) ? all(box.max.y) : all(box.min.y),
            lanesOf(0b11110000) ? all(box.max.z) : all(box.min.z)};
}

QORIN_INLINE Vector<F8> load(const float* x, const float* y, const float* z)
{
    return {load(x), load(y), load(z)};
}
QORIN_INLINE void store(float* x, float* y, float* z, const Vector<F8>& v)
{
    store(x, v.x);
    store(y, v.y);
    store(z, v.z);
}

} // namespace qorin::QORIN_LEVEL
