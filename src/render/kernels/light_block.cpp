#include "render/kernels/blocks.h"
#include "render/kernels/highlights.h"
#include "render/kernels/real_light.h"

namespace qorin::QORIN_LEVEL {

namespace {

struct Channel {
    float *surface, *light;
};
struct Channels {
    Channel items[3];
    explicit Channels(SampleBlock& block)
        : items{{block.surfaceR, block.r}, {block.surfaceG, block.g}, {block.surfaceB, block.b}}
    {
    }
};

// One colour for each face, so that shapes can be told apart.
void lightFlat(const WorkLights& lights, SampleBlock& block)
{
    const Channels channels(block);
    for (int i = 0; i < block.laneCount; i += 8) {
        const Vector<F8> normal = load(block.normalX + i, block.normalY + i, block.normalZ + i);
        F8 light = all(lights.ambient);
        for (int number = 0; number < lights.count; ++number)
            light += max(dot(normal, vectorOf(lights.vectors[number])), all(0));
        for (int channel = 0; channel < 3; ++channel)
            store(channels.items[channel].light + i, light * block.shape->look->flatColor[channel]);
    }
}

void lightEvenly(const float (&ambient)[3], SampleBlock& block)
{
    const Channels channels(block);
    for (int channel = 0; channel < 3; ++channel) {
        const EvenLight light(*block.shape->look, ambient[channel], channel);
        const auto [surface, result] = channels.items[channel];
        for (int i = 0; i < block.laneCount; i += 8)
            store(result + i, load(surface + i) * light.ofSurface + light.own);
    }
}

void addWorkLights(const WorkLights& lights, bool withHighlights, SampleBlock& block)
{
    const Channels channels(block);
    const Gloss gloss(*block.shape->look, withHighlights);
    for (int i = 0; i < block.laneCount; i += 8) {
        const Vector<F8> normal = load(block.normalX + i, block.normalY + i, block.normalZ + i);
        F8 light{}, highlight{};
        for (int number = 0; number < lights.count; ++number) {
            const float(&from)[3] = lights.directions[number];
            const Vector<F8> direction{all(from[0]), all(from[1]), all(from[2])};
            const F8 facing = dot(normal, direction);
            light += max(facing, all(0)) * lights.strengths[number];
            if (gloss.hasHighlights)
                highlight += highlightAt(block, i, normal, direction, facing) * lights.strengths[number];
        }
        for (int channel = 0; channel < 3; ++channel) {
            const auto [surface, result] = channels.items[channel];
            store(result + i, load(result + i) + gloss.answer(load(surface + i), channel, light, highlight));
        }
    }
}

void mirror(const FrameData& frame, float share, SampleBlock& block)
{
    if (frame.options.reflections && block.shape->look->reflection >= 0.001f)
        addReflection(frame, block, share, block.r, block.g, block.b);
}

// What is selected is seen as through coloured glass that shines a little itself.
void tint(const SelectionTint& selection, SampleBlock& block)
{
    const Channels channels(block);
    for (int channel = 0; channel < 3; ++channel) {
        const float color = selection.color[channel], added = color * selection.amount,
                    factor = color - added;
        float* const light = channels.items[channel].light;
        for (int i = 0; i < block.laneCount; i += 8)
            store(light + i, load(light + i) * factor + added);
    }
}

void dim(float share, SampleBlock& block)
{
    const Channels channels(block);
    for (const Channel& channel : channels.items)
        for (int i = 0; i < block.laneCount; i += 8)
            store(channel.light + i, load(channel.light + i) * share);
}

// A transparent surface only loses its light: the fog in front of it is that of what lies behind.
void addFog(const FrameData& frame, SampleBlock& block)
{
    const Channels channels(block);
    for (int i = 0; i < block.laneCount; i += 8) {
        const F8 lost = lostInFog(frame, block, i);
        for (int channel = 0; channel < 3; ++channel) {
            float* const light = channels.items[channel].light + i;
            const float fog = block.shape->isTransparent ? 0 : frame.realLights->fogColor[channel];
            store(light, load(light) + (fog - load(light)) * lost);
        }
    }
}

} // namespace

void lightBlock(const FrameData& frame, SampleBlock& block)
{
    if (frame.hasFlatColors) {
        lightFlat(frame.workLights, block);
    } else if (frame.realLights) {
        lightEvenly(frame.realLights->ambient, block);
        mirror(frame, frame.realLights->reflections, block);
        addRealLights(frame, block);
    } else {
        const float ambient = frame.workLights.ambient;
        lightEvenly({ambient, ambient, ambient}, block);
        mirror(frame, frame.workLights.reflections, block);
        addWorkLights(frame.workLights, frame.options.specularLighting, block);
    }
    if (block.shape->isHighlighted)
        tint(frame.selection, block);
    if (frame.hasFlatColors && block.shape->isTransparent)
        dim(FlatOpacity, block); // with the colour of the selection, or that would hide what is behind
    if (frame.realLights && frame.fogDensity > 0)
        addFog(frame, block);
}

} // namespace qorin::QORIN_LEVEL
