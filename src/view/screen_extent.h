// How much of the screen an object covers: the smallest rectangle around all its points, hidden or not by
// others, and also beyond the border of the picture.
#pragma once

#include "core/vect_math.h"
#include "render/frame_records.h"

namespace qorin {

class QorObject;
class WorkLimit;

// In pixels from the middle of the picture. Nothing is as wide as what shows nothing; and what reaches behind
// the eye covers everything.
struct ScreenExtent {
    static constexpr float Far = 1e20f;
    Vect2 min{Far, Far}, max{-Far, -Far};

    Vect2 size() const { return max - min; }
    Vect2 center() const { return (min + max) * 0.5f; }
};

// `toPicture` is that of frame_view.h, or one like it. When the limit is over, boxes stand for what is in
// them.
ScreenExtent measureOnScreen(const QorObject& object, const Mat4& toPicture, bool isParallel, bool withLights,
                             const WorkLimit& limit);

} // namespace qorin
