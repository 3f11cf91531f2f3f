// The highlights that a surface shows: what it throws back of a light like a dull mirror.
#pragma once

#include "render/frame_data.h"
#include "render/kernels/vectors.h"
#include "render/sample_block.h"

namespace qorin::QORIN_LEVEL {

QORIN_INLINE F8 readHighlight(const HighlightTable& table, F8 cosine)
{
    const F8 place = clamp((cosine - table.start) * table.inverseStep, 0, HighlightTable::Count - 1);
    const I8 entry = truncate(place);
    const F8 low = gather(table.values, entry), high = gather(table.values + 1, entry);
    return low + (place - toFloats(entry)) * (high - low);
}

// Without this a wide highlight would reach round to where the light does not. `facing` is the cosine between
// the light and the surface.
constexpr float FadeBehind = 1.2f;
template <class T>
QORIN_INLINE T fadeBehind(T facing)
{
    return min(FadeBehind * facing, T{});
}

// What looks away from a light gets none, but that a highlight may reach round the edge: above this cosine
// between both.
QORIN_INLINE float leastFacing(const FrameData& frame, const DrawnLook& look)
{
    return look.hasHighlights && frame.options.specularLighting ? (look.highlights.start - 1) / FadeBehind
                                                                : 0;
}

// Light from a direction (of length 1) on eight samples: how strong their highlight is. Only for looks that
// have highlights.
QORIN_INLINE F8 highlightAt(const SampleBlock& block, int first, const Vector<F8>& normal,
                            const Vector<F8>& light, F8 facing)
{
    const DrawnLook& look = *block.shape->look;
    const Vector<F8> middle = load(block.viewX + first, block.viewY + first, block.viewZ + first) + light;
    const F8 size = sqrt(max(dot(middle, middle), all(1e-20f)));
    F8 cosine = dot(normal, middle) / size;
    if (look.anisotropy > 0) {
        const Vector<F8> grain{load(block.grainX + first), load(block.grainY + first),
                               load(block.grainZ + first)};
        const F8 along = dot(grain, middle) / size;
        cosine -= look.anisotropyExponent * (along * along);
    } else {
        cosine += fadeBehind(facing);
    }
    return readHighlight(look.highlights, cosine);
}

// What a surface shows in one channel wherever the lights are: so many times its own colour, and something
// of its own.
struct EvenLight {
    float ofSurface, own;

    EvenLight(const DrawnLook& look, float ambient, int channel)
    {
        const bool hasOwnColor = look.hasAmbientColor && look.texture.picture.levelCount == 0;
        const float light = ambient * look.ambient;
        ofSurface = look.emissive + (hasOwnColor ? 0 : light);
        own = hasOwnColor ? light * look.ambientColor[channel] : 0;
    }
};

// How a surface answers to light: with its own colour, and in its highlights with white or a colour of
// theirs.
struct Gloss {
    bool hasHighlights;
    float diffuse, ofSurface, color[3];

    Gloss(const DrawnLook& look, bool withHighlights)
        : hasHighlights(withHighlights && look.hasHighlights),
          diffuse(look.diffuse)
    {
        const float tinted = look.specular * look.faceColorBias, white = look.specular - tinted;
        ofSurface = look.hasSpecularColor ? 0 : tinted;
        for (int channel = 0; channel < 3; ++channel)
            color[channel] = white + (look.hasSpecularColor ? tinted * look.specularColor[channel] : 0);
    }

    F8 answer(F8 surface, int channel, F8 light, F8 highlight) const
    {
        return surface * (diffuse * light + ofSurface * highlight) + color[channel] * highlight;
    }
};

} // namespace qorin::QORIN_LEVEL
