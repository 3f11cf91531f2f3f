// How much of the screen an object covers: the smallest rectangle around all its points, hidden or not by
// others, and also beyond the border of the picture.
#pragma once

#include "core/vect_math.h"
#include "render/frame_records.h"

#include <vector>

namespace qorin {

class QorObject;
class WorkLimit;
struct PlacedInstance;

// In pixels from the middle of the picture. Nothing is as wide as what shows nothing; and what reaches behind
// the eye covers everything.
struct ScreenExtent {
    static constexpr float Far = 1e20f;
    Vect2 min{Far, Far}, max{-Far, -Far};

    Vect2 size() const { return max - min; }
    Vect2 center() const { return (min + max) * 0.5f; }
};

// Measures an object from one place after the other. It must not change meanwhile.
class ScreenMeasure {
public:
    ScreenMeasure(const QorObject& object, bool withLights, const WorkLimit& limit)
        : object_(object),
          withLights_(withLights),
          limit_(limit)
    {
    }

    // `toPicture` is that of frame_view.h, or one like it. When the limit is over, boxes stand for what is in
    // them.
    ScreenExtent measure(const Mat4& toPicture, bool isParallel);

    // Only of those instances in the object that `measure` has found outermost. They are few, and from a
    // place nearby they mostly are so again. The whole covers no less.
    ScreenExtent measureOutermost(const Mat4& toPicture, bool isParallel) const;

private:
    const QorObject& object_;
    const bool withLights_;
    const WorkLimit& limit_;
    std::vector<const PlacedInstance*> outermost_;
};

} // namespace qorin
