#include "scene/qor_color.h"

#include "core/hash.h"
#include "scene/qor_universe.h"

#include <algorithm>
#include <cmath>

namespace qorin {

Vect3 dimmed(const Vect3& rgb)
{
    const bool isTooBright = std::max({rgb.x, rgb.y, rgb.z}) > 1;
    return isTooBright ? rgb / std::max({std::abs(rgb.x), std::abs(rgb.y), std::abs(rgb.z)}) : rgb;
}

UniListBase& QorColor::listIn(QorUniverse& universe) const { return universe.colors; }

bool QorColor::isSameAs(const UniNode& other) const
{
    const auto* const color = dynamic_cast<const QorColor*>(&other);
    return color && color->rgb_ == rgb_;
}

std::optional<std::size_t> QorColor::valueHash() const { return hashTogether(rgb_.x, rgb_.y, rgb_.z); }

} // namespace qorin
