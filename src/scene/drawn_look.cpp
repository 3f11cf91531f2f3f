#include "scene/drawn_look.h"

#include "core/function.h"
#include "scene/qor_color.h"
#include "scene/qor_color_map.h"
#include "scene/qor_material.h"
#include "scene/qor_picture.h"
#include "scene/qor_solid_texture.h"

#include <algorithm>

namespace qorin {

namespace {

// Factors below these change no pixel.
constexpr float LeastTransparency = 0.009999f, LeastSpecular = 0.009999f, LeastAnisotropy = 1e-4f;

void copyColor(float (&to)[3], const QorColor* color, const Vect3& otherwise = {1, 1, 1})
{
    const Vect3 rgb = color ? color->getRGB() : otherwise;
    std::copy_n(&rgb.x, 3, to);
}

void addLevel(DrawnPicture& drawn, const TruePicture& picture)
{
    const ConstPixelView pixels = picture.pixels();
    drawn.levels[drawn.levelCount++] = {pixels.bytes, pixels.width, pixels.height, pixels.stride};
}

using GetLevel = MipLevel (QorPicture::*)(float scale) const;

DrawnPicture drawnPicture(const QorPicture* picture, GetLevel getLevel)
{
    DrawnPicture drawn;
    const TruePicture* last = nullptr;
    for (float scale = 1; picture && drawn.levelCount < DrawnPicture::MostLevels;) {
        const MipLevel level = (picture->*getLevel)(scale);
        if (!level.picture || level.picture == last)
            break;
        addLevel(drawn, *level.picture);
        last = level.picture;
        scale = level.scale * 0.98f; // the full picture also stands for what is hardly smaller
    }
    return drawn;
}

DrawnTexture drawnTexture(const TextureSlot& slot, GetLevel getLevel)
{
    return {drawnPicture(slot.picture, getLevel),
            {1 / slot.scales.x, 1 / slot.scales.y},
            {slot.offsets.x, slot.offsets.y},
            slot.projected ? slot.projection : nullptr,
            slot.interpolation,
            slot.tiling,
            slot.clampToEdge};
}

HighlightTable highlightTable(float exponent)
{
    constexpr float Faintest = 1e-4f;
    const auto highlight = [exponent](float cosine) {
        const float value = std::pow(cosine, exponent);
        return value < Faintest ? 0 : value;
    };
    HighlightTable table;
    table.start = solveFunction([exponent](float cosine) { return std::pow(cosine, exponent); }, Faintest,
                                1e-6f, {0, 1});
    const float step = (1 - table.start) / (HighlightTable::Count - 1);
    table.inverseStep = 1 / step;
    table.steepness = 0.61f * std::sqrt(exponent); // of a cosine to this power
    for (int i = 0; i < HighlightTable::Count; ++i)
        table.values[i] = highlight(std::min(table.start + static_cast<float>(i) * step, 1.0f));
    table.values[HighlightTable::Count] = table.values[HighlightTable::Count - 1];
    return table;
}

} // namespace

DrawnPicture drawnPicture(const QorPicture* picture)
{
    return drawnPicture(picture, &QorPicture::getMipLevel);
}

DrawnLook::DrawnLook(const QorMaterial& material)
{
    const MaterialValues& values = material.values();
    copyColor(diffuseColor, material.getColor(QorMaterial::Diffuse));
    copyColor(specularColor, material.getColor(QorMaterial::Specular));
    copyColor(reflectionColor, material.getColor(QorMaterial::Reflected));
    copyColor(ambientColor, material.getColor(QorMaterial::Ambient));
    hasAmbientColor = material.getColor(QorMaterial::Ambient);
    hasSpecularColor = material.getColor(QorMaterial::Specular);
    copyColor(flatColor, nullptr, material.diffuseTerm());

    ambient = values.ambient;
    diffuse = values.diffuse;
    specular = values.specular;
    emissive = values.emissive;
    reflection = values.reflection;
    faceColorBias = values.faceColorBias;
    transparency = values.transparency;
    edgesTransparency = values.edgesTransparency;

    texture = drawnTexture(material.getSlot(QorMaterial::Texture), &QorPicture::getMipLevel);
    bumpMap = drawnTexture(material.getSlot(QorMaterial::BumpMap), &QorPicture::getMipLevel2);
    anisotropyMap =
        drawnTexture(material.getSlot(QorMaterial::AnisotropyOrientationMap), &QorPicture::getMipLevel);
    textureAmount = values.textureAmount;
    bumpDepth = material.bumpDepth();
    reflectionMap = drawnPicture(material.getReflectionMap());
    surroundings = &findKind(textureProjections(), "Spherical");
    solidTexture = material.getSlot(QorMaterial::Texture).picture ? nullptr : material.getSolidTexture();
    colorMap = material.getColorMap();
    for (const QorPicture* const picture : std::initializer_list<const QorPicture*>{
             material.getSlot(QorMaterial::Texture).picture, material.getSlot(QorMaterial::BumpMap).picture,
             material.getSlot(QorMaterial::AnisotropyOrientationMap).picture, material.getReflectionMap()})
        if (picture && picture->isVideoUnseen())
            unseenVideos.push_back(picture);

    hasHighlights = specular > LeastSpecular;
    if (hasHighlights)
        highlights = highlightTable(material.highlightExponent());
    anisotropy = values.anisotropy > LeastAnisotropy ? values.anisotropy : 0;
    anisotropyExponent = material.anisotropyExponent();
    anisotropyOrientation = values.anisotropyOrientation;

    const auto isProjected = [](const DrawnTexture& drawn) {
        return drawn.picture.levelCount > 0 && drawn.projection;
    };
    needsTextureSpace = solidTexture || isProjected(texture) || isProjected(bumpMap) || anisotropy > 0;

    isTwoSided = values.twoSided;
    isTransparent = transparency > LeastTransparency;
    isPlain = (texture.picture.levelCount == 0 ||
               (!texture.projection && texture.isTiled && texture.isInterpolated)) &&
              !solidTexture && bumpMap.picture.levelCount == 0 && reflectionMap.levelCount == 0 &&
              !(hasHighlights && anisotropy > 0);
    scale = values.scale;
}

bool DrawnLook::computeColors(const float* x, const float* y, const float* z, int count, float* r, float* g,
                              float* b) const
{
    const auto size = static_cast<std::size_t>(count);
    if (!solidTexture || !solidTexture->evaluate(x, y, z, {r, size}))
        return false;
    std::copy_n(r, size, g);
    std::copy_n(r, size, b);
    if (!colorMap)
        return true;
    for (std::size_t first = 0; first < size; first += LaneCount) {
        Lanes values{};
        const std::size_t part = std::min(LaneCount, size - first);
        std::copy_n(r + first, part, values.begin());
        const PointLanes colors = colorMap->colorsAt(values);
        std::copy_n(colors.x.begin(), part, r + first);
        std::copy_n(colors.y.begin(), part, g + first);
        std::copy_n(colors.z.begin(), part, b + first);
    }
    return true;
}

} // namespace qorin
