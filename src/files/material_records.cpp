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

enum : std::uint16_t { MaterialList = 0x8010, MaterialRecord = 0x8007 };

template <std::uint16_t Id>
auto number(std::string_view meaning, float MaterialValues::*value, void (QorMaterial::*set)(float))
{
    return field<Id>(
        meaning, [value](const QorMaterial& material) { return material.values().*value; }, set);
}

template <std::uint16_t Id>
auto color(std::string_view meaning, QorMaterial::ColorUse use)
{
    return reference<Id, QorColor>(
        meaning, [use](const QorMaterial& material) { return material.getColor(use); },
        [use](QorMaterial& material, QorColor* to) { material.setColor(use, to); });
}

const RecordField<QorMaterial> MaterialFields[] = {
    number<45>("how much light from all sides it scatters", &MaterialValues::ambient,
               &QorMaterial::setAmbient),
    number<46>("how much light from lamps and the sun it scatters", &MaterialValues::diffuse,
               &QorMaterial::setDiffuse),
    number<47>("how bright highlights are", &MaterialValues::specular, &QorMaterial::setSpecular),
    number<48>("half the angle of a highlight", &MaterialValues::roughness, &QorMaterial::setRoughness),
    number<49>("how far highlights have their colour, and are not white", &MaterialValues::faceColorBias,
               &QorMaterial::setFaceColorBias),
    number<149>("how far highlights are drawn out into lines", &MaterialValues::anisotropy,
                &QorMaterial::setAnisotropy),
    number<150>("the angle of these lines", &MaterialValues::anisotropyOrientation,
                &QorMaterial::setAnisotropyOrientation),
    number<115>("how much it mirrors", &MaterialValues::reflection, &QorMaterial::setReflection),
    number<50>("how much shines through", &MaterialValues::transparency, &QorMaterial::setTransparency),
    number<51>("how much less does where it is seen from the side", &MaterialValues::edgesTransparency,
               &QorMaterial::setEdgesTransparency),
    number<52>("how much it shines by itself", &MaterialValues::emissive, &QorMaterial::setEmissive),
    number<55>("how many times larger its textures are", &MaterialValues::scale, &QorMaterial::setScale),
    number<56>("kept for other programs, from 0 to 1000", &MaterialValues::storedLevel,
               &QorMaterial::setStoredLevel),
    number<57>("an angle, kept for other programs", &MaterialValues::storedAngle,
               &QorMaterial::setStoredAngle),
    color<14>("of the light from all sides that it scatters", QorMaterial::Ambient),
    color<15>("of the surface", QorMaterial::Diffuse),
    color<16>("of highlights", QorMaterial::Specular),
    color<143>("of what it mirrors", QorMaterial::Reflected),
    field<58>(
        "whether it shows from behind, too",
        [](const QorMaterial& material) { return material.values().twoSided; }, &QorMaterial::setTwoSided),
    number<26>("how deep the bumps look", &MaterialValues::bumpiness, &QorMaterial::setBumpiness),
    reference<23, QorSolidTexture>("colours the surface where there is no texture",
                                   &QorMaterial::getSolidTexture, &QorMaterial::setSolidTexture),
    reference<24, QorColorMap>("the colours of the solid texture, which is grey without",
                               &QorMaterial::getColorMap, &QorMaterial::setColorMap),
};

// The three pictures of a material lie in slots that are stored alike, also where there is no picture yet.
// How large one is counts only inside a file, where the scales are told for each pixel as well.
constexpr ItemEntry PictureNumber{22, "", holds::a<QorPicture>};
constexpr ItemEntry ScalesPerPixel{
    34, "how wide and high a pixel lies on the surface; times 38, it goes before 181", holds::a<Vect2>};
constexpr ItemEntry Scales{181, "how wide and high the whole picture lies there", holds::a<Vect2>};
constexpr ItemEntry PictureSize{38, "the width and height in pixels that 34 counts with", holds::a<Vect2>};
constexpr ItemEntry ProjectionName{
    0x8029, "how it gets there; without this item, the texture coordinates of the mesh say so",
    holds::nameOf<textureProjections>};

