#include "render/kernels/blocks.h"
#include "render/kernels/face_corners.h"
#include "render/kernels/picture_lookup.h"
#include "scene/texture_projection.h"

namespace qorin::QORIN_LEVEL {

namespace {

constexpr PictureUse Plain{};
constexpr F8 FullSize{};

Vector<F8> normalOf(const SampleBlock& block, int i)
{
    return load(block.normalX + i, block.normalY + i, block.normalZ + i);
}

// The directions on the surface in which the bump map goes to the right and upwards.
struct PictureAxes {
    Vector<F8> right, up;
};

// What is left on the surface of a direction, as long as 1. Of one that stands upright there only rounding is
// left, which is another one whenever the camera moves: so it fades before. `whole` is the square of the
// length that it would have if nothing was lost.
Vector<F8> normaliseRest(const Vector<F8>& rest, F8 whole)
{
    constexpr float Least = 0.05f;
    return rest * (1.0f / sqrt(max(dot(rest, rest), whole * (Least * Least) + 1e-30f)));
}

template <class T>
Vector<F8> alongSurface(const Vector<T>& direction, const Vector<F8>& normal, F8 whole)
{
    return normaliseRest(direction - normal * dot(direction, normal), whole);
}

PictureAxes findProjectedAxes(const SampleBlock& block, const Vector<F8>& normal, int i)
{
    const TextureSpace& space = *block.shape->textureSpace;
    const ProjectionParmizer& projection = *block.shape->look->bumpMap.projection;
    const Vector<float> up = vectorOf(projection.vAxis), seenUp = turned(up, space.toCamera);
    // Flat projections look along an axis, the others outwards from one.
    Vector<F8> outwards = toTextureSpace(space, load(block.x + i, block.y + i, block.z + i));
    if (projection.kind <= 3)
        outwards = {all(projection.kind == 1), all(projection.kind == 2), all(projection.kind == 3)};
    const float whole = dot(seenUp, seenUp);
    return {
        alongSurface(turned(cross(up, outwards), space.toCamera), normal, dot(outwards, outwards) * whole),
        alongSurface(seenUp, normal, all(whole))};
}

PictureAxes findMeshAxes(const SampleBlock& block, const Vector<F8>& normal, int i)
{
    const Vector<F8> right = load(block.tangentX + i, block.tangentY + i, block.tangentZ + i);
    const F8 whole = dot(right, right);
    return {alongSurface(right, normal, whole),
            normaliseRest(load(block.upX + i, block.upY + i, block.upZ + i), whole)};
}

} // namespace

void bendNormals(const FrameData& frame, SampleBlock& block)
{
    const DrawnLook& look = *block.shape->look;
    const DrawnTexture& bumpMap = look.bumpMap;
    if (!frame.options.bumpMapping || bumpMap.picture.levelCount == 0 ||
        !(bumpMap.projection || block.hasTangents))
        return;
    constexpr float Even = 127 / 255.0f;
    for (int i = 0; i < block.laneCount; i += 8) {
        const F8 scale = load(block.bumpScale + i);
        const Texels slopes = readPicture(bumpMap.picture, Plain, blendLevels(bumpMap.picture, scale),
                                          findPlace(block, bumpMap, i));
        // What is seen small looks smoother.
        const F8 depth = min(scale + 0.5f, all(1)) * look.bumpDepth;
        const Vector<F8> normal = normalOf(block, i);
        const PictureAxes axes =
            bumpMap.projection ? findProjectedAxes(block, normal, i) : findMeshAxes(block, normal, i);
        // Bright parts stand out, so the surface looks away from them on the way up.
        store(block.normalX + i, block.normalY + i, block.normalZ + i,
              normalised(normal - axes.right * ((slopes.r - Even) * depth) -
                         axes.up * ((slopes.g - Even) * depth)));
    }
}

void findGrain(const FrameData& frame, SampleBlock& block)
{
    constexpr float Pi = 3.14159265f;
    const DrawnLook& look = *block.shape->look;
    if (!frame.options.specularLighting || !look.hasHighlights || look.anisotropy == 0)
        return;
    const TextureSpace& space = *block.shape->textureSpace;
    const bool followsMesh = block.hasTangents, isMapped = look.anisotropyMap.picture.levelCount > 0;
    F8 sine = all(__builtin_sinf(look.anisotropyOrientation)),
       cosine = all(__builtin_cosf(look.anisotropyOrientation));
    for (int i = 0; i < block.laneCount; i += 8) {
        const Vector<F8> normal = normalOf(block, i);
        Vector<F8> along;
        if (followsMesh) {
            along = load(block.tangentX + i, block.tangentY + i, block.tangentZ + i);
        } else {
            // Around the upright axis of the texture space, as on a turned piece. Lids have no such direction
            // but for rounding, and this gives them one.
            constexpr float OnLids = 0.02f;
            const Vector<F8> inSpace = turned(normal, space.fromCamera);
            along =
                turned(Vector<F8>{-inSpace.y, inSpace.x + abs(inSpace.z) * OnLids, all(0)}, space.toCamera);
        }
        if (isMapped) {
            PictureUse angles;
            angles.showsAngles = true;
            const F8 turn = readPicture(look.anisotropyMap.picture, angles, FullSize,
                                        findPlace(block, look.anisotropyMap, i))
                                .r;
            for (int lane = 0; lane < 8; ++lane) {
                const float angle = look.anisotropyOrientation + Pi * turn[lane];
                sine[lane] = __builtin_sinf(angle);
                cosine[lane] = __builtin_cosf(angle);
            }
        }
        const Vector<F8> across = normaliseRest(cross(normal, along), dot(along, along));
        store(block.grainX + i, block.grainY + i, block.grainZ + i,
              across * cosine + cross(across, normal) * sine);
    }
}

void addReflection(const FrameData& frame, const SampleBlock& block, float factor, SampleBlock::Values& r,
                   SampleBlock::Values& g, SampleBlock::Values& b)
{
    const DrawnLook& look = *block.shape->look;
    if (look.reflectionMap.levelCount == 0)
        return;
    const float strength = factor * look.reflection;
    for (int i = 0; i < block.laneCount; i += 8) {
        const Vector<F8> normal = normalOf(block, i),
                         view = load(block.viewX + i, block.viewY + i, block.viewZ + i);
        const Vector<F8> mirrored = normal * (2.0f * dot(normal, view)) - view;
        const PicturePlace turns = projectPoints(*look.surroundings, turned(mirrored, frame.surroundings));
        // The picture goes once around, and from one pole to the other, which is not that of the next tile.
        const PicturePlace place{turns.u, min(0.5f - 2.0f * turns.v, all(0.9999999f))};
        const Texels texels = readPicture(look.reflectionMap, Plain, FullSize, place);
        const auto add = [&](float* to, F8 texel, float color) {
            store(to + i, load(to + i) + texel * (strength * color));
        };
        add(r, texels.r, look.reflectionColor[0]);
        add(g, texels.g, look.reflectionColor[1]);
        add(b, texels.b, look.reflectionColor[2]);
    }
}

} // namespace qorin::QORIN_LEVEL
