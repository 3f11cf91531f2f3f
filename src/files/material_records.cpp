#include "files/node_records.h"
#include "files/record_fields.h"
#include "scene/qor_color_map.h"
#include "scene/qor_material.h"
#include "scene/qor_noise_generator.h"
#include "scene/qor_picture.h"
#include "scene/qor_solid_texture.h"
#include "scene/qor_universe.h"

#include <algorithm>
#include <cmath>

namespace qorin {

namespace {

enum : std::uint16_t {
    MaterialList = 0x8010,
    MaterialRecord = 0x8007,
    ReflectionMap = 0x8042,
    ProjectionName = 0x8029,
    PictureNumber = 22,
    Scales = 181,
    ScalesPerPixel = 34,
    PictureSize = 38
};

template <std::uint16_t Id>
auto number(float MaterialValues::*value, void (QorMaterial::*set)(float))
{
    return field<Id>([value](const QorMaterial& material) { return material.values().*value; }, set);
}

template <std::uint16_t Id>
auto color(QorMaterial::ColorUse use)
{
    return reference<Id, QorColor>(
        [use](const QorMaterial& material) { return material.getColor(use); },
        [use](QorMaterial& material, QorColor* to) { material.setColor(use, to); });
}

const RecordField<QorMaterial> MaterialFields[] = {
    number<45>(&MaterialValues::ambient, &QorMaterial::setAmbient),
    number<46>(&MaterialValues::diffuse, &QorMaterial::setDiffuse),
    number<47>(&MaterialValues::specular, &QorMaterial::setSpecular),
    number<48>(&MaterialValues::roughness, &QorMaterial::setRoughness),
    number<49>(&MaterialValues::faceColorBias, &QorMaterial::setFaceColorBias),
    number<149>(&MaterialValues::anisotropy, &QorMaterial::setAnisotropy),
    number<150>(&MaterialValues::anisotropyOrientation, &QorMaterial::setAnisotropyOrientation),
    number<115>(&MaterialValues::reflection, &QorMaterial::setReflection),
    number<50>(&MaterialValues::transparency, &QorMaterial::setTransparency),
    number<51>(&MaterialValues::edgesTransparency, &QorMaterial::setEdgesTransparency),
    number<52>(&MaterialValues::emissive, &QorMaterial::setEmissive),
    number<55>(&MaterialValues::scale, &QorMaterial::setScale),
    number<56>(&MaterialValues::storedLevel, &QorMaterial::setStoredLevel),
    number<57>(&MaterialValues::storedAngle, &QorMaterial::setStoredAngle),
    color<14>(QorMaterial::Ambient),
    color<15>(QorMaterial::Diffuse),
    color<16>(QorMaterial::Specular),
    color<143>(QorMaterial::Reflected),
    field<58>([](const QorMaterial& material) { return material.values().twoSided; },
              &QorMaterial::setTwoSided),
    number<26>(&MaterialValues::bumpiness, &QorMaterial::setBumpiness),
    reference<23, QorSolidTexture>(&QorMaterial::getSolidTexture, &QorMaterial::setSolidTexture),
    reference<24, QorColorMap>(&QorMaterial::getColorMap, &QorMaterial::setColorMap),
};

// The three pictures of a material lie in slots that are stored alike, also where there is no picture yet.
// How large one is counts only inside a file, where the scales are told for each pixel as well.
constexpr std::uint16_t SlotTags[QorMaterial::SlotCount] = {0x8020, 0x803F, 0x804E};

// Only the texture itself has these.
const RecordField<QorMaterial> TextureFields[] = {
    field<163>(
        [](const QorMaterial& material) { return material.getSlot(QorMaterial::Texture).offsets; },
        [](QorMaterial& material, Vect2 offsets) { material.setOffsets(QorMaterial::Texture, offsets); }),
    field<35>(
        [](const QorMaterial& material) { return material.getSlot(QorMaterial::Texture).interpolation; },
        [](QorMaterial& material, bool on) { material.setInterpolation(QorMaterial::Texture, on); }),
    field<36>([](const QorMaterial& material) { return material.getSlot(QorMaterial::Texture).tiling; },
              [](QorMaterial& material, bool on) { material.setTiling(QorMaterial::Texture, on); }),
    number<145>(&MaterialValues::textureAmount, &QorMaterial::setTextureAmount),
    reference<27, QorNoiseGenerator>(&QorMaterial::getTextureTurbulence, &QorMaterial::setTextureTurbulence),
    number<39>(&MaterialValues::turbulenceAmplitude, &QorMaterial::setTextureTurbulenceAmplitude),
    field<40>([](const QorMaterial& material) { return material.values().turbulenceFrequencies; },
              &QorMaterial::setTextureTurbulenceFrequencies),
};

// Files tell some of this only of the texture, and a projection only where it is in use.
struct SlotState {
    Vect2 offsets;
    std::int32_t projection;
    bool projected, interpolation, tiling, clampToEdge;
};

SlotState stateOf(const TextureSlot& slot)
{
    const auto projection = static_cast<std::int32_t>(slot.projection - textureProjections().data());
    return {slot.offsets, projection, slot.projected, slot.interpolation, slot.tiling, slot.clampToEdge};
}

void setState(QorMaterial& material, QorMaterial::SlotUse use, const SlotState& state)
{
    material.setOffsets(use, state.offsets);
    material.setProjection(use, textureProjections()[static_cast<std::size_t>(state.projection)]);
    material.setProjected(use, state.projected);
    material.setInterpolation(use, state.interpolation);
    material.setTiling(use, state.tiling);
    material.setClampToEdge(use, state.clampToEdge);
}

void writeSlot(ModelWriter& writer, const QorMaterial& material, QorMaterial::SlotUse use)
{
    const TextureSlot& slot = material.getSlot(use);
    const auto record = writer.open(SlotTags[use]);
    writer.reference<PictureNumber>(slot.picture);
    writer.value<ScalesPerPixel>(slot.scales);
    writer.value<Scales>(slot.scales);
    writer.value<PictureSize>(Vect2{1, 1});
    if (slot.projected)
        writer.text(ProjectionName, slot.projection->name);
    if (use == QorMaterial::Texture)
        writeFields(writer, TextureFields, material);
    writer.unsaid(stateOf(slot));
}

void readSlot(ModelReader& reader, const StreamItem& record, QorMaterial& material, QorMaterial::SlotUse use)
{
    material.setPicture(use, reader.find<QorPicture>(record.find(PictureNumber)));
    const Vect2 size = record.find(PictureSize).as<Vect2>().value_or(Vect2{1, 1});
    const auto pixels = [](float length) { return std::round(Range{1, 10000}.clamp(length)); };
    if (const auto scales = record.find(ScalesPerPixel).as<Vect2>())
        material.setScales(use, {scales->x * pixels(size.x), scales->y * pixels(size.y)});
    else if (const auto whole = record.find(Scales).as<Vect2>())
        material.setScales(use, *whole);
    if (use == QorMaterial::Texture)
        readFields(reader, TextureFields, record, material);

    const Str name = record.find(ProjectionName).text();
    const auto projection = std::ranges::find_if(textureProjections(), [&](const ProjectionParmizer& known) {
        return equalsIgnoringCase(known.name, name);
    });
    const bool isProjected = projection != textureProjections().end();
    if (isProjected)
        material.setProjection(use, *projection);
    material.setProjected(use, isProjected);
    if (const auto state = reader.unsaid<SlotState>(record))
        setState(material, use, *state);
}

} // namespace

void writeMaterials(ModelWriter& writer)
{
    writer.nodes(MaterialList, MaterialRecord, writer.universe.materials, [&](const QorMaterial& material) {
        writeFields(writer, MaterialFields, material);
        for (const auto use :
             {QorMaterial::Texture, QorMaterial::BumpMap, QorMaterial::AnisotropyOrientationMap})
            writeSlot(writer, material, use);
        if (writer.numberOf(material.getReflectionMap())) {
            const auto record = writer.open(ReflectionMap);
            writer.reference<PictureNumber>(material.getReflectionMap());
        }
    });
}

void readMaterials(ModelReader& reader, const StreamItem& list)
{
    reader.nodes(list, MaterialRecord, reader.universe.materials,
                 [&](QorMaterial& material, const StreamItem& record) {
                     readFields(reader, MaterialFields, record, material, [&](const StreamItem& item) {
                         for (int use = 0; use < QorMaterial::SlotCount; ++use)
                             if (item.id == SlotTags[use])
                                 readSlot(reader, item, material, static_cast<QorMaterial::SlotUse>(use));
                         if (item.id == ReflectionMap)
                             material.setReflectionMap(reader.find<QorPicture>(item.find(PictureNumber)));
                     });
                 });
}

} // namespace qorin
