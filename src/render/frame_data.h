// A frame that is being drawn: what all workers read. Each part is filled by whoever knows it before the
// workers begin, and is plain data from then on.
#pragma once

#include "render/frame_records.h"

namespace qorin {

struct Backdrop;
struct RealLights;
class WorkLimit;

// What the user has switched on, as far as the workers need to know.
struct ShadingOptions {
    bool reflections = true, specularLighting = true, smoothShading = true, bumpMapping = true;
    float mipmapsScaling = 1; // above 1, textures are sharper and noisier
};

// Where the samples of a cell lie, in groups of eight, from its lower left corner. Moving frames have one in
// the middle of each pixel, a row to a group. Refined ones have four, and a group holds two pixels.
struct SampleGrid {
    static constexpr int PlainGroups = 8, RefinedGroups = 32;

    int groups = PlainGroups;
    alignas(32) float x[RefinedGroups][8], y[RefinedGroups][8];

    // A pixel has 1 << stepBits steps in each direction. In each step, samples lie from one of these parts of
    // it to the other.
    int stepBits = 0;
    float lowest = 0.5f, highest = 0.5f;

    // All pixels have their samples at the same places.
    bool isRegular = true;
};

// A refined frame draws a cell again where its samples differ by more than the thresholds, with the samples
// moved, and takes the mean.
struct Refinement {
    static constexpr int Passes = 3;

    bool isOn = false;
    float thresholds[3] = {1, 1, 1}; // of red, green and blue
    SampleGrid samples[Passes];
};

// The lights of the quick looks, in the camera's space. A direction points to its light and has the length 1;
// a vector is as long as the light is strong.
struct WorkLights {
    static constexpr int Most = 64;

    int count = 0;
    float directions[Most][3], strengths[Most];
    float vectors[Most][3];
    float ambient = 0;
    float reflections = 1;
};

// What is selected is drawn in this colour: `amount` of it, and the rest of the thing's own colours through
// it.
struct SelectionTint {
    float color[3] = {1, 1, 1};
    float amount = 0.5f;
    bool operator==(const SelectionTint&) const = default;
};

struct FrameData {
    FrameView view;
    SampleGrid samples;
    SampleGrid centers; // of the pixels, for parts of refined frames that begin with one sample
    ShadingOptions options;
    bool hasFlatColors = false; // see ShadingEntry
    PlacedList shapes;

    WorkLights workLights;
    const RealLights* realLights = nullptr; // null where the work lights shine
    SelectionTint selection;
    float surroundings[3][3] = {}; // from the camera's space to that in which reflections are looked up
    float fogDensity = 0;          // the part of the light that is lost on one unit of distance
    float background[3] = {};
    const Backdrop* backdrop = nullptr; // pictures in place of the background's colour

    // Tiles may overlap, so that a filter wider than a pixel finds all the samples that it needs.
    int tileStep = 64, tileBorder = 0;
    const float* filter = nullptr; // 4 x 4 weights for the samples in and around a pixel; null for the mean
    Refinement refinement;
    Eye eye = Eye::Only;

    const std::uint8_t* tones = nullptr; // the byte for the light i / 4095, for i up to 4095
    bool hasPlainTones = false;          // the bytes grow with the light
    bool hasPlainFaces = true;           // faces whose colour is simple to tell may go a way of their own
    std::uint8_t* target = nullptr;      // the bottom row; four bytes a pixel
    std::ptrdiff_t stride = 0;           // to the row above

    const WorkLimit* limit = nullptr; // null for none
};

// Throws OutOfTime when the frame's limit is over. Kernels call it beside work that takes far longer than a
// look at the clock, and of which a tile may have any amount.
struct OutOfTime {};
void lookAtTime(const FrameData& frame);

} // namespace qorin
