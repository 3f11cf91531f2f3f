// Draws what a camera sees of an object and of all that it holds.
//
// The scene must be ready (finishUniverseLoad), and stays as it is until the call returns.
#pragma once

#include "pictures/picture24.h"
#include "render/place_shapes.h"
#include "render/tile_memory.h"

namespace qorin {

class GammaTable;
class VisuParamsAttributes;

struct FrameRequest {
    const QorObject* object = nullptr;
    const VisuParamsAttributes* camera = nullptr;
    PlacingOptions placing;
    ShadingOptions options;
    Vect3 background;
    const GammaTable* tones = nullptr;
    bool isRefined = false; // four samples a pixel
};

class Renderer {
public:
    Renderer();
    ~Renderer();

    void draw(const FrameRequest& request, Picture24& target);

private:
    ShapePlacer placer_;
    std::vector<std::unique_ptr<TileMemory>> workers_[2]; // for plain and for refined frames
};

} // namespace qorin