// Only the texture itself has these.
const RecordField<QorMaterial> TextureFields[] = {
    field<163>(
        "moves it, where the texture coordinates of the mesh say how it lies",
        [](const QorMaterial& material) { return material.getSlot(QorMaterial::Texture).offsets; },
        [](QorMaterial& material, Vect2 offsets) { material.setOffsets(QorMaterial::Texture, offsets); }),
    field<35>(
        "whether its pixels are blended",
        [](const QorMaterial& material) { return material.getSlot(QorMaterial::Texture).interpolation; },
        [](QorMaterial& material, bool on) { material.setInterpolation(QorMaterial::Texture, on); }),
    field<36>(
        "whether it is repeated; otherwise the colour surrounds it",
        [](const QorMaterial& material) { return material.getSlot(QorMaterial::Texture).tiling; },
        [](QorMaterial& material, bool on) { material.setTiling(QorMaterial::Texture, on); }),
    number<145>("how much of it there is; the rest is the colour", &MaterialValues::textureAmount,
                &QorMaterial::setTextureAmount),
    reference<27, QorNoiseGenerator>("what disturbs it", &QorMaterial::getTextureTurbulence,
                                     &QorMaterial::setTextureTurbulence),
    number<39>("how far", &MaterialValues::turbulenceAmplitude, &QorMaterial::setTextureTurbulenceAmplitude),
    field<40>(
        "how fine the noise is along each axis",
        [](const QorMaterial& material) { return material.values().turbulenceFrequencies; },
        &QorMaterial::setTextureTurbulenceFrequencies),
};

template <const auto&... MoreFields>
constexpr ItemContent Slot =
    holds::record<PictureNumber, ScalesPerPixel, Scales, PictureSize, ProjectionName, MoreFields...>;
constexpr ItemEntry Slots[QorMaterial::SlotCount] = {
    {0x8020, "the texture, a picture on the surface", Slot<TextureFields>},
    {0x803F, "a picture of the relief: what is bright stands out", Slot<>},
    {0x804E, "a picture of the angles at which highlights are drawn out", Slot<>}};

constexpr ItemEntry ReflectionMap{0x8042, "a picture of the surroundings that it mirrors",
                                  holds::record<PictureNumber>};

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
    const auto record = writer.open(Slots[use]);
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

void writeMaterial(ModelWriter& writer, const QorMaterial& material)
{
    writeFields(writer, MaterialFields, material);
    for (const auto use : {QorMaterial::Texture, QorMaterial::BumpMap, QorMaterial::AnisotropyOrientationMap})
        writeSlot(writer, material, use);
    if (writer.numberOf(material.getReflectionMap())) {
        const auto record = writer.open(ReflectionMap);
        writer.reference<PictureNumber>(material.getReflectionMap());
    }
}

void readMaterial(ModelReader& reader, const StreamItem& record, QorMaterial& material)
{
    readFields(reader, MaterialFields, record, material, [&](const StreamItem& item) {
        for (int use = 0; use < QorMaterial::SlotCount; ++use)
            if (item.id == Slots[use])
                readSlot(reader, item, material, static_cast<QorMaterial::SlotUse>(use));
        if (item.id == ReflectionMap)
            material.setReflectionMap(reader.find<QorPicture>(item.find(PictureNumber)));
    });
}

} // namespace

NodeRecord records::material() { return nodeRecord<QorMaterial, writeMaterial, readMaterial>; }

ModelPart parts::materials()
{
    return makePart({MaterialList, "materials",
                     holds::records<MaterialRecord, ModelWriter::Name, MaterialFields, Slots, ReflectionMap>},
                    writeNodes<MaterialList, MaterialRecord, &QorUniverse::materials, writeMaterial>,
                    readNodes<MaterialRecord, &QorUniverse::materials, readMaterial>);
}

} // namespace qorin
