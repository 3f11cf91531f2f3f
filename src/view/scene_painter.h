// Draws what a view sees of its scene, into whatever picture: a frame of the window, a snapshot.
#pragma once

#include "render/render_frame.h"
#include "render/render_options.h"

namespace qorin {

class QorUniverse;
class VisuParamsX;

class ScenePainter {
public:
    // The scene must be ready (finishUniverseLoad). A view that shows no object shows its background.
    void draw(const QorUniverse& universe, const VisuParamsX& camera, const RenderOptions& options,
              bool isRefined, Picture24& target);

private:
    Renderer renderer_;
};

// The colour behind a scene, as light.
Vect3 backgroundColor(const QorUniverse& universe);

} // namespace qorin
