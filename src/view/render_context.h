// All that a picture of a view depends on, besides its size.
#pragma once

#include "render/shading.h"
#include "scene/qor_universe.h"
#include "workspace/view_settings.h"

#include <array>

namespace qorin {

class RenderOptions;
class TruePicture;
class VisuParamsX;

// Changes with all that can be seen around a camera that stands still. Nodes are only compared.
struct SceneState {
    std::size_t changes = 0; // see QorUniverse::findChanges
    const QorObject* object = nullptr;
    std::array<const void*, 5> current{}; // symbols of what is current are highlighted
    const SO* highlighted = nullptr;
    Shading shading = Shading::Textured;
    int options = 0; // their change count
    ViewSettings settings;
    bool operator==(const SceneState&) const = default;
};

struct RenderContext {
    const QorUniverse& universe;
    const VisuParamsX& camera;
    const RenderOptions& options;
    ViewSettings settings;
    const SO* highlighted = nullptr;       // with all that it shows
    const TruePicture* panorama = nullptr; // in place of the scene

    SceneState getState() const;
    Vect3 getBackground() const; // the colour, as light
};

} // namespace qorin
