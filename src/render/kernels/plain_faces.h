// How plain faces are coloured. It has to give what the general way gives, only that it counts in faces and
// not in samples.
#pragma once

#include "render/kernels/blocks.h"
#include "render/kernels/highlights.h"
#include "render/plain_face.h"

namespace qorin::QORIN_LEVEL {

QORIN_INLINE bool showsPicture(const FrameData& frame, const PlacedShape& shape)
{
    return shape.look->texture.picture.levelCount > 0 && shape.mesh->texCoords &&
           frame.options.shading != Shading::Flat;
}

// How the surface of a shape answers to light that comes evenly, straight, and as a highlight.
struct PlainSurface {
    PlainSurface() = default;
    PlainSurface(const FrameData& frame, const PlacedShape& shape);

    // Whether it may be coloured this way, as far as the shape can tell.
    bool isPlain = false;

    float color[3];       // of the surface
    float evenLight;      // times that
    float own[3];         // added to it
    float diffuse;        // for light of strength 1
    float shineOfSurface; // the highlight that has the colour of the surface, and the others
    float shine[3];
    float factor[3], added[3];        // of the selection, in the end
    const HighlightTable* highlights; // null without any
};

// Of all lights together.
QORIN_INLINE float strengthOf(const WorkLights& lights)
{
    float strength = 0;
    for (int i = 0; i < lights.count; ++i)
        strength += lights.strengths[i];
    return strength;
}

// How much light eight samples get, straight and as a highlight. `view` points to the eye.
struct FaceLight {
    F8 straight, shine;
};
QORIN_INLINE FaceLight lightAt(const WorkLights& lights, const HighlightTable* highlights,
                               const Vector<F8>& normal, const Vector<F8>& view)
{
    FaceLight light{};
    for (int i = 0; i < lights.count; ++i) {
        const float(&from)[3] = lights.directions[i];
        const Vector<F8> direction{all(from[0]), all(from[1]), all(from[2])};
        const F8 facing = dot(normal, direction);
        light.straight += max(facing, all(0)) * lights.strengths[i];
        if (!highlights)
            continue;
        const Vector<F8> middle = view + direction;
        const F8 cosine = dot(normal, middle) / sqrt(max(dot(middle, middle), all(1e-20f)));
        const F8 shown = cosine + fadeBehind(facing);
        if (bits(shown > highlights->start))
            light.shine += readHighlight(*highlights, shown) * lights.strengths[i];
    }
    return light;
}

// From samples at these places to the eye. Only parallel views need to know the key.
QORIN_INLINE Vector<F8> viewFrom(const FrameView& view, F8 x, F8 y, F8 key)
{
    return normalised(Vector<F8>{-x, -y, view.isParallel ? key : all(-view.focalLength)});
}

PlainFace describeFace(const FrameData& frame, const TilePlace& tile, const FaceRun& run);
PlainFace describeBackground(const FrameData& frame);

} // namespace qorin::QORIN_LEVEL
