// Materials, with the colours and pictures that others of the scene use, too.
#include "core/box3.h"
#include "core/hash.h"
#include "files/three_ds_reader.h"
#include "scene/qor_color.h"
#include "scene/qor_material.h"
#include "scene/qor_picture.h"
#include "scene/qor_universe.h"

#include <cmath>
#include <numbers>

namespace qorin {

namespace {

enum : std::uint16_t {
    MaterialName = 0xA000,
    AmbientColor = 0xA010,
    DiffuseColor = 0xA020,
    SpecularColor = 0xA030,
    Shininess = 0xA040,
    ShininessStrength = 0xA041,
    Transparency = 0xA050,
    TwoSided = 0xA081,
    SelfIllumination = 0xA084,
    TextureMap = 0xA200,
    ReflectionMap = 0xA220,
    BumpMap = 0xA230,

    MapAmount = 0x0030,
    BumpAmount = 0xA252,
    MapFileName = 0xA300,
    UScale = 0xA354,
    VScale = 0xA356
};

// Colours that differ by less on each axis are the same.
constexpr float ColorTolerance = 0.01f;

struct Map {
    float amount = 0, bumpAmount = 0;
    Str fileName{};
    Vect2 scales{1, 1};

    bool isSeen() const { return amount > 0.001f; }
};

Map readMapChunk(ThreeDSChunk& chunk)
{
    Map map;
    chunk.forEachInside([&](ThreeDSChunk& inner) {
        switch (inner.getId()) {
        case MapAmount:
            map.amount = inner.read<std::int16_t>() / 100.0f;
            break;
        case BumpAmount:
            map.bumpAmount = inner.read<std::int16_t>() / 10.0f;
            break;
        case MapFileName:
            map.fileName = inner.readText();
            break;
        case UScale:
            map.scales.x = inner.readReal();
            break;
        case VScale:
            map.scales.y = inner.readReal();
            break;
        }
    });
    return map;
}

// Half of a highlight is left at this angle from its middle.
float roughnessOf(float shininess)
{
    const float exponent = std::exp2(10 * std::max(0.0f, shininess) + 2);
    return static_cast<float>(std::acos(std::exp(-std::numbers::ln2 / exponent)));
}

} // namespace

struct ThreeDSReader::MaterialData {
    explicit MaterialData(ThreeDSChunk& chunk);

