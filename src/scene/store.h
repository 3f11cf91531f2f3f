// How every setter of the scene keeps a value.
#pragma once

#include "core/vect_math.h"

#include <cmath>

namespace qorin {

namespace stored_values {

inline bool isFinite(float value) { return std::isfinite(value); }
inline bool isFinite(Vect2 v) { return isFinite(v.x) && isFinite(v.y); }
inline bool isFinite(const Vect3& v) { return isFinite(v.x) && isFinite(v.y) && isFinite(v.z); }
template <class T>
bool isFinite(const T&)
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

// Answers whether the value is another one than before. What is no number or infinite is not stored, and
// neither is the sign of a zero, which would show in texts and angles.
template <class T, class Value>
bool store(T& stored, const Value& value)
{
    if (!stored_values::isFinite(value) || stored == value)
        return false;
    stored = value;
    stored_values::dropSignOfZero(stored);
    return true;
}

// A plain record whose setters count, so that whoever reads it sees by one number that it is another one.
class CountedRecord {
public:
    int getChangeCount() const { return changeCount_; }

    bool operator==(const CountedRecord&) const = default;

protected:
    template <class T>
    bool set(T& stored, const T& value)
    {
        const bool changed = store(stored, value);
        changeCount_ += changed;
        return changed;
    }

    int changeCount_ = 0;
};

} // namespace qorin
