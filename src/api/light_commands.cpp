// The classes "LightSource", "RealisticLight", "RealisticLighting", "WorkLight" and "WorkLighting".
#include "api/command_classes.h"
#include "api/node_commands.h"
#include "api/part_commands.h"
#include "scene/lighting.h"
#include "scene/qor_light_source.h"

namespace qorin {

namespace {

auto attenuation(const char* word, float QorLightSource::Attenuation::*value, const char* sentence = "")
{
    return property(
        word, as::real, [=](const QorLightSource& light) { return light.getAttenuation().*value; },
        [=](QorLightSource& light, float newValue) {
            QorLightSource::Attenuation attenuation = light.getAttenuation();
            attenuation.*value = newValue;
            light.setAttenuation(attenuation);
        },
        sentence);
}

RealLighting& realLighting(QorUniverse& universe) { return universe.realLighting; }
WorkLighting& workLighting(QorUniverse& universe) { return universe.workLighting; }

// The directional lights of either lighting.
template <class Light, class Lights>
CommandClass directionalLights(std::string_view word, Lights& (*lighting)(QorUniverse&),
                               const char* newSentence, CommandsFor<Light> commands)
{
    static const PartsOf<Lights, Light> lights = {
        [lighting](Call& call) { return &lighting(call.universe()); },
        &Lights::getLights,
        &Lights::getCurrentLight,
        &Lights::setCurrentLight,
        [](Lights& owner) -> Light& { return owner.addLight(); },
        &Lights::deleteLight,
        newSentence,
    };
    const auto copy = [lighting](Call& call, const Light& source) {
        Lights& owner = lighting(call.universe());
        return formatElement(&owner.addLight(&source), owner.getLights());
    };
    return partClass(
        word, lights, commands,
        commandsFor<Light>({
            property("Intensity", as::real, &Light::getIntensity, &Light::setIntensity,
                     "At 1 a surface that faces the light shows its full colour."),
            property("SunDirection", as::vector3, &Light::getSunDirection, &Light::setSunDirection,
                     "Points from the scene to the light; its length does not count."),
            elementFunction("Copy", "null", copy),
        }));
}

// What both lightings have.
template <class Kind>
CommandClass lightingClass(std::string_view word, Kind& (*lighting)(QorUniverse&),
                           CommandsFor<std::type_identity_t<Kind>> commands)
{
    return ClassCommands<Kind>(
        word, [lighting](Call& call) { return &lighting(call.universe()); }, commands,
        commandsFor<Kind>({
            property("AmbientIntensity", as::real, &Kind::getAmbientIntensity, &Kind::setAmbientIntensity,
                     "How much light comes from all sides, so that no place is black."),
            property("Reflections", as::real, &Kind::getReflections, &Kind::setReflections,
                     "Weakens the reflections of all materials; 0 turns them off."),
            property("Multiplier", as::real, &Kind::getMultiplier, &Kind::setMultiplier,
                     "Multiplies the intensity of all lights, ambient light included."),
            deprecated(property("Saturation", as::real, &Kind::getSaturation, &Kind::setSaturation)),
            versionFunction(),
        }));
}

} // namespace

const CommandClass& lightSourceCommands()
{
    using Light = QorLightSource;
    static const CommandClass commands = nodeClass(
        "LightSource", &QorUniverse::lightSources,
        {"LIGHT", "Adds a light that shines nowhere yet: make it the Light of an object."},
        {
            property("Aperture", as::degrees, &Light::getAperture, &Light::setAperture,
                     "The angle of a spot from edge to edge. It counts with Falloff only."),
            attenuation("Attenuation0", &Light::Attenuation::constant,
                        "The share of the light that is the same everywhere up to Range."),
            attenuation("Attenuation1", &Light::Attenuation::linear,
                        "The share that fades evenly from NoAttenuationRange to Range."),
            attenuation("Attenuation2", &Light::Attenuation::quadratic,
                        "The share that fades there, too, but fast at first and slowly in the end."),
            attenuation("NoAttenuationRange", &Light::Attenuation::noAttenuationRange,
                        "How far from the light it begins to fade."),
            attenuation("Range", &Light::Attenuation::range,
                        "How far from the light it ends, whatever is left of it."),
            property("CastShadows", as::boolean, &Light::castsShadows, &Light::setCastShadows,
                     "Works while ShadowCasting of the RealisticLighting is on."),
            property("Color", as::color, &Light::getColor, &Light::setColor, "White without one."),
            property(
                "Directional", as::boolean, &Light::isDirectional, &Light::setDirectional,
                "Makes the light a spot along the Z axis of its object. Otherwise it shines all around."),
            property("Enabled", as::boolean, &Light::isEnabled, &Light::setEnabled,
                     "Switches the light on or off wherever an object has it."),
            property(
                "Falloff", as::boolean, &Light::hasFalloff, &Light::setFalloff,
                "Fades a spot towards its edge. Without it, the spot lights all that lies in front of it."),
            property("Intensity", as::real, &Light::getIntensity, &Light::setIntensity,
                     "At 1 a surface that faces the light shows its full colour."),
            property("Softening", as::real, &Light::getSoftness, &Light::setSoftness,
                     "How much of the light reaches into its shadows."),
            deprecated(property("Softness", as::real, &Light::getSoftness, &Light::setSoftness)),
        });
    return commands;
}

const CommandClass& realisticLightCommands()
{
    using Light = QorRealDirLight;
    static const CommandClass commands = directionalLights<Light>(
        "RealisticLight", realLighting, "Adds a light from far away, like the sun, for realistic pictures.",
        {
            property(
                "Aperture", as::real, &Light::getAperture, &Light::setAperture,
                "How slowly the light fades from the origin outwards; 0 leaves the edges of the scene dark."),
            property("CastShadows", as::boolean, &Light::castsShadows, &Light::setCastShadows,
                     "Works while ShadowCasting of the RealisticLighting is on."),
            property("Color", as::color, &Light::getColor, &Light::setColor, "White without one."),
            property("Distance", as::real, &Light::getDistance, &Light::setDistance,
                     "0 puts the light at the edge of the scene, 1 some fifty times as far out, where its "
                     "rays are nearly parallel."),
            property("Softening", as::real, &Light::getSoftening, &Light::setSoftening,
                     "How much of the light reaches into its shadows."),
        });
    return commands;
}

const CommandClass& realisticLightingCommands()
{
    static const CommandClass commands = lightingClass(
        "RealisticLighting", realLighting,
        {
            property("AmbientColor", as::color, &RealLighting::getAmbientColor,
                     &RealLighting::setAmbientColor,
                     "The colour of the light from all sides, white without one."),
            property("Fog", as::boolean, &RealLighting::hasFog, &RealLighting::setFog,
                     "Hides things more the farther they are from the camera."),
            property("FogColor", as::color, &RealLighting::getFogColor, &RealLighting::setFogColor,
                     "The colour of the fog, and of the background behind it. White without one."),
            property("FogDistance", as::real, &RealLighting::getFogDistance, &RealLighting::setFogDistance,
                     "How far from the camera there is nothing but fog."),
            property("ShadowCasting", as::boolean, &RealLighting::hasShadowCasting,
                     &RealLighting::setShadowCasting,
                     "0 turns off the shadows of all lights, which makes pictures faster."),
        });
    return commands;
}

const CommandClass& workLightCommands()
{
    static const CommandClass commands =
        directionalLights<QorDirLight>("WorkLight", workLighting,
                                       "Adds a light for quick pictures, which know no shadows and no light "
                                       "sources. Model New adds one, too.",
                                       {});
    return commands;
}

const CommandClass& workLightingCommands()
{
    static const CommandClass commands =
        lightingClass("WorkLighting", workLighting,
                      {
                          property("WireframeLuminosity", as::real, &WorkLighting::getWireframeLuminosity,
                                   &WorkLighting::setWireframeLuminosity,
                                   "How clearly wireframe lines stand out from the background."),
                      });
    return commands;
}

} // namespace qorin
