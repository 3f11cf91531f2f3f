#include "tools/picture_of.h"

#include "platform/pane.h"
#include "workspace/i_qorin_view.h"
#include "workspace/visu_params_x.h"

namespace qorin {

PictureOf::PictureOf(IQorinView& view, const Vect3& point)
    : toCamera_(view.getVisuParams().viewTransform()),
      seen_(point * toCamera_),
      isParallel_(!view.getVisuParams().hasPerspective()),
      factor_(isParallel_
                  ? view.getVisuParams().getScale()
                  : view.getVisuParams().scaledFocalLength(static_cast<float>(view.getPlace().size.width)))
{
}

Vect2 PictureOf::wayOf(const Vect3& direction) const
{
    const Vect3 step = direction * toCamera_.linear;
    Vect2 way{step.x, step.y};
    if (!isParallel_)
        way -= Vect2{seen_.x, seen_.y} * (step.z / seen_.z);
    return length(way) > 1e-4f * length(step) ? way * scale() : Vect2();
}

float PictureOf::growthOf(const Vect3& direction) const
{
    return isParallel_ ? 0 : (direction * toCamera_.linear).z / seen_.z;
}

} // namespace qorin
