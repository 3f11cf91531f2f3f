// How somebody sees a planogram who stands before one of its bays, which may be turned.
#pragma once

#include "scene/qor_object.h"

namespace qorin {

// Things that touch, or share less than this, leave each other alone.
constexpr float TouchTolerance = 0.25f;
// Who is so near to a place stands there: nobody could see a difference.
constexpr float SamePlace = 0.01f;

class Outlook {
public:
    explicit Outlook(const SO& item);

    bool isStraight() const { return forward_ == Vect3{1, 0, 0}; } // as the scene is seen
    bool isSharedBy(const SO& other) const;
    Box3 boxOf(const SO& instance) const;
    const Mat4& fromScene() const { return fromScene_; }
    Vect3 toRight() const { return {-forward_.y, forward_.x, 0}; }

private:
    const Vect3 forward_;
    Mat4 fromScene_;
};

// How deep two things stand in each other: as they are turned, and not as their boxes in the scene do. 0 when
// they don't.
float overlapOf(const SO& a, const SO& b);
// The same for things of several parts. `boxOf` answers the box of one in a frame to which a matrix leads.
float overlapOf(const SO& a, const SO& b, Box3 (*boxOf)(const SO& thing, const Mat4& toFrame));
inline bool collide(const SO& a, const SO& b) { return overlapOf(a, b) > 0; }

} // namespace qorin
