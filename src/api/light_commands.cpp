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
                               CommandsFor<Light> commands)
{
    static const PartsOf<Lights, Light> lights = {
        [lighting](Call& call) { return &lighting(call.universe()); },
        &Lights::getLights,
        &Lights::getCurrentLight,
        &Lights::setCurrentLight,
        [](Lights& owner) -> Light& { return owner.addLight(); },
        &Lights::deleteLight,
    };
    const auto copy = [lighting](Call& call, const Light& source) {
        Lights& owner = lighting(call.universe());
        return formatElement(&owner.addLight(&source), owner.getLights());
    };
    return partClass(
        word, lights, commands,
        commandsFor<Light>({
            property("Intensity", as::real, &Light::getIntensity, &Light::setIntensity),
            property("SunDirection", as::vector3, &Light::getSunDirection, &Light::setSunDirection),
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
            property("AmbientIntensity", as::real, &Kind::getAmbientIntensity, &Kind::setAmbientIntensity),
            property("Reflections", as::real, &Kind::getReflections, &Kind::setReflections),
            property("Multiplier", as::real, &Kind::getMultiplier, &Kind::setMultiplier),
            deprecated(property("Saturation", as::real, &Kind::getSaturation, &Kind::setSaturation)),
            versionFunction(),
        }));
}

} // namespace

const CommandClass& lightSourceCommands()
{
    using Light = QorLightSource;
    static const CommandClass commands =
        nodeClass("LightSource", &QorUniverse::lightSources, "LIGHT",
                  {
                      property("Aperture", as::degrees, &Light::getAperture, &Light::setAperture),
                      attenuation("Attenuation0", &Light::Attenuation::constant),
                      attenuation("Attenuation1", &Light::Attenuation::linear),
                      attenuation("Attenuation2", &Light::Attenuation::quadratic),
                      attenuation("NoAttenuationRange", &Light::Attenuation::noAttenuationRange),
                      attenuation("Range", &Light::Attenuation::range),
                      property("CastShadows", as::boolean, &Light::castsShadows, &Light::setCastShadows),
                      property("Color", as::color, &Light::getColor, &Light::setColor),
                      property("Directional", as::boolean, &Light::isDirectional, &Light::setDirectional),
                      property("Enabled", as::boolean, &Light::isEnabled, &Light::setEnabled),
                      property("Falloff", as::boolean, &Light::hasFalloff, &Light::setFalloff),
                      property("Intensity", as::real, &Light::getIntensity, &Light::setIntensity),
                      property("Softening", as::real, &Light::getSoftness, &Light::setSoftness),
                      deprecated(property("Softness", as::real, &Light::getSoftness, &Light::setSoftness)),
                  });
    return commands;
}

const CommandClass& realisticLightCommands()
{
    using Light = QorRealDirLight;
    static const CommandClass commands = directionalLights<Light>(
        "RealisticLight", realLighting,
        {
            property("Aperture", as::real, &Light::getAperture, &Light::setAperture),
            property("CastShadows", as::boolean, &Light::castsShadows, &Light::setCastShadows),
            property("Color", as::color, &Light::getColor, &Light::setColor),
            property("Distance", as::real, &Light::getDistance, &Light::setDistance),
            property("Softening", as::real, &Light::getSoftening, &Light::setSoftening),
        });
    return commands;
}

const CommandClass& realisticLightingCommands()
{
    static const CommandClass commands = lightingClass(
        "RealisticLighting", realLighting,
        {
            property("AmbientColor", as::color, &RealLighting::getAmbientColor,
                     &RealLighting::setAmbientColor),
            property("Fog", as::boolean, &RealLighting::hasFog, &RealLighting::setFog),
            property("FogColor", as::color, &RealLighting::getFogColor, &RealLighting::setFogColor),
            property("FogDistance", as::real, &RealLighting::getFogDistance, &RealLighting::setFogDistance),
            property("ShadowCasting", as::boolean, &RealLighting::hasShadowCasting,
                     &RealLighting::setShadowCasting),
        });
    return commands;
}

const CommandClass& workLightCommands()
{
    static const CommandClass commands = directionalLights<QorDirLight>("WorkLight", workLighting, {});
    return commands;
}

const CommandClass& workLightingCommands()
{
    static const CommandClass commands =
        lightingClass("WorkLighting", workLighting,
                      {
                          property("WireframeLuminosity", as::real, &WorkLighting::getWireframeLuminosity,
                                   &WorkLighting::setWireframeLuminosity),
                      });
    return commands;
}

} // namespace qorin
