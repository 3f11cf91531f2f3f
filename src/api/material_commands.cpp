// The class "Material".
#include "api/command_classes.h"
#include "api/node_commands.h"
#include "pictures/qor_picture.h"
#include "scene/qor_color_map.h"
#include "scene/qor_material.h"
#include "scene/qor_solid_texture.h"

namespace qorin {

namespace {

using M = QorMaterial;

template <class Type, class Value>
auto value(std::string_view word, const Type& type, Value MaterialValues::*value, void (M::*set)(Value))
{
    return property(
        word, type, [=](const M& material) { return material.values().*value; }, set);
}

auto color(std::string_view word, M::ColorUse use)
{
    return property(
        word, as::color, [=](const M& material) { return material.getColor(use); },
        [=](M& material, QorColor* color) { material.setColor(use, color); });
}

// Something about one of the pictures that lie on the surface.
template <class Type, class Member, class Setter>
auto slot(std::string_view word, M::SlotUse use, const Type& type, Member TextureSlot::*member, Setter set)
{
    return property(
        word, type, [=](const M& material) -> typename Type::Value { return material.getSlot(use).*member; },
        [=](M& material, typename Type::Value value) { std::invoke(set, material, use, value); });
}

// Only files mirror a picture.
void setSizes(M& material, M::SlotUse use, Vect2 scales)
{
    material.setScales(use, {std::fabs(scales.x), std::fabs(scales.y)});
}

const ProjectionParmizer* projectionOf(std::string_view name)
{
    return &findKind(textureProjections(), name);
}

// None stands for the texture coordinates of the mesh.
auto projection(std::string_view word, M::SlotUse use)
{
    const as::Choice<const ProjectionParmizer*> projections = {
        {"UV", nullptr},
        {"X", projectionOf("ParaX")},
        {"Y", projectionOf("ParaY")},
        {"Z", projectionOf("ParaZ")},
        {"WrapX", projectionOf("PerpX")},
        {"WrapY", projectionOf("PerpY")},
        {"WrapZ", projectionOf("PerpZ")},
        {"Spherical", projectionOf("Spherical")},
    };
    return property(
        word, projections,
        [=](const M& material) {
            const TextureSlot& slot = material.getSlot(use);
            return slot.projected ? slot.projection : nullptr;
        },
        [=](M& material, const ProjectionParmizer* projection) {
            material.setProjection(use, projection ? *projection : textureProjections().front());
            material.setProjected(use, projection != nullptr);
        });
}

float getEdgesOpacity(const M& material) { return 1 - material.values().edgesTransparency; }
void setEdgesOpacity(M& material, float opacity) { material.setEdgesTransparency(1 - opacity); }

} // namespace

const CommandClass& materialCommands()
{
    using V = MaterialValues;
    static const auto commands =
        nodeClass("Material", &QorUniverse::materials, "MATERIAL",
                  {
                      value("Ambient", as::real, &V::ambient, &M::setAmbient),
                      color("AmbientColor", M::Ambient),
                      value("Anisotropy", as::real, &V::anisotropy, &M::setAnisotropy),
                      value("AnisotropyOrientation", as::degrees, &V::anisotropyOrientation,
                            &M::setAnisotropyOrientation),
                      slot("AnisotropyOrientationMap", M::AnisotropyOrientationMap, as::picture,
                           &TextureSlot::picture, &M::setPicture),
                      slot("AnisotropyOrientationScales", M::AnisotropyOrientationMap, as::vector2,
                           &TextureSlot::scales, setSizes),
                      value("Bumpiness", as::real, &V::bumpiness, &M::setBumpiness),
                      slot("BumpMap", M::BumpMap, as::picture, &TextureSlot::picture, &M::setPicture),
                      projection("BumpMapProjection", M::BumpMap),
                      slot("BumpScales", M::BumpMap, as::vector2, &TextureSlot::scales, setSizes),
                      property("ColorMap", as::colorMap, &M::getColorMap, &M::setColorMap),
                      value("Diffuse", as::real, &V::diffuse, &M::setDiffuse),
                      color("DiffuseColor", M::Diffuse),
                      property("EdgesOpacity", as::real, getEdgesOpacity, setEdgesOpacity),
                      value("Emissive", as::real, &V::emissive, &M::setEmissive),
                      value("FaceColorBias", as::real, &V::faceColorBias, &M::setFaceColorBias),
                      value("Reflection", as::real, &V::reflection, &M::setReflection),
                      color("ReflectionColor", M::Reflected),
                      property("ReflectionMap", as::picture, &M::getReflectionMap, &M::setReflectionMap),
                      value("Roughness", as::degrees, &V::roughness, &M::setRoughness),
                      value("Scale", as::real, &V::scale, &M::setScale),
                      property("SolidTexture", as::solidTexture, &M::getSolidTexture, &M::setSolidTexture),
                      value("Specular", as::real, &V::specular, &M::setSpecular),
                      color("SpecularColor", M::Specular),
                      slot("Texture", M::Texture, as::picture, &TextureSlot::picture, &M::setPicture),
                      value("TextureAmount", as::real, &V::textureAmount, &M::setTextureAmount),
                      slot("TextureInterpolation", M::Texture, as::boolean, &TextureSlot::interpolation,
                           &M::setInterpolation),
                      slot("TextureOffsets", M::Texture, as::vector2, &TextureSlot::offsets, &M::setOffsets),
                      projection("TextureProjection", M::Texture),
                      slot("TextureScales", M::Texture, as::vector2, &TextureSlot::scales, setSizes),
                      slot("TextureTiling", M::Texture, as::boolean, &TextureSlot::tiling, &M::setTiling),
                      value("Transparency", as::real, &V::transparency, &M::setTransparency),
                      value("TwoSided", as::boolean, &V::twoSided, &M::setTwoSided),
                      elementFunction("DragDrop", "0", refuseDrag),
                      function("DragDropPath 'model file','material'", refuseDrag),
                      elementFunction("Drop x,y", "0", refuseDrag),
                  });
    return commands;
}

} // namespace qorin
