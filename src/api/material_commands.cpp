// The class "Material".
#include "api/command_classes.h"
#include "api/drag_commands.h"
#include "api/node_commands.h"
#include "scene/qor_color_map.h"
#include "scene/qor_material.h"
#include "scene/qor_picture.h"
#include "scene/qor_solid_texture.h"

namespace qorin {

namespace {

using M = QorMaterial;

template <class Type, class Value>
auto value(const char* word, const Type& type, Value MaterialValues::*value, void (M::*set)(Value),
           const char* sentence = "")
{
    return property(
        word, type, [=](const M& material) { return material.values().*value; }, set, sentence);
}

auto color(const char* word, M::ColorUse use, const char* sentence = "")
{
    return property(
        word, as::color, [=](const M& material) { return material.getColor(use); },
        [=](M& material, QorColor* color) { material.setColor(use, color); }, sentence);
}

// Something about one of the pictures that lie on the surface.
template <class Type, class Member, class Setter>
auto slot(const char* word, M::SlotUse use, const Type& type, Member TextureSlot::*member, Setter set,
          const char* sentence = "")
{
    return property(
        word, type, [=](const M& material) -> typename Type::Value { return material.getSlot(use).*member; },
        [=](M& material, typename Type::Value value) { std::invoke(set, material, use, value); }, sentence);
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
auto projection(const char* word, M::SlotUse use, const char* sentence = "")
{
    static const as::Choice<const ProjectionParmizer*> projections = {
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
        },
        sentence);
}

float getEdgesOpacity(const M& material) { return 1 - material.values().edgesTransparency; }
void setEdgesOpacity(M& material, float opacity) { material.setEdgesTransparency(1 - opacity); }

} // namespace

const CommandClass& materialCommands()
{
    using V = MaterialValues;
    static const CommandClass commands = nodeClass(
        "Material", &QorUniverse::materials, "MATERIAL",
        {
            value("Ambient", as::real, &V::ambient, &M::setAmbient,
                  "How much of the ambient light comes back from the surface."),
            color("AmbientColor", M::Ambient, "Tints the ambient light that comes back from the surface."),
            value("Anisotropy", as::real, &V::anisotropy, &M::setAnisotropy,
                  "How far highlights are drawn out into lines, as on brushed metal."),
            value("AnisotropyOrientation", as::degrees, &V::anisotropyOrientation,
                  &M::setAnisotropyOrientation, "The direction of the brush."),
            slot("AnisotropyOrientationMap", M::AnisotropyOrientationMap, as::picture, &TextureSlot::picture,
                 &M::setPicture, "Gives each place a direction of its own."),
            slot("AnisotropyOrientationScales", M::AnisotropyOrientationMap, as::vector2,
                 &TextureSlot::scales, setSizes,
                 "How large the AnisotropyOrientationMap lies on the surface."),
            value("Bumpiness", as::real, &V::bumpiness, &M::setBumpiness,
                  "How deep the bumps of the bump map look."),
            slot("BumpMap", M::BumpMap, as::picture, &TextureSlot::picture, &M::setPicture,
                 "A picture of the surface's relief: what is bright stands out."),
            projection("BumpMapProjection", M::BumpMap,
                       "How the bump map gets there: see TextureProjection."),
            slot("BumpScales", M::BumpMap, as::vector2, &TextureSlot::scales, setSizes,
                 "How large the bump map lies on the surface."),
            property("ColorMap", as::colorMap, &M::getColorMap, &M::setColorMap,
                     "The colours of the solid texture, which is grey without them."),
            value("Diffuse", as::real, &V::diffuse, &M::setDiffuse,
                  "How much of the light from lamps and the sun the surface scatters."),
            color("DiffuseColor", M::Diffuse, "The colour of the surface itself."),
            property("EdgesOpacity", as::real, getEdgesOpacity, setEdgesOpacity,
                     "How much less shines through where the surface is seen from the side."),
            value("Emissive", as::real, &V::emissive, &M::setEmissive,
                  "How much the surface shines by itself."),
            value("FaceColorBias", as::real, &V::faceColorBias, &M::setFaceColorBias,
                  "How far highlights have the specular colour, or else that of the surface, and not white."),
            value("Reflection", as::real, &V::reflection, &M::setReflection, "How much the surface mirrors."),
            color("ReflectionColor", M::Reflected, "Tints what the surface mirrors."),
            property("ReflectionMap", as::picture, &M::getReflectionMap, &M::setReflectionMap,
                     "A picture of the surroundings that it mirrors; without one it mirrors nothing."),
            value("Roughness", as::degrees, &V::roughness, &M::setRoughness,
                  "Half the width of a highlight."),
            value("Scale", as::real, &V::scale, &M::setScale,
                  "Enlarges the textures, except those with the projection UV."),
            property("SolidTexture", as::solidTexture, &M::getSolidTexture, &M::setSolidTexture,
                     "Colours the surface as if it were cut out of a block. A texture goes before it."),
            value("Specular", as::real, &V::specular, &M::setSpecular, "How bright highlights are."),
            color("SpecularColor", M::Specular, "The colour of highlights, as far as FaceColorBias says."),
            slot("Texture", M::Texture, as::picture, &TextureSlot::picture, &M::setPicture,
                 "A picture on the surface."),
            value("TextureAmount", as::real, &V::textureAmount, &M::setTextureAmount,
                  "How much of the texture there is; the rest is the diffuse colour."),
            slot("TextureInterpolation", M::Texture, as::boolean, &TextureSlot::interpolation,
                 &M::setInterpolation, "Blends the pixels of the texture, which otherwise show from near."),
            slot("TextureOffsets", M::Texture, as::vector2, &TextureSlot::offsets, &M::setOffsets,
                 "Moves the texture on the surface where the projection is UV."),
            projection("TextureProjection", M::Texture,
                       "UV lays it as the mesh says; the others project it along an axis or around one."),
            slot("TextureScales", M::Texture, as::vector2, &TextureSlot::scales, setSizes,
                 "How large the texture lies on the surface."),
            slot("TextureTiling", M::Texture, as::boolean, &TextureSlot::tiling, &M::setTiling,
                 "Repeats the texture; otherwise the diffuse colour surrounds it."),
            value(
                "Transparency", as::real, &V::transparency, &M::setTransparency,
                "How much shines through, beside the light that the surface scatters: clear glass has little "
                "Diffuse and Ambient."),
            value("TwoSided", as::boolean, &V::twoSided, &M::setTwoSided,
                  "Shows the surface from behind, too."),
            elementFunction("DragDrop", "0", dragNode<MaterialDAD>,
                            "Puts the material in the user's hand, who drops it on an instance."),
            dragFromFile<MaterialDAD>("DragDropPath 'model file','material'", resolveUniRefMaterial,
                                      "Puts a material of another model in the user's hand."),
            elementFunction("Drop x,y", "0", dropNode<MaterialDAD>,
                            "Drops the material on the view, that many pixels from its upper left corner."),
        });
    return commands;
}

} // namespace qorin
