// How every setter of the scene keeps a value.
#pragma once

#include "core/vect_math.h"

#include <cmath>

namespace qorin {

namespace stored_values {

inline bool isNumber(float value) { return !std::isnan(value); }
inline bool isNumber(Vect2 v) { return isNumber(v.x) && isNumber(v.y); }
inline bool isNumber(const Vect3& v) { return isNumber(v.x) && isNumber(v.y) && isNumber(v.z); }
template <class T>
bool isNumber(const T&)
{
    return true;
}

inline void dropSignOfZero(float& value) { value += 0.0f; }
inline void dropSignOfZero(Vect2& v) { v += Vect2(); }
inline void dropSignOfZero(Vect3& v) { v += Vect3(); }
template <class T>
void dropSignOfZero(T&)
{
}

} // namespace stored_values

// Answers whether the value is another one than before. What is no number is not stored, and neither is the
// sign of a zero, which would show in texts and angles.
template <class T, class Value>
bool store(T& stored, const Value& value)
{
    if (!stored_values::isNumber(value) || stored == value)
        return false;
    stored = value;
    stored_values::dropSignOfZero(stored);
    return true;
}

} // namespace qorin
