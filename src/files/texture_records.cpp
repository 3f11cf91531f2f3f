// Noise generators, and the solid textures that they disturb.
#include "files/node_records.h"
#include "files/record_fields.h"
#include "scene/qor_noise_generator.h"
#include "scene/qor_solid_texture.h"
#include "scene/qor_universe.h"

namespace qorin {

namespace {

enum : std::uint16_t {
    NoiseList = 0x800D,
    NoiseRecord = 0x8004,
    TextureList = 0x800E,
    TextureRecord = 0x8005
};

const RecordField<QorNoiseGenerator> NoiseFields[] = {
    field<78>(
        "how many layers are added up, from 1 to 10",
        [](const QorNoiseGenerator& noise) { return static_cast<float>(noise.getHarmonicCount()); },
        &QorNoiseGenerator::setHarmonicCount),
    field<79>("how many times finer each layer is than the one before",
              &QorNoiseGenerator::getHarmonicsFrequencyFactor,
              &QorNoiseGenerator::setHarmonicsFrequencyFactor),
    field<80>("how strong each layer is, compared with the one before", &QorNoiseGenerator::getHarmonicsDecay,
              &QorNoiseGenerator::setHarmonicsDecay),
    field<81>("how many times finer the noise is in some places than in others",
              &QorNoiseGenerator::getFMRange, &QorNoiseGenerator::setFMRange),
    field<82>("how soon such places follow each other", &QorNoiseGenerator::getFMFrequency,
              &QorNoiseGenerator::setFMFrequency),
};

const RecordField<WaveSTC> WaveFields[] = {
    kind<0x8017, parameterizers>(
        "what it runs along: an axis, the distance from one, or that from the origin; "
        "without any, the noise alone is left",
        &WaveSTC::getParameterizer, &WaveSTC::setParameterizer),
    kind<0x8018, waveforms>("its form", &WaveSTC::getWaveform, &WaveSTC::setWaveform),
    field<11>("its height, from 0 to 1", &WaveSTC::getAmplitude, &WaveSTC::setAmplitude),
    field<12>("waves in a unit of length", &WaveSTC::getFrequency, &WaveSTC::setFrequency),
    field<13>("by which part of a wave it is shifted", &WaveSTC::getPhase, &WaveSTC::setPhase),
    reference<27, QorNoiseGenerator>("what disturbs it", &WaveSTC::getTurbulence, &WaveSTC::setTurbulence),
    field<39>("how far, in units of length", &WaveSTC::getTurbulenceAmplitude,
              &WaveSTC::setTurbulenceAmplitude),
    field<40>("how fine the noise is along each axis", &WaveSTC::getTurbulenceFrequencies,
              &WaveSTC::setTurbulenceFrequencies),
};

constexpr ItemEntry Wave{0x8016, "a wave; there may be several, which are added up",
                         holds::record<WaveFields>};

void writeNoiseGenerator(ModelWriter& writer, const QorNoiseGenerator& noise)
{
    writeFields(writer, NoiseFields, noise);
}

void readNoiseGenerator(ModelReader& reader, const StreamItem& record, QorNoiseGenerator& noise)
{
    readFields(reader, NoiseFields, record, noise);
}

void writeSolidTexture(ModelWriter& writer, const QorSolidTexture& texture)
{
    for (const WaveSTC& wave : texture.getComponents()) {
        const auto record = writer.open(Wave);
        writeFields(writer, WaveFields, wave);
    }
    writer.unsaid(placeOf(texture.getCurrentComponent(), texture.getComponents()));
}

void readSolidTexture(ModelReader& reader, const StreamItem& record, QorSolidTexture& texture)
{
    reader.records(record, Wave, [&](const StreamItem& wave) {
        readFields(reader, WaveFields, wave, texture.addComponent());
    });
    if (const auto current = reader.unsaid<Place>(record))
        texture.setCurrentComponent(texture.getComponents().nodeAt(*current));
}

} // namespace

NodeRecord records::noiseGenerator()
{
    return nodeRecord<QorNoiseGenerator, writeNoiseGenerator, readNoiseGenerator>;
}
NodeRecord records::solidTexture()
{
    return nodeRecord<QorSolidTexture, writeSolidTexture, readSolidTexture>;
}

ModelPart parts::noiseGenerators()
{
    return makePart(
        {NoiseList, "noise generators", holds::records<NoiseRecord, ModelWriter::Name, NoiseFields>},
        writeNodes<NoiseList, NoiseRecord, &QorUniverse::noiseGenerators, writeNoiseGenerator>,
        readNodes<NoiseRecord, &QorUniverse::noiseGenerators, readNoiseGenerator>);
}

ModelPart parts::solidTextures()
{
    return makePart({TextureList, "solid textures", holds::records<TextureRecord, ModelWriter::Name, Wave>},
                    writeNodes<TextureList, TextureRecord, &QorUniverse::solidTextures, writeSolidTexture>,
                    readNodes<TextureRecord, &QorUniverse::solidTextures, readSolidTexture>);
}

} // namespace qorin
