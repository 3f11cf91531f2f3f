// The work lighting and the realistic one, each with its directional lights.
#include "files/node_records.h"
#include "files/record_fields.h"
#include "scene/lighting.h"
#include "scene/qor_universe.h"

namespace qorin {

namespace {

enum : std::uint16_t { WorkRecord = 0x802E, RealRecord = 0x802F, LightList = 0x802D, LightRecord = 0x8019 };

template <class Kind>
const RecordField<Kind> CommonFields[] = {
    field<41>("how much light comes from all sides", &Kind::getAmbientIntensity, &Kind::setAmbientIntensity),
    field<42>("what the intensity of all lights is divided by", &Kind::getSaturation, &Kind::setSaturation),
    field<142>("what the reflections of all materials are multiplied by", &Kind::getReflections,
               &Kind::setReflections),
};

constexpr std::string_view SunDirection = "from the scene to the light", Intensity = "how strong it is";

const RecordField<WorkLighting> WorkFields[] = {
    field<107>("how clearly the lines of wireframes stand out, from 0 to 1",
               &WorkLighting::getWireframeLuminosity, &WorkLighting::setWireframeLuminosity),
};
const RecordField<QorDirLight> WorkLightFields[] = {
    field<108>(SunDirection, &QorDirLight::getSunDirection, &QorDirLight::setSunDirection),
    field<109>(Intensity, &QorDirLight::getIntensity, &QorDirLight::setIntensity),
};

const RecordField<RealLighting> RealFields[] = {
    reference<14, QorColor>("of the light from all sides; white without one", &RealLighting::getAmbientColor,
                            &RealLighting::setAmbientColor),
    field<141>("whether lights may cast shadows", &RealLighting::hasShadowCasting,
               &RealLighting::setShadowCasting),
    field<43>("whether there is fog", &RealLighting::hasFog, &RealLighting::setFog),
    field<44>("how far from the camera there is nothing but fog", &RealLighting::getFogDistance,
              &RealLighting::setFogDistance),
    reference<17, QorColor>("of the fog; white without one", &RealLighting::getFogColor,
                            &RealLighting::setFogColor),
};
const RecordField<QorRealDirLight> RealLightFields[] = {
    field<108>(SunDirection, &QorRealDirLight::getSunDirection, &QorRealDirLight::setSunDirection),
    reference<112, QorColor>("white without one", &QorRealDirLight::getColor, &QorRealDirLight::setColor),
    field<109>(Intensity, &QorRealDirLight::getIntensity, &QorRealDirLight::setIntensity),
    field<110>("how slowly it fades from the origin outwards, from 0 to 1", &QorRealDirLight::getAperture,
               &QorRealDirLight::setAperture),
    field<111>("from 0 at the edge of the scene to 1, some fifty times as far out",
               &QorRealDirLight::getDistance, &QorRealDirLight::setDistance),
    field<113>("how much of it reaches into its shadows, from 0 to 1", &QorRealDirLight::getSoftening,
               &QorRealDirLight::setSoftening),
    field<69>("whether it casts shadows", &QorRealDirLight::castsShadows, &QorRealDirLight::setCastShadows),
};

template <const auto& Fields>
constexpr ItemEntry Lights{LightList, "its lights", holds::records<LightRecord, Fields>};

template <class Kind, class Fields, class LightFields>
void writeLighting(ModelWriter& writer, std::uint16_t tag, const Kind& lighting, const Fields& fields,
                   const LightFields& lightFields)
{
    const auto record = writer.open(tag);
    writeFields(writer, CommonFields<Kind>, lighting);
    writeFields(writer, fields, lighting);
    const auto lights = writer.open(LightList);
    for (const auto& light : lighting.getLights()) {
        const auto chunk = writer.open(LightRecord);
        writeFields(writer, lightFields, light);
    }
    writer.unsaid(placeOf(lighting.getCurrentLight(), lighting.getLights()));
}

// `readLight` makes a light of each record. A snapshot is read over what there is.
template <class Kind, class Fields, class ReadLight>
void readLighting(ModelReader& reader, const StreamItem& record, Kind& lighting, const Fields& fields,
                  ReadLight readLight)
{
    if (reader.piece) {
        while (auto* const light = lighting.getLights().getLast())
            lighting.deleteLight(*light);
        readFieldsOver(reader, CommonFields<Kind>, record, lighting);
        readFieldsOver(reader, fields, record, lighting);
    } else {
        readFields(reader, CommonFields<Kind>, record, lighting);
        readFields(reader, fields, record, lighting);
    }
    reader.records(record.find(LightList), LightRecord, readLight);
    if (const auto current = reader.unsaid<Place>(record.find(LightList)))
        lighting.setCurrentLight(lighting.getLights().nodeAt(*current));
}

// Older files have one vector for both: away from the sun, and as long as the light is strong.
constexpr std::uint16_t LightVector = 32;

void readWorkLight(ModelReader& reader, const StreamItem& record, QorDirLight& light)
{
    const Vect3 vector = record.find(LightVector).as<Vect3>().value_or(Vect3());
    light.setSunDirection(normalised(vector) * -100);
    light.setIntensity(length(vector));
    readFields(reader, WorkLightFields, record, light);
}

void writeWorkLighting(ModelWriter& writer)
{
    writeLighting(writer, WorkRecord, writer.universe.workLighting, WorkFields, WorkLightFields);
}

void readWorkLighting(ModelReader& reader, const StreamItem& record)
{
    WorkLighting& lighting = reader.universe.workLighting;
    readLighting(reader, record, lighting, WorkFields,
                 [&](const StreamItem& light) { readWorkLight(reader, light, lighting.addLight()); });
}

void writeRealLighting(ModelWriter& writer)
{
    writeLighting(writer, RealRecord, writer.universe.realLighting, RealFields, RealLightFields);
}

void readRealLighting(ModelReader& reader, const StreamItem& record)
{
    RealLighting& lighting = reader.universe.realLighting;
    readLighting(reader, record, lighting, RealFields, [&](const StreamItem& light) {
        readFields(reader, RealLightFields, light, lighting.addLight());
    });
}

} // namespace

ModelPart parts::workLighting()
{
    return makePart({WorkRecord, "light of the quick looks",
                     holds::record<CommonFields<WorkLighting>, WorkFields, Lights<WorkLightFields>>},
                    writeWorkLighting, readWorkLighting, readWorkLighting);
}

ModelPart parts::realLighting()
{
    return makePart({RealRecord, "realistic light",
                     holds::record<CommonFields<RealLighting>, RealFields, Lights<RealLightFields>>},
                    writeRealLighting, readRealLighting, readRealLighting);
}

} // namespace qorin
