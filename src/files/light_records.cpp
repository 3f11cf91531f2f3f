#include "files/node_records.h"
#include "files/record_fields.h"
#include "scene/qor_light_source.h"
#include "scene/qor_universe.h"

namespace qorin {

namespace {

enum : std::uint16_t { LightList = 0x8013, LightRecord = 0x800A };

// How strong the light is, and how it fades. The parts of older files add up to more than the whole, and make
// the light so much stronger; newer ones have a value that says that they don't.
struct Strength {
    float intensity = 0;
    QorLightSource::Attenuation attenuation{0, 0, 0, 0, 0};
    std::int32_t form = 0;
};

template <std::uint16_t Id>
auto attenuation(std::string_view meaning, float QorLightSource::Attenuation::*value)
{
    return field<Id>(
        meaning, [value](const Strength& strength) { return strength.attenuation.*value; },
        [value](Strength& strength, float number) { strength.attenuation.*value = number; });
}

const RecordField<Strength> StrengthFields[] = {
    field<169>("how strong it is; 1 shows a surface that faces it in its full colour", &Strength::intensity),
    attenuation<62>("how far from the light it begins to fade",
                    &QorLightSource::Attenuation::noAttenuationRange),
    attenuation<63>("how far from it there is none left", &QorLightSource::Attenuation::range),
    attenuation<64>("the part that does not fade until there", &QorLightSource::Attenuation::constant),
    attenuation<65>("the part that fades evenly", &QorLightSource::Attenuation::linear),
    attenuation<66>("the part that fades with the square of the way that is left",
                    &QorLightSource::Attenuation::quadratic),
    field<183>("1; 0 or missing in older files: see there", &Strength::form),
};

void readStrength(ModelReader& reader, const StreamItem& record, QorLightSource& light)
{
    Strength strength;
    readFields(reader, StrengthFields, record, strength);
    QorLightSource::Attenuation& parts = strength.attenuation;
    const float sum = parts.constant + parts.linear + parts.quadratic;
    if (strength.form <= 0 && sum > 1e-20f) {
        strength.intensity *= sum;
        parts.constant /= sum;
        parts.linear /= sum;
        parts.quadratic /= sum;
    }
    light.setIntensity(strength.intensity);
    light.setAttenuation(parts);
}

const RecordField<QorLightSource> LightFields[] = {
    field<61>("whether it is a spot, which shines along the z axis of its object",
              &QorLightSource::isDirectional, &QorLightSource::setDirectional),
    field<67>("how much of it reaches into its shadows, from 0 to 1", &QorLightSource::getSoftness,
              &QorLightSource::setSoftness),
    field<68>("whether it is on", &QorLightSource::isEnabled, &QorLightSource::setEnabled),
    field<69>("whether it casts shadows", &QorLightSource::castsShadows, &QorLightSource::setCastShadows),
    field<144>("whether a spot fades towards its edge", &QorLightSource::hasFalloff,
               &QorLightSource::setFalloff),
    field<170>(
        "whether a spot shines from a whole surface",
        [](const QorLightSource& light) { return light.getExtent().isOn; },
        [](QorLightSource& light, bool isOn) {
            light.setExtent({isOn, light.getExtent().size});
        }),
    field<171>(
        "the square roots of its width and height",
        [](const QorLightSource& light) { return light.getExtent().size; },
        [](QorLightSource& light, Vect2 size) {
            light.setExtent({light.getExtent().isOn, size});
        }),
    reference<29, QorColor>("white without one", &QorLightSource::getColor, &QorLightSource::setColor),
    field<70>("the angle of a spot from edge to edge", &QorLightSource::getAperture,
              &QorLightSource::setAperture),
    field<71>("a parameter of that, from 0.1 to 4", &QorLightSource::getFalloffParameter,
              &QorLightSource::setFalloffParameter),
    kind<0x802B, fallOffFunctions>("how it does", &QorLightSource::getFallOffFunction,
                                   [](QorLightSource& light, const FallOffFunction& function) {
                                       light.setFallOffFunctionByName(function.name);
                                   }),
};

void writeLightSource(ModelWriter& writer, const QorLightSource& light)
{
    writeFields(writer, StrengthFields, Strength{light.getIntensity(), light.getAttenuation(), 1});
    writeFields(writer, LightFields, light);
}

void readLightSource(ModelReader& reader, const StreamItem& record, QorLightSource& light)
{
    readFields(reader, LightFields, record, light);
    readStrength(reader, record, light);
}

} // namespace

NodeRecord records::lightSource() { return nodeRecord<QorLightSource, writeLightSource, readLightSource>; }

ModelPart parts::lightSources()
{
    return makePart({LightList, "light sources",
                     holds::records<LightRecord, ModelWriter::Name, StrengthFields, LightFields>},
                    writeNodes<LightList, LightRecord, &QorUniverse::lightSources, writeLightSource>,
                    readNodes<LightRecord, &QorUniverse::lightSources, readLightSource>);
}

} // namespace qorin
