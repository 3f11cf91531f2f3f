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
    TextureRecord = 0x8005,
    WaveRecord = 0x8016,
    ParameterizerName = 0x8017,
    WaveformName = 0x8018
};

const RecordField<QorNoiseGenerator> NoiseFields[] = {
    field<78>([](const QorNoiseGenerator& noise) { return static_cast<float>(noise.getHarmonicCount()); },
              &QorNoiseGenerator::setHarmonicCount),
    field<79>(&QorNoiseGenerator::getHarmonicsFrequencyFactor,
              &QorNoiseGenerator::setHarmonicsFrequencyFactor),
    field<80>(&QorNoiseGenerator::getHarmonicsDecay, &QorNoiseGenerator::setHarmonicsDecay),
    field<81>(&QorNoiseGenerator::getFMRange, &QorNoiseGenerator::setFMRange),
    field<82>(&QorNoiseGenerator::getFMFrequency, &QorNoiseGenerator::setFMFrequency),
};

const RecordField<WaveSTC> WaveFields[] = {
    field<11>(&WaveSTC::getAmplitude, &WaveSTC::setAmplitude),
    field<12>(&WaveSTC::getFrequency, &WaveSTC::setFrequency),
    field<13>(&WaveSTC::getPhase, &WaveSTC::setPhase),
    reference<27, QorNoiseGenerator>(&WaveSTC::getTurbulence, &WaveSTC::setTurbulence),
    field<39>(&WaveSTC::getTurbulenceAmplitude, &WaveSTC::setTurbulenceAmplitude),
    field<40>(&WaveSTC::getTurbulenceFrequencies, &WaveSTC::setTurbulenceFrequencies),
};

void writeWave(ModelWriter& writer, const WaveSTC& wave)
{
    const auto record = writer.open(WaveRecord);
    writer.text(ParameterizerName, wave.getParameterizer().name);
    writer.text(WaveformName, wave.getWaveform().name);
    writeFields(writer, WaveFields, wave);
}

void readWave(ModelReader& reader, const StreamItem& record, WaveSTC& wave)
{
    wave.setParameterizer(findKind(parameterizers(), record.find(ParameterizerName).text()));
    wave.setWaveform(findKind(waveforms(), record.find(WaveformName).text()));
    readFields(reader, WaveFields, record, wave);
}

} // namespace

void writeNoiseGenerators(ModelWriter& writer)
{
    writer.nodes(NoiseList, NoiseRecord, writer.universe.noiseGenerators,
                 [&](const QorNoiseGenerator& noise) { writeFields(writer, NoiseFields, noise); });
}

void readNoiseGenerators(ModelReader& reader, const StreamItem& list)
{
    reader.nodes(list, NoiseRecord, reader.universe.noiseGenerators,
                 [&](QorNoiseGenerator& noise, const StreamItem& record) {
                     readFields(reader, NoiseFields, record, noise);
                 });
}

void writeSolidTextures(ModelWriter& writer)
{
    writer.nodes(TextureList, TextureRecord, writer.universe.solidTextures,
                 [&](const QorSolidTexture& texture) {
                     for (const WaveSTC& wave : texture.getComponents())
                         writeWave(writer, wave);
                     writer.unsaid(placeOf(texture.getCurrentComponent(), texture.getComponents()));
                 });
}

void readSolidTextures(ModelReader& reader, const StreamItem& list)
{
    reader.nodes(list, TextureRecord, reader.universe.solidTextures,
                 [&](QorSolidTexture& texture, const StreamItem& record) {
                     reader.records(record, WaveRecord, [&](const StreamItem& wave) {
                         readWave(reader, wave, texture.addComponent());
                     });
                     if (const auto current = reader.unsaid<Place>(record))
                         texture.setCurrentComponent(texture.getComponents().nodeAt(*current));
                 });
}

} // namespace qorin
