// Lamps and spots. They stand in the root object, whatever the hierarchy says.
#include "core/angles.h"
#include "files/import_options.h"
#include "files/three_ds_reader.h"
#include "scene/qor_light_source.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"
#include "scene/rotation.h"

namespace qorin {

namespace {

enum : std::uint16_t {
    LightColor = 0x0010,
    LinearLightColor = 0x0013,
    Spotlight = 0x4610,
    LightIsOff = 0x4620,
    UsesRanges = 0x4625,
    SpotCastsShadows = 0x4630,
    InnerRange = 0x4659,
    OuterRange = 0x465A,
    Multiplier = 0x465B
};

// Answers how the light is to be turned to shine at its target.
Vect3 readSpot(ThreeDSChunk& chunk, const Vect3& position, QorLightSource& light)
{
    const Vect3 target = chunk.readVector();
    chunk.skip(sizeof(float)); // the cone that is fully lit
    light.setAperture(toRadians(chunk.readReal()));
    light.setDirectional(true);
    light.setFalloff(true); // without it, the aperture does not count
    chunk.forEachInside([&](ThreeDSChunk& inner) {
        if (inner.getId() == SpotCastsShadows)
            light.setCastShadows(true);
    });
    return frameToEuler(target - position);
}

} // namespace

void ThreeDSReader::readLight(ThreeDSChunk& chunk, const Str& name)
{
    const Vect3 position = chunk.readVector();
    QorLightSource& source = universe_.lightSources.add(name);
    source.setSoftness(0.25f);

    Vect3 rgb{1, 1, 1}, orientation;
    float multiplier = 1;
    bool usesRanges = false;
    std::optional<float> innerRange, outerRange;
    chunk.forEachInside([&](ThreeDSChunk& inner) {
        switch (inner.getId()) {
        case LightColor:
        case LinearLightColor:
            rgb = inner.readVector();
            break;
        case Spotlight:
            orientation = readSpot(inner, position, source);
            break;
        case LightIsOff:
            source.setEnabled(false);
            break;
        case UsesRanges:
            usesRanges = true;
            break;
        case InnerRange:
            innerRange = inner.readReal();
            break;
        case OuterRange:
            outerRange = inner.readReal();
            break;
        case Multiplier:
            multiplier = inner.readReal();
            break;
        }
    });

    const StrongColor color = strongColor(rgb);
    source.setColor(color.color);
    source.setIntensity(color.intensity * multiplier);
    const bool hasRange = usesRanges && innerRange && outerRange;
    if (hasRange)
        source.setAttenuation({*innerRange, *outerRange, 0, 1, 0});

    QorObject& object = universe_.objects.add(name);
    object.setLightSource(&source);
    lights_.push_back({*root_.createSOAt(position, orientation, {1, 1, 1}, 1, &object), source, hasRange});
}

void ThreeDSReader::finishLights()
{
    const Box3 scene = root_.getBox();
    for (const Light& light : lights_) {
        if (!light.hasRange) {
            Box3 lit = scene;
            lit.extend(light.instance.getPosition());
            light.source.setAttenuation({0, 2 * length(lit.size()), 1, 0, 0});
        }
        if (scene.largestExtent() > 0)
            light.instance.setSize(options_.getLightsSize() * scene.largestExtent());
    }
}

} // namespace qorin
