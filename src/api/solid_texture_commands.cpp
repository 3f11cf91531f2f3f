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
    static const CommandClass commands = nodeClass("SolidTexture", &QorUniverse::solidTextures, "TEXTURE");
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
    };
    static const CommandClass commands = partClass(
        "SolidTextureComponent", components,
        {
            property("Amplitude", as::real, &C::getAmplitude, &C::setAmplitude),
            property("Frequency", as::real, &C::getFrequency, &C::setFrequency),
            kind("Parameterizer", parameterizers(), &Parameterizer::enumerator, &C::getParameterizer,
                 &C::setParameterizer),
            property("Phase", as::real, &C::getPhase, &C::setPhase),
            property("Turbulence", as::noiseGenerator, &C::getTurbulence, &C::setTurbulence),
            property("TurbulenceAmplitude", as::real, &C::getTurbulenceAmplitude, &C::setTurbulenceAmplitude),
            property("TurbulenceFrequencies", as::vector3, &C::getTurbulenceFrequencies,
                     &C::setTurbulenceFrequencies),
            kind("Waveform", waveforms(), &WaveformGenerator::name, &C::getWaveform, &C::setWaveform),
        });
    return commands;
}

const CommandClass& noiseGeneratorCommands()
{
    using G = QorNoiseGenerator;
    static const CommandClass commands =
        nodeClass("NoiseGenerator", &QorUniverse::noiseGenerators, "NOISEGEN",
                  {
                      property("FMFrequency", as::real, &G::getFMFrequency, &G::setFMFrequency),
                      property("FMRange", as::real, &G::getFMRange, &G::setFMRange),
                      property("HarmonicCount", as::integer, &G::getHarmonicCount, &G::setHarmonicCount),
                      property("HarmonicsDecay", as::real, &G::getHarmonicsDecay, &G::setHarmonicsDecay),
                      property("HarmonicsFrequencyFactor", as::real, &G::getHarmonicsFrequencyFactor,
                               &G::setHarmonicsFrequencyFactor),
                  });
    return commands;
}

} // namespace qorin
