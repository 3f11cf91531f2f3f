// The symbols that show where the hooks and hot items of an object are, and where the axes of the scene or of
// the current instance point. They are drawn with a frame as if they stood in the scene, also as wireframe:
//
//     SceneSymbols symbols;                                        // keeps their meshes
//     request.symbols = symbols.place(camera, settings.symbols);   // before each frame
//
// What is current is highlighted. Symbols are no part of the scene: picks do not see them.
#pragma once

#include "render/render_frame.h"
#include "scene/qor_universe.h"

namespace qorin {

class VisuParamsX;
struct ShownSymbols;

class SceneSymbols {
public:
    SceneSymbols();

    // For the object that the view shows; nothing when there is none.
    std::vector<PlacedSymbol> place(const VisuParamsX& view, const ShownSymbols& shown) const;

private:
    void placeAxes(const VisuParamsX& view, const Box3& box, std::vector<PlacedSymbol>& symbols) const;

    QorUniverse universe_; // of its own: no statement finds a symbol
    QorObject *axes_, *childHook_, *hotSpot_, *hotSegment_;
};

} // namespace qorin
