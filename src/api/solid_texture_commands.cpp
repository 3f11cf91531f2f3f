// The classes "SolidTexture", "SolidTextureComponent" and "NoiseGenerator".
#include "api/command_classes.h"
#include "api/node_commands.h"
#include "api/part_commands.h"
#include "scene/qor_noise_generator.h"
#include "scene/qor_solid_texture.h"

namespace qorin {

namespace {

// One of a family of kinds, each of which has a word in statements.
template <class Kind>
auto kind(const char* word, std::span<const Kind> kinds, std::string_view Kind::*kindWord,
          const Kind& (WaveSTC::*get)() const, void (WaveSTC::*set)(const Kind&), const char* sentence = "")
{
    static const as::Choice<const Kind*> choice = [&] {
        as::Choice<const Kind*> all;
        for (const Kind& each : kinds)
            all.add(each.*kindWord, &each);
        return all;
    }();
    return property(
        word, choice, [=](const WaveSTC& component) { return &(component.*get)(); },
        [=](WaveSTC& component, const Kind* chosen) { (component.*set)(*chosen); }, sentence);
}

} // namespace

const CommandClass& solidTextureCommands()
{
    static const CommandClass commands = nodeClass(
        "SolidTexture", &QorUniverse::solidTextures,
        {"TEXTURE",
         "Adds an empty texture, which changes nothing. It gets components once it is the current one."});
    return commands;
}

const CommandClass& solidTextureComponentCommands()
{
    using C = WaveSTC;
    static const PartsOf<QorSolidTexture, C> components = {
        [](Call& call) { return call.universe().solidTextures.getCurrent(); },
        &QorSolidTexture::getComponents,
        &QorSolidTexture::getCurrentComponent,
        &QorSolidTexture::setCurrentComponent,
        &QorSolidTexture::addComponent,
        &QorSolidTexture::removeComponent,
        "Adds a wave to the current solid texture.",
    };
    static const CommandClass commands = partClass(
        "SolidTextureComponent", components,
        {
            property(
                "Amplitude", as::real, &C::getAmplitude, &C::setAmplitude,
                "The height of the wave. All waves of a texture should add up to 1, where colour maps end."),
            property("Frequency", as::real, &C::getFrequency, &C::setFrequency,
                     "How many waves there are in a unit of length."),
            kind("Parameterizer", parameterizers(), &Parameterizer::enumerator, &C::getParameterizer,
                 &C::setParameterizer,
                 "What the wave runs along: an axis makes layers, Wrap rings around one, Spherical shells "
                 "around the origin. Null leaves only the turbulence."),
            property("Phase", as::real, &C::getPhase, &C::setPhase, "Shifts the wave; 0.5 is half a wave."),
            property("Turbulence", as::noiseGenerator, &C::getTurbulence, &C::setTurbulence,
                     "The noise that bends the wave, as in the grain of wood."),
            property("TurbulenceAmplitude", as::real, &C::getTurbulenceAmplitude, &C::setTurbulenceAmplitude,
                     "How far the noise shifts the wave, in units of length."),
            property("TurbulenceFrequencies", as::vector3, &C::getTurbulenceFrequencies,
                     &C::setTurbulenceFrequencies,
                     "How fine the noise is along each axis; unequal numbers draw it out."),
            kind("Waveform", waveforms(), &WaveformGenerator::name, &C::getWaveform, &C::setWaveform,
                 "Sinus and Triangle blend to and fro, Square makes hard bands, and ramps blend one way and "
                 "jump back."),
        });
    return commands;
}

const CommandClass& noiseGeneratorCommands()
{
    using G = QorNoiseGenerator;
    static const CommandClass commands = nodeClass(
        "NoiseGenerator", &QorUniverse::noiseGenerators,
        {"NOISEGEN", "Adds a noise for the turbulence of solid textures."},
        {
            property("FMFrequency", as::real, &G::getFMFrequency, &G::setFMFrequency,
                     "How soon places with fine and with coarse noise follow each other: see FMRange."),
            property("FMRange", as::real, &G::getFMRange, &G::setFMRange,
                     "How many times finer the noise is in some places than in others; 1 makes it even."),
            property("HarmonicCount", as::integer, &G::getHarmonicCount, &G::setHarmonicCount,
                     "How many layers of noise are added up, each finer and weaker than the one before."),
            property("HarmonicsDecay", as::real, &G::getHarmonicsDecay, &G::setHarmonicsDecay,
                     "How strong each layer is, compared with the one before."),
            property("HarmonicsFrequencyFactor", as::real, &G::getHarmonicsFrequencyFactor,
                     &G::setHarmonicsFrequencyFactor,
                     "How many times finer each layer is than the one before."),
        });
    return commands;
}

} // namespace qorin
