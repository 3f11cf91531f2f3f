#include "plano/plano_materials.h"

#include "core/angles.h"
#include "scene/qor_color.h"
#include "scene/qor_material.h"
#include "scene/qor_universe.h"

namespace qorin {

namespace {

struct Surface {
    float ambient, diffuse, specular, transparency;
    float roughness = 20; // degrees
    float emissive = 0;
};

constexpr Surface Opaque{1, 0.75f, 0.25f, 0}, Transparent{0.2f, 0.6f, 0.3f, 0.5f},
    Glass{0.06f, 0.06f, 0.3f, 0.85f, 6, 0.1f};

QorMaterial& makeMaterial(QorUniverse& universe, std::string_view name, const Vect3& rgb,
                          const Surface& surface)
{
    QorColor& color = universe.colors.add(name);
    color.setRGB(rgb);
    QorMaterial& material = universe.materials.add(name);
    material.setColor(QorMaterial::Diffuse, &color);
    material.setAmbient(surface.ambient);
    material.setDiffuse(surface.diffuse);
    material.setSpecular(surface.specular);
    material.setTransparency(surface.transparency);
    material.setFaceColorBias(0.5f);
    material.setRoughness(toRadians(surface.roughness));
    material.setEmissive(surface.emissive);
    return material;
}

} // namespace

QorMaterial& makePlanoMaterial(QorUniverse& universe, const Vect3& color, bool isTransparent)
{
    return makeMaterial(universe, "plano", color, isTransparent ? Transparent : Opaque);
}

QorMaterial& makeShowcaseMaterial(QorUniverse& universe)
{
    return makeMaterial(universe, "showcase", {1, 1, 1}, Glass);
}

QorMaterial& makeBoxMaterial(QorUniverse& universe, std::string_view name, const Vect3& color)
{
    return makeMaterial(universe, name, color, Opaque);
}

} // namespace qorin
