#include "scene/lighting.h"

namespace qorin {

DirectionalLight& DirectionalLight::operator=(const DirectionalLight& source)
{
    sunDirection_ = source.sunDirection_;
    intensity_ = source.intensity_;
    return *this;
}

void DirectionalLight::setSunDirection(const Vect3& direction)
{
    set(sunDirection_, clampEach(direction, {-1e6f, 1e6f}));
}

Vect3 RealLighting::ambientLight() const
{
    const Vect3 color = ambientColor_ ? ambientColor_->getRGB() : Vect3{1, 1, 1};
    return color * (getAmbientIntensity() / getSaturation());
}

void RealLighting::visitReferences(const LinkVisitor& visit)
{
    visit(ambientColor_);
    visit(fogColor_);
    for (QorRealDirLight& light : getLights())
        light.visitReferences(visit);
}

} // namespace qorin