    Str name;
    Vect3 ambient, diffuse, specular;
    std::optional<float> shininess;
    float shininessStrength = 1, transparency = 0, emissive = 0;
    bool isTwoSided = false;
    Map texture, reflection;
    std::optional<Map> bumps;
};

ThreeDSReader::MaterialData::MaterialData(ThreeDSChunk& chunk)
{
    chunk.forEachInside([this](ThreeDSChunk& inner) {
        switch (inner.getId()) {
        case MaterialName:
            name = inner.readText();
            break;
        case AmbientColor:
            ambient = inner.readColor().value_or(ambient);
            break;
        case DiffuseColor:
            diffuse = inner.readColor().value_or(diffuse);
            break;
        case SpecularColor:
            specular = inner.readColor().value_or(specular);
            break;
        case Shininess:
            shininess = inner.readPercentage();
            break;
        case ShininessStrength:
            shininessStrength = inner.readPercentage().value_or(1);
            break;
        case Transparency:
            transparency = inner.readPercentage().value_or(0);
            break;
        case SelfIllumination:
            emissive = inner.readPercentage().value_or(0);
            break;
        case TwoSided:
            isTwoSided = true;
            break;
        case TextureMap:
            texture = readMapChunk(inner);
            break;
        case ReflectionMap:
            reflection = readMapChunk(inner);
            break;
        case BumpMap:
            bumps = readMapChunk(inner);
            break;
        }
    });
}

void ThreeDSReader::readMaterial(ThreeDSChunk& chunk)
{
    const MaterialData data(chunk);
    QorMaterial& material = universe_.materials.add(data.name);
    materials_.try_emplace(data.name, &material);
    material.setTransparency(data.transparency);
    material.setTwoSided(data.isTwoSided);
    material.setEmissive(data.emissive);
    if (data.shininess)
        material.setRoughness(roughnessOf(*data.shininess));
    setColors(material, data);
    setMaps(material, data);
}

void ThreeDSReader::setColors(QorMaterial& material, const MaterialData& data)
{
    if (data.transparency > 0.001f) {
        const StrongColor diffuse = strongColor(data.diffuse);
        material.setColor(QorMaterial::Diffuse, diffuse.color);
        material.setDiffuse(diffuse.intensity);
    } else {
        material.setColor(QorMaterial::Diffuse, &colorNode(data.diffuse));
    }
    material.setColor(QorMaterial::Ambient, &colorNode(data.ambient));

    if (vectorsNear(data.specular, {}, ColorTolerance))
        return;
    material.setSpecular(data.shininessStrength);
    if (vectorsNear(data.specular, {1, 1, 1}, ColorTolerance))
        return;
    QorColor& specular = colorNode(data.specular);
    material.setColor(QorMaterial::Specular, &specular);
    material.setColor(QorMaterial::Reflected, &specular);
    material.setFaceColorBias(1);
}

void ThreeDSReader::setMaps(QorMaterial& material, const MaterialData& data)
{
    const auto lay = [&](QorMaterial::SlotUse use, const Map& map) {
        material.setPicture(use, pictureOf(map.fileName));
        material.setScales(use, map.scales);
        material.setProjected(use, false);
    };
    if (data.texture.isSeen()) {
        lay(QorMaterial::Texture, data.texture);
        material.setTextureAmount(data.texture.amount);
    }
    if (data.bumps) {
        lay(QorMaterial::BumpMap, *data.bumps);
        material.setBumpiness(std::max(0.02f, data.bumps->bumpAmount));
    }
    material.setReflection(data.reflection.isSeen() ? data.reflection.amount : 0);
    if (data.reflection.isSeen())
        material.setReflectionMap(pictureOf(data.reflection.fileName));
}

QorColor& ThreeDSReader::colorNode(const Vect3& rgb)
{
    // Wide enough for the surroundings of a colour to lie in two cells on each axis.
    constexpr float CellSize = 4 * ColorTolerance;
    const auto cellOf = [](const Vect3& place) {
        return hashTogether(std::floor(place.x / CellSize), std::floor(place.y / CellSize),
                            std::floor(place.z / CellSize));
    };

    std::size_t first = colors_.size();
    for (const Vect3& corner : UnitBox.corners()) {
        const auto [begin, end] = colorsByCell_.equal_range(cellOf(rgb + ColorTolerance * corner));
        for (auto color = begin; color != end; ++color)
            if (vectorsNear(colors_[color->second]->getRGB(), rgb, ColorTolerance))
                first = std::min(first, color->second);
    }
    if (first < colors_.size())
        return *colors_[first];

    QorColor& color = universe_.colors.add(universe_.colors.makeUniqueName("color"));
    color.setRGB(rgb);
    colorsByCell_.emplace(cellOf(rgb), colors_.size());
    colors_.push_back(&color);
    return color;
}

ThreeDSReader::StrongColor ThreeDSReader::strongColor(const Vect3& rgb)
{
    if (vectorsNear(rgb, {}, ColorTolerance))
        return {nullptr, 0};
    const float intensity = std::max({std::abs(rgb.x), std::abs(rgb.y), std::abs(rgb.z)});
    const Vect3 full = rgb / intensity;
    return {vectorsNear(full, {1, 1, 1}, ColorTolerance) ? nullptr : &colorNode(full), intensity};
}

QorPicture* ThreeDSReader::pictureOf(const Str& fileName)
{
    if (fileName.empty())
        return nullptr;
    QorPicture*& picture = pictures_[fileName];
    if (!picture) {
        picture = &universe_.pictures.add(fileName);
        picture->setFileName(fileName);
    }
    return picture;
}

} // namespace qorin
