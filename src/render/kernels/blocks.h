// What is done to a block of samples, one after the other.
#pragma once

#include "render/kernels/kernels.h"
#include "render/kernels/tile.h"

namespace qorin::QORIN_LEVEL {

// The plane of a face tells which way it looks. T is float, or F8 for eight faces.
template <class T>
QORIN_INLINE Vector<T> findFlatNormal(const FrameView& view, const TilePlace& tile, T keyX, T keyY, T keyC)
{
    return normalised(Vector<T>{-keyX * view.focalLength, -keyY * view.focalLength,
                                view.isParallel ? T{} - 1.0f : keyX * tile.x + keyY * tile.y - keyC});
}

// Whether the normals at the corners of a face count, and not that of its plane.
QORIN_INLINE bool isSmooth(const FrameData& frame, const PlacedShape& shape)
{
    return shape.mesh->normals && frame.options.smoothShading;
}

// Whether most faces are so small that what is worked out for each of them costs more than for its samples.
QORIN_INLINE bool hasManyFaces(const PlacedShape& shape)
{
    constexpr std::uint32_t FewFaces = 12;
    const MeshArrays& mesh = *shape.mesh;
    return mesh.clusterCount > 1 || mesh.clusters->faceCount > FewFaces;
}

// Where the samples of the block lie in the scene, and how their faces are turned.
void placeBlock(const FrameData& frame, const TilePlace& tile, const FaceRun* runs, SampleBlock& block);

// The same without the way to the eye, and quicker where nearly each sample shows a face of its own.
void placeFineBlock(const FrameData& frame, const TilePlace& tile, const FaceRun* runs, SampleBlock& block);

// What the samples have from the corners of their faces: smooth normals, texture coordinates and tangents.
void findCornerValues(const FrameData& frame, const FaceRun* runs, SampleBlock& block);

// Only what shadows ask: the smooth normals, and where the mesh may throw a shadow on itself.
void findRoundness(const FrameData& frame, const FaceRun* runs, SampleBlock& block);

// The colours of the surface, and what bends its normals.
void colorSurface(const FrameData& frame, SampleBlock& block);

// In the flat look every transparent face covers this part of what lies behind it.
constexpr float FlatOpacity = 0.4f;

// The light that reaches the eye from the surface.
void lightBlock(const FrameData& frame, SampleBlock& block);

// The part of the light that is lost in the fog between eight samples and the eye.
QORIN_INLINE F8 lostInFog(const FrameData& frame, const SampleBlock& block, int first)
{
    return min(frame.fogDensity * load(block.distance + first), all(1));
}

// What gives a surface its relief, and brushed metal its grain.
void bendNormals(const FrameData& frame, SampleBlock& block);
void findGrain(const FrameData& frame, SampleBlock& block);

// Adds what the surface mirrors, so many times as strongly as it says itself.
void addReflection(const FrameData& frame, const SampleBlock& block, float factor, SampleBlock::Values& r,
                   SampleBlock::Values& g, SampleBlock::Values& b);

// The part of what lies behind that a transparent surface lets through.
void findTransmission(const FrameData& frame, const SampleBlock& block, SampleBlock::Values& r,
                      SampleBlock::Values& g, SampleBlock::Values& b);

} // namespace qorin::QORIN_LEVEL
