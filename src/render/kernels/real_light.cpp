#include "render/kernels/real_light.h"

#include "render/kernels/highlights.h"

namespace qorin::QORIN_LEVEL {

namespace {

class LampShader {
public:
    LampShader(const FrameData& frame, SampleBlock& block)
        : frame_(frame),
          lights_(*frame.realLights),
          gloss_(*block.shape->look, frame.options.specularLighting),
          block_(block)
    {
    }

    void add(std::uint32_t number)
    {
        const RealLight& light = lights_.lights[number];
        const bool isKnown = block_.hasShadows && number < lights_.knownSuns;
        if (!isKnown && light.castsShadows && light.softness < 1 && lights_.casters.levelCount > 0)
            return addWithShadows(light);
        const bool isDark = isKnown && block_.shadows >> number & 1;
        for (int i = 0; i < block_.laneCount; i += 8) {
            const F8 share = isDark ? softnessOf(light, areAverted(light, i)) : all(1);
            store(block_.r + i, block_.g + i, block_.b + i,
                  load(block_.r + i, block_.g + i, block_.b + i) + lightOn(light, i) * share);
        }
    }

private:
    I8 areAverted(const RealLight& light, int i) const
    {
        const Vector<F8> way = vectorOf(light.position) - load(block_.x + i, block_.y + i, block_.z + i);
        return dot(load(block_.normalX + i, block_.normalY + i, block_.normalZ + i), way) < 0.0f;
    }

    void addWithShadows(const RealLight& light)
    {
        Visibility brought, visibility;
        SampleSet lit;
        unsigned any = 0;
        for (int i = 0; i < block_.laneCount; i += 8) {
            const Vector<F8> color = lightOn(light, i);
            store(brought.r + i, brought.g + i, brought.b + i, color);
            // As bright as the eye finds it.
            const F8 brightness = 0.33f * color.x + 0.44f * color.y + 0.23f * color.z;
            lit[i / 8] = static_cast<std::uint8_t>(bits(brightness > lights_.leastLight));
            any |= lit[i / 8];
        }
        if (!any)
            return;
        lookAtTime(frame_);
        findShadows(frame_, light, block_, lit, visibility);
        for (int i = 0; i < block_.laneCount; i += 8) {
            store(block_.r + i, load(block_.r + i) + load(brought.r + i) * load(visibility.r + i));
            store(block_.g + i, load(block_.g + i) + load(brought.g + i) * load(visibility.g + i));
            store(block_.b + i, load(block_.b + i) + load(brought.b + i) * load(visibility.b + i));
        }
    }

    // What the light brings to eight samples when nothing stands in its way, as colours.
    Vector<F8> lightOn(const RealLight& light, int i) const
    {
        const Vector<F8> way = vectorOf(light.position) - load(block_.x + i, block_.y + i, block_.z + i);
        const F8 distance = sqrt(max(dot(way, way), all(1e-30f)));
        const Vector<F8> direction = way * (1.0f / distance);
        const F8 left = min((light.range - distance) * light.inverseFade, all(1));
        F8 share = left > 0.0f ? (light.quadratic * left + light.linear) * left + light.constant : all(0);
        if (light.isSpot)
            share *= coneShare(lights_, light, direction);

        const Vector<F8> normal = load(block_.normalX + i, block_.normalY + i, block_.normalZ + i);
        const F8 facing = dot(normal, direction);
        const F8 diffuse = max(facing, all(0)) * share;
        const F8 highlight =
            gloss_.hasHighlights ? highlightAt(block_, i, normal, direction, facing) * share : all(0);
        return {gloss_.answer(load(block_.surfaceR + i), 0, diffuse, highlight) * light.color[0],
                gloss_.answer(load(block_.surfaceG + i), 1, diffuse, highlight) * light.color[1],
                gloss_.answer(load(block_.surfaceB + i), 2, diffuse, highlight) * light.color[2]};
    }

    const FrameData& frame_;
    const RealLights& lights_;
    const Gloss gloss_;
    SampleBlock& block_;
};

struct Extent {
    float low, high;

    Extent(const SampleBlock::Values& values, int count)
    {
        F8 lowest = load(values), highest = lowest;
        for (int i = 8; i < count; i += 8) {
            lowest = min(lowest, load(values + i));
            highest = max(highest, load(values + i));
        }
        low = smallest(lowest);
        high = largest(highest);
    }

    F8 distanceTo(F8 places) const { return max(max(low - places, places - high), all(0)); }
};

} // namespace

void addRealLights(const FrameData& frame, SampleBlock& block)
{
    const RealLights& lights = *frame.realLights;
    LampShader shader(frame, block);
    const Extent x(block.x, block.laneCount), y(block.y, block.laneCount), z(block.z, block.laneCount);
    constexpr std::uint32_t LightsPerLook = 256;
    for (std::uint32_t first = 0; first < lights.count; first += 8) {
        if (first % LightsPerLook == LightsPerLook - 8)
            lookAtTime(frame);
        const Vector<F8> way{x.distanceTo(load(lights.x + first)), y.distanceTo(load(lights.y + first)),
                             z.distanceTo(load(lights.z + first))};
        for (unsigned near = bits(dot(way, way) <= load(lights.squaredRange + first)); near; near &= near - 1)
            shader.add(first + static_cast<unsigned>(__builtin_ctz(near)));
    }
}

} // namespace qorin::QORIN_LEVEL
