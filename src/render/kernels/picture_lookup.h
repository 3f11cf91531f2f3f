// Reads pictures for eight samples at once. A place on a picture goes from 0 to 1, to the right and upwards.
#pragma once

#include "render/kernels/vectors.h"
#include "render/sample_block.h"

namespace qorin::QORIN_LEVEL {

struct PicturePlace {
    F8 u, v;
};

struct Texels {
    F8 r, g, b;  // 0 to 1
    I8 isInside; // elsewhere the picture has no colour
};

// Where a projection puts points of the texture space. Before scales and offsets, and around the origin.
PicturePlace projectPoints(const ProjectionParmizer& projection, const Vector<F8>& points);

// From the camera's space to that of the texture.
QORIN_INLINE Vector<F8> toTextureSpace(const TextureSpace& space, const Vector<F8>& point)
{
    return turned(point, space.fromCamera) + vectorOf(space.origin);
}

// Where a sample gets its pattern from, in the texture's space: a little below the surface. A face often lies
// just where one tile or stripe ends and the next one begins, and rounding would show dots of both.
QORIN_INLINE Vector<F8> placeInTexture(const SampleBlock& block, int firstSample)
{
    const Vector<F8> point = load(block.x + firstSample, block.y + firstSample, block.z + firstSample),
                     normal = load(block.normalX + firstSample, block.normalY + firstSample,
                                   block.normalZ + firstSample);
    const F8 depth = (abs(point.x) + abs(point.y) + abs(point.z)) * 1e-5f;
    return toTextureSpace(*block.shape->textureSpace, point - normal * depth);
}

// Where the picture has a place of the mesh, and where it has eight samples.
QORIN_INLINE PicturePlace placeOnMesh(const DrawnTexture& texture, F8 u, F8 v)
{
    return {(u - texture.offsets[0]) * texture.inverseScales[0],
            (v - texture.offsets[1]) * texture.inverseScales[1]};
}
PicturePlace findPlace(const SampleBlock& block, const DrawnTexture& texture, int firstSample);

// What lies beyond the picture, and how the places between the middles of its texels are filled.
struct PictureUse {
    bool isInterpolated = true, isTiled = true, isClampedToEdge = false;
    // From the highest angle they go on with the lowest, and there is nothing between.
    bool showsAngles = false;
};

// `levels` are those of the picture, or lie between two that are blended: see blendLevels.
Texels readPicture(const DrawnPicture& picture, const PictureUse& use, F8 levels, const PicturePlace& place);

// The colours of a surface with a texture.
Vector<F8> readTexture(const DrawnLook& look, F8 levels, const PicturePlace& place);

} // namespace qorin::QORIN_LEVEL
