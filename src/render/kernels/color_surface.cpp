#include "render/kernels/blocks.h"
#include "render/kernels/picture_lookup.h"

namespace qorin::QORIN_LEVEL {

namespace {

void showPicture(SampleBlock& block)
{
    const DrawnLook& look = *block.shape->look;
    for (int i = 0; i < block.laneCount; i += 8)
        store(block.surfaceR + i, block.surfaceG + i, block.surfaceB + i,
              readTexture(look, load(block.textureLevel + i), findPlace(block, look.texture, i)));
}

bool computeColors(const FrameData& frame, SampleBlock& block)
{
    lookAtTime(frame);
    alignas(32) SampleBlock::Values x, y, z;
    for (int i = 0; i < block.laneCount; i += 8)
        store(x + i, y + i, z + i, placeInTexture(block, i));
    return block.shape->look->computeColors(x, y, z, block.laneCount, block.surfaceR, block.surfaceG,
                                            block.surfaceB);
}

void showOwnColor(SampleBlock& block)
{
    const float(&color)[3] = block.shape->look->diffuseColor;
    for (int i = 0; i < block.laneCount; i += 8) {
        store(block.surfaceR + i, all(color[0]));
        store(block.surfaceG + i, all(color[1]));
        store(block.surfaceB + i, all(color[2]));
    }
}

} // namespace

void colorSurface(const FrameData& frame, SampleBlock& block)
{
    const DrawnLook& look = *block.shape->look;
    if (look.texture.picture.levelCount > 0)
        showPicture(block);
    else if (!look.solidTexture || !computeColors(frame, block))
        showOwnColor(block);
    bendNormals(frame, block);
    findGrain(frame, block);
}

void findTransmission(const FrameData& frame, const SampleBlock& block, SampleBlock::Values& r,
                      SampleBlock::Values& g, SampleBlock::Values& b)
{
    if (frame.hasFlatColors) {
        for (int i = 0; i < block.laneCount; i += 8)
            store(r + i, g + i, b + i, {all(1 - FlatOpacity), all(1 - FlatOpacity), all(1 - FlatOpacity)});
        return;
    }
    const DrawnLook& look = *block.shape->look;
    const float atEdges = look.transparency * look.edgesTransparency, more = look.transparency - atEdges;
    for (int i = 0; i < block.laneCount; i += 8) {
        const F8 slope = 1.0f - abs(dot(load(block.normalX + i, block.normalY + i, block.normalZ + i),
                                        load(block.viewX + i, block.viewY + i, block.viewZ + i)));
        const F8 share = atEdges + more * (1.0f - slope * slope);
        // A surface that fades in the fog no longer colours what is behind it, which fades by itself.
        const F8 fog = lostInFog(frame, block, i);
        const auto through = [&](const float* surface) {
            return load(surface + i) * share * (1.0f - fog) + fog;
        };
        store(r + i, through(block.surfaceR));
        store(g + i, through(block.surfaceG));
        store(b + i, through(block.surfaceB));
    }
}

} // namespace qorin::QORIN_LEVEL
