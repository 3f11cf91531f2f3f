// Draws what a camera sees of an object and of all that it holds.
//
// The scene must be ready (finishUniverseLoad), and stays as it is until the call returns.
#pragma once

#include "pictures/picture24.h"
#include "render/place_shapes.h"
#include "render/tile_memory.h"
#include "render/wireframe.h"

namespace qorin {

class GammaTable;
class VisuParamsAttributes;

// Something of another universe that is drawn in the scene as if it stood there.
struct PlacedSymbol {
    const QorObject* object;
    Mat4 toScene;
    bool isHighlighted = false;
};

struct FrameRequest {
    const QorObject* object = nullptr;
    const VisuParamsAttributes* camera = nullptr;
    PlacingOptions placing;
    std::vector<PlacedSymbol> symbols;
    ShadingOptions options;
    Vect3 background;
    const GammaTable* tones = nullptr;
    bool isRefined = false; // four samples a pixel
};

// All that is to be placed, from its own coordinates into the picture's space.
std::vector<PlacedRoot> getRoots(const FrameRequest& request, const Mat4& toPicture);

class Renderer {
public:
    Renderer();
    ~Renderer();

    void draw(const FrameRequest& request, Picture24& target);

private:
    WireframeRenderer wireframe_;
    ShapePlacer placer_;
    std::vector<std::unique_ptr<TileMemory>> workers_[2]; // for plain and for refined frames
};

} // namespace qorin
