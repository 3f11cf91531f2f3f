// How plain faces are coloured. It has to give what the general way gives, only that it counts in faces and
// not in samples.
#pragma once

#include "render/kernels/blocks.h"
#include "render/kernels/highlights.h"
#include "render/kernels/real_light.h"
#include "render/plain_face.h"

namespace qorin::QORIN_LEVEL {

QORIN_INLINE bool showsPicture(const FrameData& frame, const PlacedShape& shape)
{
    return shape.look->texture.picture.levelCount > 0 && shape.mesh->texCoords && !frame.hasFlatColors;
}

// How the surface of a shape answers to light that comes evenly, straight, and as a highlight.
struct PlainSurface {
    PlainSurface() = default;
    // The shadows are those of a FaceRun.
    PlainSurface(const FrameData& frame, const PlacedShape& shape, unsigned shadows);

    // Whether it may be coloured this way, as far as the shape can tell.
    bool isPlain = false;

    float color[3];       // of the surface
    float evenLight[3];   // times that
    float own[3];         // added to it
    float diffuse;        // for light of strength 1
    float shineOfSurface; // the highlight that has the colour of the surface, and the others
    float shine[3];
    float factor[3], added[3];        // of the selection, in the end
    const HighlightTable* highlights; // null without any
};

// How much light eight samples get in each channel, straight and as a highlight.
struct FaceLight {
    Vector<F8> straight, shine;
};

QORIN_INLINE F8 highlightAt(const HighlightTable& table, const Vector<F8>& normal, const Vector<F8>& view,
                            const Vector<F8>& light, F8 facing)
{
    const Vector<F8> middle = view + light;
    const F8 cosine = dot(normal, middle) / sqrt(max(dot(middle, middle), all(1e-20f)));
    const F8 shown = cosine + fadeBehind(facing);
    return bits(shown > table.start) ? readHighlight(table, shown) : F8{};
}

// In the quick looks. `view` points to the eye.
QORIN_INLINE FaceLight lightAt(const WorkLights& lights, const HighlightTable* highlights,
                               const Vector<F8>& normal, const Vector<F8>& view)
{
    F8 straight{}, shine{};
    for (int i = 0; i < lights.count; ++i) {
        const float(&from)[3] = lights.directions[i];
        const Vector<F8> direction{all(from[0]), all(from[1]), all(from[2])};
        const F8 facing = dot(normal, direction);
        straight += max(facing, all(0)) * lights.strengths[i];
        if (highlights)
            shine += highlightAt(*highlights, normal, view, direction, facing) * lights.strengths[i];
    }
    return {{straight, straight, straight}, {shine, shine, shine}};
}

// From samples at these places to the eye. Only parallel views need to know the key.
QORIN_INLINE Vector<F8> viewFrom(const FrameView& view, F8 x, F8 y, F8 key)
{
    return normalised(Vector<F8>{-x, -y, view.isParallel ? key : all(-view.focalLength)});
}

// The same samples in the camera's space.
QORIN_INLINE Vector<F8> placeInScene(const FrameView& view, F8 x, F8 y, F8 key)
{
    const F8 z = view.isParallel ? -key : 1.0f / key,
             across = view.isParallel ? all(1) : z * (1 / view.focalLength);
    return {x * across, y * across, z};
}

// Whether any light of a sun, which has this number, comes to a face that lies in these shadows.
QORIN_INLINE bool reaches(const RealLight& sun, std::uint32_t number, unsigned shadows)
{
    return !(shadows >> number & 1) || sun.softness > 0;
}

// From the suns, a bit of `shadows` for each that does not reach the samples.
QORIN_INLINE FaceLight sunlightAt(const FrameData& frame, unsigned shadows, const HighlightTable* highlights,
                                  const Vector<F8>& normal, F8 x, F8 y, F8 key)
{
    const RealLights& lights = *frame.realLights;
    const Vector<F8> place = placeInScene(frame.view, x, y, key);
    FaceLight light{};
    for (std::uint32_t i = 0; i < lights.count; ++i) {
        const RealLight& sun = lights.lights[i];
        if (!reaches(sun, i, shadows))
            continue;
        const Vector<F8> direction = normalised(vectorOf(sun.position) - place);
        const F8 facing = dot(normal, direction);
        F8 share = coneShare(lights, sun, direction);
        if (shadows >> i & 1)
            share *= softnessOf(sun, facing < 0.0f);
        const Vector<float> color = vectorOf(sun.color);
        const F8 straight = max(facing, all(0)) * share;
        light.straight = light.straight + color * straight;
        if (highlights)
            light.shine =
                light.shine + color * (highlightAt(*highlights, normal, viewFrom(frame.view, x, y, key),
                                                   direction, facing) *
                                       share);
    }
    return light;
}

// Of all lights together, in the channel that has the most.
float strengthOf(const FrameData& frame);

// Places in a square that tell what lies between: its corners, and some more to see whether that is true. The
// fifth is the middle.
constexpr F8 SquareX{0, 1, 0, 1, 0.5f, 0.5f, 0, 0.75f}, SquareY{0, 0, 1, 1, 0.5f, 0, 0.5f, 0.75f};

// How far the values there are from what the corners tell.
QORIN_INLINE F8 findBend(F8 values)
{
    const F8 low = values[0] + SquareX * (values[1] - values[0]),
             high = values[2] + SquareX * (values[3] - values[2]);
    return abs(values - (low + SquareY * (high - low)));
}

// What eight places of a face show, as ShownChannel has it.
struct ShownLight {
    F8 own[3], ofTexel[3];
};
QORIN_INLINE ShownLight showAt(const FrameData& frame, const TilePlace& tile, const FaceRun& run,
                               const PlainFace& face, F8 x, F8 y)
{
    ShownLight shown;
    for (int i = 0; i < 3; ++i) {
        shown.own[i] = all(face.channels[i].own);
        shown.ofTexel[i] = all(face.channels[i].ofTexel);
    }
    const auto add = [&](const Vector<F8>& light, const ShownChannel(&answers)[3]) {
        const F8 channels[3]{light.x, light.y, light.z};
        for (int i = 0; i < 3; ++i) {
            shown.own[i] += channels[i] * answers[i].own;
            shown.ofTexel[i] += channels[i] * answers[i].ofTexel;
        }
    };
    const Vector<F8> normal{all(face.normal[0]), all(face.normal[1]), all(face.normal[2])};
    const HighlightTable* const highlights = face.mayShine ? &run.shape->look->highlights : nullptr;
    const F8 key = keyAt(run, x, y), inPictureX = x + tile.x, inPictureY = y + tile.y;
    if (frame.realLights) {
        const FaceLight light =
            sunlightAt(frame, run.shadows, highlights, normal, inPictureX, inPictureY, key);
        add(light.straight, face.ofStraight);
        if (highlights)
            add(light.shine, face.ofShine);
    } else {
        add(lightAt(frame.workLights, highlights, normal, viewFrom(frame.view, inPictureX, inPictureY, key))
                .shine,
            face.ofShine);
    }
    return shown;
}

// How the light changes in a square, which then has its corners. Without any change, it is nowhere more than
// the light that is the same everywhere.
LightChange findChange(const FrameData& frame, const TilePlace& tile, const FaceRun& run,
                       const PlainFace& face, SquareLight& square);

PlainFace describeFace(const FrameData& frame, const TilePlace& tile, const FaceRun& run);
PlainFace describeBackground(const FrameData& frame);

} // namespace qorin::QORIN_LEVEL
