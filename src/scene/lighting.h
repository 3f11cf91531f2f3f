// The light that belongs to a universe and to no place in it: the work lighting of the quick looks, and the
// realistic lighting. Their directional lights are no nodes; they live in their lighting, and change with it.
#pragma once

#include "core/range.h"
#include "scene/qor_color.h"

#include <algorithm>

namespace qorin {

class Lighting : public Refresher {
public:
    explicit Lighting(Refresher& universe) { setParent(&universe); }

    // Brightness is divided by the saturation; hosts also know its inverse, the multiplier.
    float getSaturation() const { return saturation_; }
    float getMultiplier() const { return 1 / saturation_; }
    float getAmbientIntensity() const { return ambientIntensity_; }
    float getReflections() const { return reflections_; }
    void setSaturation(float saturation) { set(saturation_, Factors.clamp(saturation)); }
    void setMultiplier(float multiplier) { setSaturation(1 / Factors.clamp(multiplier)); }
    void setAmbientIntensity(float intensity) { set(ambientIntensity_, Range{0, 1e6f}.clamp(intensity)); }
    void setReflections(float reflections) { set(reflections_, Range{0, 1}.clamp(reflections)); }

private:
    static constexpr Range Factors{1e-6f, 1e6f};

    float saturation_ = 1;
    float ambientIntensity_ = 0.2f;
    float reflections_ = 1;
};

// What the directional lights of both lightings have. The direction points from the scene to the sun.
class DirectionalLight : public Node {
public:
    const Vect3& getSunDirection() const { return sunDirection_; }
    float getIntensity() const { return intensity_; }
    void setSunDirection(const Vect3& direction);
    void setIntensity(float intensity) { set(intensity_, Range{0, 1e6f}.clamp(intensity)); }

protected:
    explicit DirectionalLight(Lighting& lighting) : lighting_(lighting) {}
    DirectionalLight& operator=(const DirectionalLight& source);

    template <class T, class Value>
    void set(T& stored, const Value& value)
    {
        if (store(stored, value))
            lighting_.touch();
    }

private:
    Lighting& lighting_;
    Vect3 sunDirection_{100, 100, 100};
    float intensity_ = 1;
};

// A lighting with its lights, one of which is current: the light that a statement means when it names none.
template <class Light>
class LightingWith : public Lighting {
public:
    using Lighting::Lighting;

    const List<Light>& getLights() const { return lights_; }

    // A copy of another light, or a new one.
    Light& addLight(const Light* source = nullptr)
    {
        Light& light = lights_.addTail(std::make_unique<Light>(*this));
        if (source)
            light = *source;
        touch();
        return light;
    }

    void deleteLight(Light& light)
    {
        if (current_ == &light)
            current_ = nullptr;
        lights_.remove(light);
        touch();
    }

    Light* getCurrentLight() const { return current_; }
    void setCurrentLight(Light* light) { current_ = light; }

private:
    List<Light> lights_;
    Light* current_ = nullptr;
};

class QorDirLight : public DirectionalLight {
public:
    explicit QorDirLight(Lighting& lighting) : DirectionalLight(lighting) {}

    // The direction, as long as the light is strong.
    Vect3 lightVector() const { return normalised(getSunDirection()) * getIntensity(); }
};

class WorkLighting : public LightingWith<QorDirLight> {
public:
    using LightingWith::LightingWith;

    // The light that new models begin with.
    static constexpr Vect3 DefaultSunDirection{180, 100, 50};
    float getDefaultIntensity() const
    {
        return std::max(0.0f, 1.1f * (getSaturation() - getAmbientIntensity()));
    }

    // A player's first scene has no light, and statements count none. Whoever builds it has not thought of
    // lights yet and would see nothing but dark outlines, so it is shown in that of other new models until it
    // has one.
    bool isLitByDefault() const { return litByDefault_ && getLights().isEmpty(); }
    void setLitByDefault(bool lit) { set(litByDefault_, lit); }
    bool wasSetLitByDefault() const { return litByDefault_; }

    float getWireframeLuminosity() const { return wireframeLuminosity_; }
    void setWireframeLuminosity(float luminosity)
    {
        set(wireframeLuminosity_, Range{0, 1}.clamp(luminosity));
    }

private:
    float wireframeLuminosity_ = 0.5f;
    bool litByDefault_ = false;
};

class QorRealDirLight : public DirectionalLight {
public:
    explicit QorRealDirLight(Lighting& lighting) : DirectionalLight(lighting), color_(lighting) {}

    QorColor* getColor() const { return color_; }
    bool castsShadows() const { return castShadows_; }
    float getAperture() const { return aperture_; }
    float getDistance() const { return distance_; }
    float getSoftening() const { return softening_; }
    void setColor(QorColor* color) { set(color_, color); }
    void setCastShadows(bool casts) { set(castShadows_, casts); }
    void setAperture(float aperture) { set(aperture_, Range{0, 1}.clamp(aperture)); }
    void setDistance(float distance) { set(distance_, Range{0, 1}.clamp(distance)); }
    void setSoftening(float softening) { set(softening_, Range{0, 1}.clamp(softening)); }

    void visitReferences(const LinkVisitor& visit) { visit(color_); }

private:
    NodeRef<QorColor> color_;
    bool castShadows_ = false;
    float aperture_ = 0.2f, distance_ = 0.1f, softening_ = 0;
};

class RealLighting : public LightingWith<QorRealDirLight> {
public:
    explicit RealLighting(Refresher& universe)
        : LightingWith(universe),
          ambientColor_(*this),
          fogColor_(*this)
    {
    }

    QorColor* getAmbientColor() const { return ambientColor_; }
    void setAmbientColor(QorColor* color) { set(ambientColor_, color); }

    bool hasFog() const { return fog_; }
    QorColor* getFogColor() const { return fogColor_; }
    float getFogDistance() const { return fogDistance_; }
    void setFog(bool fog) { set(fog_, fog); }
    void setFogColor(QorColor* color) { set(fogColor_, color); }
    void setFogDistance(float distance) { set(fogDistance_, Range{1e-12f, 1e12f}.clamp(distance)); }

    bool hasShadowCasting() const { return shadowCasting_; }
    void setShadowCasting(bool casting) { set(shadowCasting_, casting); }

    // What reaches every place from all sides.
    Vect3 ambientLight() const;

    void visitReferences(const LinkVisitor& visit);

private:
    NodeRef<QorColor> ambientColor_, fogColor_;
    bool fog_ = false, shadowCasting_ = true;
    float fogDistance_ = 1000;
};

} // namespace qorin
