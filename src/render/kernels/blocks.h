// What is done to a block of samples, one after the other.
#pragma once

#include "render/kernels/kernels.h"
#include "render/kernels/lanes.h"

namespace qorin::QORIN_LEVEL {

// The middle of a tile in the picture.
struct TilePlace {
    float x, y;
};

// Where the samples lie in the scene, how the surface is turned there, and how the mesh has its pictures.
// `x` and `y` are where they lie in the tile.
void placeBlock(const FrameData& frame, const TilePlace& tile, const FaceRun* runs, SampleBlock& block);

// The colours of the surface, and what bends its normals.
void colourSurface(const FrameData& frame, SampleBlock& block);

// What of it reaches the eye.
void lightBlock(const FrameData& frame, SampleBlock& block);

// The part of what lies behind that a transparent surface lets through.
void findTransmission(const FrameData& frame, const SampleBlock& block, SampleBlock::Values& r,
                      SampleBlock::Values& g, SampleBlock::Values& b);

} // namespace qorin::QORIN_LEVEL
