#include "render/back_plane.h"

#include "scene/background.h"
#include "scene/camera.h"
#include "scene/mesh/mesh_shapes.h"
#include "scene/preparation.h"
#include "scene/qor_color.h"
#include "scene/qor_material.h"
#include "scene/qor_object.h"

#include <cmath>

namespace qorin {

std::optional<float> findBackPlane(const QorBackgroundSettings& settings, Shading shading)
{
    if (!settings.hasBackPlane() || !entryOf(shading).hasBackground ||
        settings.getStyle() == QorBackgroundSettings::CubeMap)
        return std::nullopt;
    return settings.getBackPlaneDepth();
}

// Nobody sees it from too near.
bool isBehindBackPlane(const QorObject& shown, Shading shading, const VisuParamsAttributes& camera,
                       float depth)
{
    const std::optional<float> plane = findBackPlane(shown.getUniverse()->background, shading);
    const float nearest = camera.nearDistance(length(shown.getBoxWithLights().size()));
    return plane && nearest < *plane && *plane < depth;
}

BackPlane::BackPlane()
    : color_(universe_.colors.add("Back")),
      material_(universe_.materials.add("Back")),
      object_(universe_.objects.add("Back"))
{
    constexpr Vect3 Points[] = {{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0}};
    constexpr FaceRow Faces[] = {{0, 1, 2, 3}};
    constexpr Vect2 TexCoords[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
    QorObject& square = buildMeshObject(universe_, "Square", {Points, Faces, {}, TexCoords});
    object_.createSO(&square)->setMaterial(&material_);
    material_.setTwoSided(true);
    material_.setAmbient(0);
    material_.setColor(QorMaterial::Diffuse, &color_);
    material_.setProjected(QorMaterial::Texture, false);
    material_.setTiling(QorMaterial::Texture, false);
    material_.setClampToEdge(QorMaterial::Texture, true);
    prepareShape(*square.getShape());
}

void BackPlane::prepare(const QorBackgroundSettings& settings, const Vect3& color, float luminosity)
{
    const bool hasPicture = settings.getStyle() == QorBackgroundSettings::Picture;
    color_.setRGB(color);
    material_.setEmissive(luminosity);
    material_.setDiffuse(1 - luminosity);
    material_.setPicture(QorMaterial::Texture, hasPicture ? settings.getPicture() : nullptr);
    material_.setInterpolation(QorMaterial::Texture, settings.hasPictureInterpolation());

    // Not finishUniverseLoad, which might also bring new pictures into a scene that is ready to be drawn.
    object_.prepareForFrame();
    material_.getDrawnLook();
}

PlacedRoot BackPlane::place(const FrameView& view, float depth) const
{
    // An eye beside the camera sees the plane moved, and wider by as much, so that it still fills the view.
    const float scale = view.isParallel ? 1 : depth, middle = -view.eyeOffset * view.focalLength / scale,
                halfWidth = static_cast<float>(view.width) / 2 + std::abs(middle - view.middleX);
    return {&object_,
            {{{halfWidth * scale, 0, 0}, {0, static_cast<float>(view.height) / 2 * scale, 0}, {0, 0, 1}},
             {middle * scale, 0, depth}}};
}

void BackPlane::release() { material_.setPicture(QorMaterial::Texture, nullptr); }

} // namespace qorin
