// Samples that are shaded together: up to 192 that show one shape, opaque or through the same layer of glass.
//
// Stages fill it one after the other, always in whole groups of eight. The lanes behind the last sample
// repeat it, so nobody has to leave them out, and nobody looks at their results.
#pragma once

#include "render/frame_records.h"

namespace qorin {

struct SampleBlock {
    static constexpr int Most = 192;
    using Values = float[Most + 8]; // a group may begin at any sample

    int count = 0, laneCount = 0; // the latter rounded up to a multiple of eight
    const PlacedShape* shape = nullptr;

    // Whether it is known which of the first suns do not reach the samples, as in FaceRun::shadows.
    bool hasShadows = false;
    std::uint8_t shadows = 0;

    std::int32_t faces[Most];        // which face of the tile each sample shows
    alignas(32) Values tileX, tileY; // where it lies in the tile

    // In the camera's space: x to the right, y up, z away from the eye.
    alignas(32) Values x, y, z;
    alignas(32) Values normalX, normalY, normalZ; // of length 1, towards the eye
    alignas(32) Values viewX, viewY, viewZ;       // towards the eye, of length 1
    alignas(32) Values distance;                  // from the eye

    // Where there are shadows: a bit for each sample that other faces of its mesh may hide from a light that
    // it looks to, by group of eight. Smoothed meshes have for these the way to the round surface that their
    // faces stand for.
    std::uint8_t isInHollow[Most / 8];
    bool isCurved = false; // any of the faces, in a hollow or not
    alignas(32) Values roundX, roundY, roundZ;

    // How the picture of the mesh lies, and the directions in which u and v grow, where the look needs them.
    alignas(32) Values u, v;
    alignas(32) Values tangentX, tangentY, tangentZ;
    alignas(32) Values upX, upY, upZ;
    bool hasTangents = false;

    // Which level of the texture is seen, and how large the texels of the bump map: see face_corners.h.
    alignas(32) Values textureLevel, bumpScale;

    // The colour of the surface before there is light, and the direction of its grain.
    alignas(32) Values surfaceR, surfaceG, surfaceB;
    alignas(32) Values grainX, grainY, grainZ;

    // What comes to the eye.
    alignas(32) Values r, g, b;
};

} // namespace qorin
