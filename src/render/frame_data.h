// A frame that is being drawn: what all workers read. Each part is filled by whoever knows it before the
// workers begin, and is plain data from then on.
#pragma once

#include "render/frame_records.h"

namespace qorin {

struct RealLights;

enum class Shading { Wireframe, Flat, Textured, Realistic };

// What the user has switched on, as far as the workers need to know.
struct ShadingOptions {
    Shading shading = Shading::Textured;
    bool reflections = true, specularLighting = true, smoothShading = true, bumpMapping = true,
         transparency = true;
    float mipmapsScaling = 1; // above 1, textures are sharper and noisier
};

// Where the samples of a cell lie, in groups of eight, from its lower left corner. Moving frames have one in
// the middle of each pixel, a row to a group. Refined ones have four, and a group holds two pixels.
struct SampleGrid {
    static constexpr int PlainGroups = 8, RefinedGroups = 32;

    int groups = PlainGroups;
    alignas(32) float x[RefinedGroups][8], y[RefinedGroups][8];
};

// The lights of the quick looks, in the camera's space. A vector points to its light and is as long as the
// light is strong.
struct WorkLights {
    static constexpr int Most = 64;

    int count = 0;
    float vectors[Most][3];
    float ambient = 0;
    float reflections = 1;
};

// What is selected is drawn in this colour: `amount` of it, and the rest of the thing's own colours through
// it.
struct SelectionTint {
    float colour[3] = {1, 1, 1};
    float amount = 0.5f;
};

struct FrameData {
    FrameView view;
    SampleGrid samples;
    ShadingOptions options;
    PlacedList shapes;

    WorkLights workLights;
    const RealLights* realLights = nullptr; // for the realistic look only
    SelectionTint selection;
    float background[3] = {};

    const std::uint8_t* tones = nullptr; // the byte for the light i / 4095, for i up to 4095
    std::uint8_t* target = nullptr;      // the bottom row; four bytes a pixel
    std::ptrdiff_t stride = 0;           // to the row above
};

} // namespace qorin
