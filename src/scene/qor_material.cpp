#include "scene/qor_material.h"

#include "core/hash.h"
#include "scene/drawn_look.h"
#include "scene/qor_color_map.h"
#include "scene/qor_noise_generator.h"
#include "scene/qor_picture.h"
#include "scene/qor_solid_texture.h"
#include "scene/qor_universe.h"
#include "scene/scene_reading.h"

#include <algorithm>

namespace qorin {

namespace {

// A picture cannot be laid on a surface at no size at all. The sign stays: a negative scale mirrors.
float textureScale(float scale)
{
    scale = Range{-1e6f, 1e6f}.clamp(scale);
    return std::fabs(scale) < 1e-6f ? std::copysign(1e-6f, scale + 0.0f) : scale;
}

} // namespace

bool TextureSlot::operator==(const TextureSlot& other) const
{
    return picture == other.picture && scales == other.scales && offsets == other.offsets &&
           projection == other.projection && projected == other.projected &&
           interpolation == other.interpolation && tiling == other.tiling && clampToEdge == other.clampToEdge;
}

QorMaterial::QorMaterial() { slots_[AnisotropyOrientationMap].projected = false; }

bool QorMaterial::isSameAs(const UniNode& other) const
{
    const auto* const material = dynamic_cast<const QorMaterial*>(&other);
    return material && values_ == material->values_ && colorMap_ == material->colorMap_ &&
           solidTexture_ == material->solidTexture_ && turbulence_ == material->turbulence_ &&
           reflectionMap_ == material->reflectionMap_ && slots_ == material->slots_ &&
           std::equal(colors_.begin(), colors_.end(), material->colors_.begin(),
                      [](const auto& a, const auto& b) { return a == b; });
}

// Of what materials differ in most.
std::optional<std::size_t> QorMaterial::valueHash() const
{
    const MaterialValues& v = values_;
    std::size_t hash =
        hashTogether(v.ambient, v.diffuse, v.specular, v.reflection, v.emissive, v.transparency,
                     v.faceColorBias, v.textureAmount, v.bumpiness, v.roughness, v.anisotropy, v.scale);
    for (const NodeRef<QorColor>& color : colors_)
        hash = hashTogether(hash, color.getItem());
    for (const TextureSlot& slot : slots_)
        hash = hashTogether(hash, slot.picture.getItem(), slot.scales.x, slot.scales.y);
    return hashTogether(hash, colorMap_.getItem(), solidTexture_.getItem(), reflectionMap_.getItem());
}

void QorMaterial::visitReferences(const LinkVisitor& visit)
{
    for (NodeRef<QorColor>& color : colors_)
        visit(color);
    for (TextureSlot& slot : slots_)
        visit(slot.picture);
    visit(colorMap_);
    visit(solidTexture_);
    visit(turbulence_);
    visit(reflectionMap_);
}

std::unique_ptr<UniNode> QorMaterial::clone() const { return cloneOf(*this); }

UniListBase& QorMaterial::listIn(QorUniverse& universe) const { return universe.materials; }

QorColor* QorMaterial::getColor(ColorUse use) const { return colors_[use]; }

void QorMaterial::setColor(ColorUse use, QorColor* color) { set(colors_[use], color); }

QorColorMap* QorMaterial::getColorMap() const { return colorMap_; }

QorSolidTexture* QorMaterial::getSolidTexture() const { return solidTexture_; }

QorNoiseGenerator* QorMaterial::getTextureTurbulence() const { return turbulence_; }

QorPicture* QorMaterial::getReflectionMap() const { return reflectionMap_; }

void QorMaterial::setColorMap(QorColorMap* map) { set(colorMap_, map); }

void QorMaterial::setSolidTexture(QorSolidTexture* texture) { set(solidTexture_, texture); }

void QorMaterial::setTextureTurbulence(QorNoiseGenerator* generator) { set(turbulence_, generator); }

void QorMaterial::setReflectionMap(QorPicture* picture) { set(reflectionMap_, picture); }

void QorMaterial::setPicture(SlotUse use, QorPicture* picture) { set(slots_[use].picture, picture); }

void QorMaterial::setScales(SlotUse use, Vect2 scales)
{
    set(slots_[use].scales, Vect2{textureScale(scales.x), textureScale(scales.y)});
}

void QorMaterial::setOffsets(SlotUse use, Vect2 offsets)
{
    constexpr Range Offsets{-1e6f, 1e6f};
    set(slots_[use].offsets, Vect2{Offsets.clamp(offsets.x), Offsets.clamp(offsets.y)});
}

float QorMaterial::highlightExponent() const
{
    return -std::numbers::ln2_v<float> / std::log(std::cos(values_.roughness));
}

float QorMaterial::bumpDepth() const { return 12 * std::tan(0.45f * Pi * values_.bumpiness); }

float QorMaterial::anisotropyExponent() const
{
    // Found by eye, so that equal steps of the factor look alike.
    constexpr float Curve[] = {0, 1, 2.5f, 3.2f, 4, 5.5f, 7, 9.5f, 13, 24, 120};
    const float place = 10 * values_.anisotropy;
    const int segment = std::min(static_cast<int>(place), 9);
    const float amount =
        Curve[segment] + (place - static_cast<float>(segment)) * (Curve[segment + 1] - Curve[segment]);
    return 625 * (amount / 100) * (amount / 100);
}

Vect3 QorMaterial::diffuseTerm() const
{
    constexpr float Darkest = 0.333f;
    const QorColor* const color = colors_[Diffuse];
    return color ? largerOfEach(color->getRGB() * values_.diffuse, {Darkest, Darkest, Darkest})
                 : Vect3{1, 1, 1};
}

const DrawnLook& QorMaterial::getDrawnLook() const
{
    if (!drawnLook_) {
        SceneReading::assertNone();
        drawnLook_ = std::make_shared<const DrawnLook>(*this);
    }
    return *drawnLook_;
}

void QorMaterial::refresh(std::uint32_t changeId)
{
    drawnLook_.reset();
    UniNode::refresh(changeId);
}

} // namespace qorin
