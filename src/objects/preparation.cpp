#include "objects/preparation.h"

#include "objects/qor_object.h"
#include "objects/revolved_shape.h"
#include "pictures/qor_picture.h"
#include "scene/lighting.h"
#include "scene/multiverse.h"
#include "scene/qor_animation.h"
#include "scene/qor_light_source.h"
#include "scene/qor_material.h"
#include "scene/qor_universe.h"

#include <algorithm>

namespace qorin {

namespace {

// The mesh goes on in an object of its own, which is shown at the origin and hidden together with this one.
void moveMeshIntoPart(QorObject& object)
{
    UniList<QorObject>& objects = object.getUniverse()->objects;
    QorObject& part = objects.add(objects.firstFreeName(object.getName()));
    part.setShape(object.getShape());
    part.setFlag(QorObject::MeshPart, true);
    for (const QorObject::Flag flag : {QorObject::HiddenByName, QorObject::NoShadows, QorObject::Pickable})
        part.setFlag(flag, object.hasFlag(flag));
    object.setShape(nullptr);
    object.createSO(&part);
}

QorObject& makeLightMarker(QorUniverse& universe)
{
    QorObject& marker = universe.objects.add(universe.objects.firstFreeName("light"));
    marker.setShape(buildSphereShape(universe, 0.5f, 15));
    return marker;
}

void dimToWhite(QorColor& color)
{
    const Vect3& rgb = color.getRGB();
    if (std::max({rgb.x, rgb.y, rgb.z}) > 1)
        color.setRGB(rgb / std::max({std::abs(rgb.x), std::abs(rgb.y), std::abs(rgb.z)}));
}

} // namespace

void prepareUniverseShapes(QorUniverse& universe)
{
    normalizeObjectsAndMarkLights(universe);
    for (const QorShape& shape : universe.shapes)
        prepareShape(shape);
    if (const WorkLighting& lighting = universe.workLighting; lighting.getLights().isEmpty())
        addDefaultDirLight(universe, 1.1f * (lighting.getSaturation() - lighting.getAmbientIntensity()));
    for (QorColor& color : universe.colors)
        dimToWhite(color);
    universe.animation.refreshAll();
}

void normalizeObjectsAndMarkLights(QorUniverse& universe)
{
    QorObject* marker = nullptr;
    for (QorObject& object : universe.objects) {
        if (object.getShape()) {
            if (!object.getSOs().isEmpty())
                moveMeshIntoPart(object);
        } else if (object.getLightSource() && object.getSOs().isEmpty()) {
            if (!marker)
                marker = &makeLightMarker(universe);
            object.createSO(marker)->setMaterial(
                &makeUnlitMaterial(universe, object.getLightSource()->getColor()));
        }
    }
}

void prepareShape(const QorShape& shape) { shape.getBox(); }

void finishUniverseLoad(QorUniverse& universe)
{
    prepareUniverseData(universe);
    for (const QorUniRef& inside : universe.multiverse.getUniRefs())
        finishUniverseLoad(*inside.universe);
}

void prepareUniverseData(QorUniverse& universe)
{
    for (QorPicture& picture : universe.pictures)
        picture.updateFromVideo();
    if (!universe.takeChange())
        return;
    for (QorPicture& picture : universe.pictures)
        picture.load(true, false);
    // The pictures of materials may be another player's, who has not needed them yet.
    for (const QorMaterial& material : universe.materials)
        for (const auto use : {QorMaterial::Texture, QorMaterial::BumpMap})
            if (QorPicture* const picture = material.getSlot(use).picture)
                picture->load(use == QorMaterial::Texture, use == QorMaterial::BumpMap);
    for (const QorShape& shape : universe.shapes)
        prepareShape(shape);
    for (const QorObject& object : universe.objects) {
        // The placements of the instances are worked out on the way.
        object.getBox();
        object.getSOTree();
    }
}

void addDefaultDirLight(QorUniverse& universe, float intensity)
{
    QorDirLight& light = universe.workLighting.addLight();
    light.setSunDirection({180, 100, 50});
    light.setIntensity(intensity);
}

QorMaterial& makeUnlitMaterial(QorUniverse& universe, QorColor* color)
{
    QorMaterial& material = universe.materials.add("MAT");
    material.setEmissive(1);
    material.setAmbient(0);
    material.setDiffuse(0);
    material.setSpecular(0);
    material.setColor(QorMaterial::Diffuse, color);
    return material;
}

} // namespace qorin
