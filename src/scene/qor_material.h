// How a surface looks. The factors and angles are those of a statement or a file; what the renderer needs
// beside them is worked out from them where it is asked for.
#pragma once

#include "core/angles.h"
#include "core/range.h"
#include "scene/texture_projection.h"
#include "scene/uni_node.h"

namespace qorin {

class QorColor;
class QorColorMap;
struct DrawnLook;
class QorNoiseGenerator;
class QorPicture;
class QorSolidTexture;

// A picture on a surface, and how it lies there.
struct TextureSlot {
    explicit TextureSlot(Refresher& material) : picture(material) {}

    NodeRef<QorPicture> picture;
    Vect2 scales{1, 1}; // negative ones mirror
    Vect2 offsets;
    const ProjectionParmizer* projection = &textureProjections().front();
    bool projected = true; // else by the texture coordinates of the mesh
    bool interpolation = true;
    bool tiling = true;
    bool clampToEdge = false; // without tiling, the edge goes on beyond the picture

    bool operator==(const TextureSlot& other) const;
};

// The numbers of a material, which all have a value from 0 to 1 unless said otherwise.
struct MaterialValues {
    float ambient = 1, diffuse = 1, specular = 0, reflection = 0.5f, emissive = 0;
    float transparency = 0, edgesTransparency = 0.5f;
    float faceColorBias = 0;
    float textureAmount = 1, bumpiness = 0.25f;
    float roughness = Pi / 18;                       // half the width of a highlight: 0.1 to 45 degrees
    float anisotropy = 0, anisotropyOrientation = 0; // the latter from 0 to pi
    float scale = 1;                                 // 1e-10 to 1e10
    float turbulenceAmplitude = 1;                   // 0 to 10,000
    Vect3 turbulenceFrequencies{1, 1, 1};
    bool twoSided = false;
    float storedLevel = 0, storedAngle = 0; // kept for model files

    bool operator==(const MaterialValues&) const = default;
};

class QorMaterial : public UniNode {
public:
    QorMaterial();

    bool isSameAs(const UniNode& other) const override;
    std::optional<std::size_t> valueHash() const override;
    void visitReferences(const LinkVisitor& visit) override;
    std::unique_ptr<UniNode> clone() const override;
    UniListBase& listIn(QorUniverse& universe) const override;

    const MaterialValues& values() const { return values_; }
    void setAmbient(float factor) { setFactor(values_.ambient, factor); }
    void setDiffuse(float factor) { setFactor(values_.diffuse, factor); }
    void setSpecular(float factor) { setFactor(values_.specular, factor); }
    void setReflection(float factor) { setFactor(values_.reflection, factor); }
    void setEmissive(float factor) { setFactor(values_.emissive, factor); }
    void setTransparency(float factor) { setFactor(values_.transparency, factor); }
    void setEdgesTransparency(float factor) { setFactor(values_.edgesTransparency, factor); }
    void setFaceColorBias(float factor) { setFactor(values_.faceColorBias, factor); }
    void setTextureAmount(float factor) { setFactor(values_.textureAmount, factor); }
    void setBumpiness(float factor) { setFactor(values_.bumpiness, factor); }
    void setRoughness(float angle) { setFactor(values_.roughness, angle, {Pi / 1800, Pi / 4}); }
    void setAnisotropy(float factor) { setFactor(values_.anisotropy, factor); }
    void setAnisotropyOrientation(float angle) { setFactor(values_.anisotropyOrientation, angle, {0, Pi}); }
    void setScale(float scale) { setFactor(values_.scale, scale, {1e-10f, 1e10f}); }
    void setTextureTurbulenceAmplitude(float amplitude)
    {
        setFactor(values_.turbulenceAmplitude, amplitude, {0, 1e4f});
    }
    void setTextureTurbulenceFrequencies(const Vect3& frequencies)
    {
        set(values_.turbulenceFrequencies, frequencies);
    }
    void setTwoSided(bool twoSided) { set(values_.twoSided, twoSided); }
    void setStoredLevel(float level) { setFactor(values_.storedLevel, level, {0, 1000}); }
    void setStoredAngle(float angle) { setFactor(values_.storedAngle, angle, {0, TwoPi}); }

    enum ColorUse { Ambient, Diffuse, Specular, Reflected, ColorCount };
    QorColor* getColor(ColorUse use) const;
    void setColor(ColorUse use, QorColor* color);

    QorColorMap* getColorMap() const;
    QorSolidTexture* getSolidTexture() const;
    QorNoiseGenerator* getTextureTurbulence() const;
    QorPicture* getReflectionMap() const;
    void setColorMap(QorColorMap* map);
    void setSolidTexture(QorSolidTexture* texture);
    void setTextureTurbulence(QorNoiseGenerator* generator);
    void setReflectionMap(QorPicture* picture);

    enum SlotUse { Texture, BumpMap, AnisotropyOrientationMap, SlotCount };
    const TextureSlot& getSlot(SlotUse use) const { return slots_[use]; }
    void setPicture(SlotUse use, QorPicture* picture);
    void setScales(SlotUse use, Vect2 scales);
    void setOffsets(SlotUse use, Vect2 offsets);
    void setProjection(SlotUse use, const ProjectionParmizer& projection)
    {
        set(slots_[use].projection, &projection);
    }
    void setProjected(SlotUse use, bool projected) { set(slots_[use].projected, projected); }
    void setInterpolation(SlotUse use, bool on) { set(slots_[use].interpolation, on); }
    void setTiling(SlotUse use, bool on) { set(slots_[use].tiling, on); }
    void setClampToEdge(SlotUse use, bool on) { set(slots_[use].clampToEdge, on); }

    // What follows from the values.
    float highlightExponent() const; // half of the highlight is left at the angle of roughness
    float bumpDepth() const;
    float anisotropyExponent() const;
    Vect3 diffuseTerm() const; // never darker than a third, so that a surface stays visible

    // What frames are drawn from.
    const DrawnLook& getDrawnLook() const;

protected:
    void refresh(std::uint32_t changeId) override;

private:
    void setFactor(float& stored, float value, Range range = {0, 1}) { set(stored, range.clamp(value)); }

    MaterialValues values_;
    std::array<NodeRef<QorColor>, ColorCount> colors_{{NodeRef<QorColor>(*this), NodeRef<QorColor>(*this),
                                                       NodeRef<QorColor>(*this), NodeRef<QorColor>(*this)}};
    NodeRef<QorColorMap> colorMap_{*this};
    NodeRef<QorSolidTexture> solidTexture_{*this};
    NodeRef<QorNoiseGenerator> turbulence_{*this};
    NodeRef<QorPicture> reflectionMap_{*this};
    std::array<TextureSlot, SlotCount> slots_{{TextureSlot(*this), TextureSlot(*this), TextureSlot(*this)}};
    mutable std::shared_ptr<const DrawnLook> drawnLook_;
};

} // namespace qorin
