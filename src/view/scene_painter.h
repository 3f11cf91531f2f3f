// Draws what a view sees of its scene, into whatever picture: a frame of the window, a snapshot.
//
// The scene must be ready (finishUniverseLoad).
#pragma once

#include "render/render_frame.h"
#include "view/scene_symbols.h"

#include <optional>

namespace qorin {

struct RenderContext;

class ScenePainter {
public:
    // A view that shows no object shows its background. False when the user has ended it with Escape, or when
    // the scene has too much to be seen.
    bool draw(const RenderContext& context, bool isRefined, Picture24& target);

    // The same for the window, which it holds for about a second at most. True when tiles are missing: the
    // next call may go on with them, as long as nothing has changed.
    bool drawInTime(const RenderContext& context, bool isRefined, bool goesOn, Picture24& target);

    // All that lies around the camera of a view that shows an object, as frames show it: see
    // render/panorama.h. The best one has the most samples everywhere, whatever the view does for its frames.
    std::unique_ptr<TruePicture> drawPanorama(const RenderContext& context, int size, bool isBest);

    // When no frame will be due for a while.
    void releaseMemory() { renderer_.releaseMemory(); }

private:
    bool draw(const RenderContext& context, bool isRefined, bool goesOn, double stepTime, Picture24& target);
    FrameRequest makeRequest(const RenderContext& context);

    Renderer renderer_;
    std::optional<SceneSymbols> symbols_;   // once some were seen
    const QorObject* lateObject_ = nullptr; // the latest that took too long; only compared
};

} // namespace qorin
