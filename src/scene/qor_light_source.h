// A point or spot light, which shines from where its object's instances stand.
#pragma once

#include "core/angles.h"
#include "core/range.h"
#include "scene/fall_off.h"
#include "scene/qor_color.h"

namespace qorin {

class QorLightSource : public UniNode {
public:
    void visitReferences(const LinkVisitor& visit) override { visit(color_); }
    std::unique_ptr<UniNode> clone() const override { return cloneOf(*this); }
    UniListBase& listIn(QorUniverse& universe) const override;

    QorColor* getColor() const { return color_; }
    float getIntensity() const { return intensity_; }
    bool isEnabled() const { return enabled_; }
    bool castsShadows() const { return castShadows_; }
    bool isDirectional() const { return directional_; }
    float getSoftness() const { return softness_; }
    void setColor(QorColor* color) { set(color_, color); }
    void setIntensity(float intensity) { set(intensity_, Range{0, 1e9f}.clamp(intensity)); }
    void setEnabled(bool enabled) { set(enabled_, enabled); }
    void setCastShadows(bool casts) { set(castShadows_, casts); }
    void setDirectional(bool directional) { set(directional_, directional); }
    void setSoftness(float softness) { set(softness_, Range{0, 1}.clamp(softness)); }

    // The cone of a spot, in radians, and how its light falls off towards the edge when that is on.
    float getAperture() const { return aperture_; }
    bool hasFalloff() const { return falloff_; }
    const FallOffFunction& getFallOffFunction() const { return *fallOffFunction_; }
    float getFalloffParameter() const { return falloffParameter_; }
    void setAperture(float angle) { set(aperture_, Range{toRadians(0.01f), Pi}.clamp(angle)); }
    void setFalloff(bool on) { set(falloff_, on); }
    void setFallOffFunctionByName(std::string_view name)
    {
        set(fallOffFunction_, &findKind(fallOffFunctions(), name));
    }
    void setFalloffParameter(float parameter) { set(falloffParameter_, Range{0.1f, 4}.clamp(parameter)); }

    // The light is as strong as at its source up to the first distance, and ends at the second. The three
    // factors are shares of it: one stays the same until there, the others fade with the part of the way that
    // is left and with its square.
    struct Attenuation {
        float noAttenuationRange = 0, range = 10;
        float constant = 1, linear = 0, quadratic = 0;
        bool operator==(const Attenuation&) const = default;
    };
    const Attenuation& getAttenuation() const { return attenuation_; }
    void setAttenuation(const Attenuation& attenuation);

    // A spot may shine from a whole surface, which only model files say.
    struct Extent {
        bool isOn = false;
        Vect2 size{1, 1};
        bool operator==(const Extent&) const = default;
    };
    const Extent& getExtent() const { return extent_; }
    void setExtent(const Extent& extent);

private:
    NodeRef<QorColor> color_{*this};
    float intensity_ = 1;
    bool enabled_ = true, castShadows_ = false, directional_ = false, falloff_ = false;
    float softness_ = 0.5f;
    float aperture_ = Pi / 2;
    const FallOffFunction* fallOffFunction_ = &fallOffFunctions().front();
    float falloffParameter_ = 1;
    Attenuation attenuation_;
    Extent extent_;
};

} // namespace qorin
