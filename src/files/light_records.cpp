#include "files/node_records.h"
#include "files/record_fields.h"
#include "scene/qor_light_source.h"
#include "scene/qor_universe.h"

namespace qorin {

namespace {

enum : std::uint16_t { LightList = 0x8013, LightRecord = 0x800A, FallOffName = 0x802B };

const RecordField<QorLightSource> LightFields[] = {
    field<61>(&QorLightSource::isDirectional, &QorLightSource::setDirectional),
    field<67>(&QorLightSource::getSoftness, &QorLightSource::setSoftness),
    field<68>(&QorLightSource::isEnabled, &QorLightSource::setEnabled),
    field<69>(&QorLightSource::castsShadows, &QorLightSource::setCastShadows),
    field<144>(&QorLightSource::hasFalloff, &QorLightSource::setFalloff),
    field<170>([](const QorLightSource& light) { return light.getExtent().isOn; },
               [](QorLightSource& light, bool isOn) {
                   light.setExtent({isOn, light.getExtent().size});
               }),
    field<171>([](const QorLightSource& light) { return light.getExtent().size; },
               [](QorLightSource& light, Vect2 size) {
                   light.setExtent({light.getExtent().isOn, size});
               }),
    reference<29, QorColor>(&QorLightSource::getColor, &QorLightSource::setColor),
    field<70>(&QorLightSource::getAperture, &QorLightSource::setAperture),
    field<71>(&QorLightSource::getFalloffParameter, &QorLightSource::setFalloffParameter),
};

// How strong the light is, and how it fades. The parts of older files add up to more than the whole, and make
// the light so much stronger; newer ones have a value that says that they don't.
enum : std::uint16_t {
    Intensity = 169,
    NoAttenuationRange = 62,
    LightRange = 63,
    Constant = 64,
    Linear = 65,
    Quadratic = 66,
    AttenuationForm = 183
};

void writeStrength(ModelWriter& writer, const QorLightSource& light)
{
    const QorLightSource::Attenuation& attenuation = light.getAttenuation();
    writer.value<Intensity>(light.getIntensity());
    writer.value<NoAttenuationRange>(attenuation.noAttenuationRange);
    writer.value<LightRange>(attenuation.range);
    writer.value<Constant>(attenuation.constant);
    writer.value<Linear>(attenuation.linear);
    writer.value<Quadratic>(attenuation.quadratic);
    writer.value<AttenuationForm>(std::int32_t{1});
}

void readStrength(const StreamItem& record, QorLightSource& light)
{
    const auto number = [&](std::uint16_t id) { return record.find(id).as<float>().value_or(0); };
    float intensity = number(Intensity);
    QorLightSource::Attenuation attenuation{number(NoAttenuationRange), number(LightRange), number(Constant),
                                            number(Linear), number(Quadratic)};
    const float sum = attenuation.constant + attenuation.linear + attenuation.quadratic;
    if (record.find(AttenuationForm).as<std::int32_t>().value_or(0) <= 0 && sum > 1e-20f) {
        intensity *= sum;
        attenuation.constant /= sum;
        attenuation.linear /= sum;
        attenuation.quadratic /= sum;
    }
    light.setIntensity(intensity);
    light.setAttenuation(attenuation);
}

} // namespace

void writeLightSources(ModelWriter& writer)
{
    writer.nodes(LightList, LightRecord, writer.universe.lightSources, [&](const QorLightSource& light) {
        writeStrength(writer, light);
        writeFields(writer, LightFields, light);
        writer.text(FallOffName, light.getFallOffFunction().name);
    });
}

void readLightSources(ModelReader& reader, const StreamItem& list)
{
    reader.nodes(list, LightRecord, reader.universe.lightSources,
                 [&](QorLightSource& light, const StreamItem& record) {
                     readFields(reader, LightFields, record, light);
                     if (const StreamItem name = record.find(FallOffName); name.id)
                         light.setFallOffFunctionByName(name.text());
                     readStrength(record, light);
                 });
}

} // namespace qorin
