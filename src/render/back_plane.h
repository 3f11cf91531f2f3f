// The plane that a background may put into the scene: it fills the view at some depth, and hides what lies
// behind it. It belongs to no scene, so no host sees it there.
#pragma once

#include "render/place_shapes.h"
#include "render/shading.h"
#include "scene/qor_universe.h"

#include <optional>

namespace qorin {

class VisuParamsAttributes;

// How deep in the camera's space it stands in frames of that look. Nothing where they have none.
std::optional<float> findBackPlane(const QorBackgroundSettings& settings, Shading shading);

// Whether it hides what is so deep there, for all who ask what can be seen of an object.
bool isBehindBackPlane(const QorObject& shown, Shading shading, const VisuParamsAttributes& camera,
                       float depth);

class BackPlane {
public:
    BackPlane();

    // What it looks like in the next frame. The rest of the luminosity is left to the lights of the scene.
    void prepare(const QorBackgroundSettings& settings, const Vect3& color, float luminosity);

    // The depth is measured in the picture's space.
    PlacedRoot place(const FrameView& view, float depth) const;

    // The picture belongs to the scene, which must not find it in use.
    void release();

private:
    QorUniverse universe_;
    QorColor& color_;
    QorMaterial& material_;
    QorObject& object_;
};

} // namespace qorin
