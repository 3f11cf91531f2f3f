#include "scene/qor_light_source.h"

#include "scene/qor_universe.h"

namespace qorin {

UniListBase& QorLightSource::listIn(QorUniverse& universe) const { return universe.lightSources; }

void QorLightSource::setAttenuation(const Attenuation& attenuation)
{
    constexpr Range Distances{0, 1e13f}, Factors{0, 10};
    set(attenuation_, Attenuation{Distances.clamp(attenuation.noAttenuationRange),
                                  Distances.clamp(attenuation.range), Factors.clamp(attenuation.constant),
                                  Factors.clamp(attenuation.linear), Factors.clamp(attenuation.quadratic)});
}

void QorLightSource::setExtent(const Extent& extent)
{
    constexpr Range Sizes{0, 1e6f};
    set(extent_, Extent{extent.isOn, {Sizes.clamp(extent.size.x), Sizes.clamp(extent.size.y)}});
}

} // namespace qorin
