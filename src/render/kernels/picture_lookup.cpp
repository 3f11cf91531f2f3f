#include "render/kernels/picture_lookup.h"

#include "scene/texture_projection.h"

namespace qorin::QORIN_LEVEL {

namespace {

struct FoundLevels {
    const DrawnPicture::Level* levels[8];
    F8 width, height;
};

FoundLevels findLevels(const DrawnPicture& picture, I8 numbers)
{
    FoundLevels lanes;
    for (int lane = 0; lane < 8; ++lane) {
        const DrawnPicture::Level* const level = picture.levels + numbers[lane];
        lanes.levels[lane] = level;
        lanes.width[lane] = static_cast<float>(level->width);
        lanes.height[lane] = static_cast<float>(level->height);
    }
    return lanes;
}

// The part behind the point. Too large for one, or no number: 0.
F8 fraction(F8 values)
{
    const F8 part = values - floor(values);
    return ((part >= 0.0f) & (part <= 1.0f)) ? part : all(0);
}

F8 channelOf(I8 texels, int shift) { return toFloats((texels >> shift) & 255); }

// Texels with their neighbours to the right and above.
struct TexelLanes {
    I8 texel[2][2]; // by row and column; blue is the lowest byte
    F8 right, up;   // how far the place lies towards the neighbours
    bool showsAngles;

    F8 blend(F8 from, F8 to, F8 part) const
    {
        const F8 change = to - from;
        return from + (showsAngles ? abs(change) < 128.0f ? change : all(0) : change) * part;
    }
    F8 channel(int shift) const
    {
        const auto row = [&](int number) {
            return blend(channelOf(texel[number][0], shift), channelOf(texel[number][1], shift), right);
        };
        return blend(row(0), row(1), up) * (1 / 255.0f);
    }
};

Texels readLevels(const DrawnPicture& picture, const PictureUse& use, I8 numbers, const PicturePlace& place)
{
    const FoundLevels levels = findLevels(picture, numbers);
    // Interpolated pictures go from the middle of the first texel to that of the last one.
    const float border = use.isInterpolated ? 1 : 0;
    const F8 width = levels.width - border, height = levels.height - border;
    F8 x, y;
    I8 isInside = allInts(-1);
    if (use.isTiled) {
        x = fraction(place.u) * width;
        y = fraction(place.v) * height;
    } else {
        x = place.u * width;
        y = place.v * height;
        if (!(use.isClampedToEdge && use.isInterpolated))
            isInside = (x >= 0.0f) & (x < width) & (y >= 0.0f) & (y < height);
        x = min(max(x, all(0)), width);
        y = min(max(y, all(0)), height);
    }

    const I8 column = truncate(x), row = truncate(y);
    TexelLanes texels{{}, x - toFloats(column), y - toFloats(row), use.showsAngles};
    for (int lane = 0; lane < 8; ++lane) {
        const DrawnPicture::Level& level = *levels.levels[lane];
        const std::uint8_t* const below =
            level.pixels + level.stride * row[lane] + std::ptrdiff_t{3} * column[lane];
        const auto read = [](const std::uint8_t* from, std::int32_t& texel, std::int32_t& next) {
            std::uint64_t bytes;
            std::memcpy(&bytes, from, sizeof bytes);
            texel = static_cast<std::int32_t>(bytes);
            next = static_cast<std::int32_t>(bytes >> 24);
        };
        std::int32_t found[2][2];
        read(below, found[0][0], found[0][1]);
        read(use.isInterpolated ? below + level.stride : below, found[1][0], found[1][1]);
        for (int i = 0; i < 4; ++i)
            texels.texel[i / 2][i % 2][lane] = found[i / 2][i % 2];
    }
    if (!use.isInterpolated) {
        constexpr float Whole = 1 / 255.0f;
        return {channelOf(texels.texel[0][0], 16) * Whole, channelOf(texels.texel[0][0], 8) * Whole,
                channelOf(texels.texel[0][0], 0) * Whole, isInside};
    }
    return {texels.channel(16), texels.channel(8), texels.channel(0), isInside};
}

} // namespace

PicturePlace projectPoints(const ProjectionParmizer& projection, const Vector<F8>& points)
{
    PointLanes lanes;
    std::memcpy(&lanes.x, &points.x, sizeof lanes.x);
    std::memcpy(&lanes.y, &points.y, sizeof lanes.y);
    std::memcpy(&lanes.z, &points.z, sizeof lanes.z);
    const PlaneLanes projected = projection.project(lanes);
    PicturePlace place;
    std::memcpy(&place.u, &projected.x, sizeof place.u);
    std::memcpy(&place.v, &projected.y, sizeof place.v);
    return place;
}

PicturePlace findPlace(const SampleBlock& block, const DrawnTexture& texture, int firstSample)
{
    if (!texture.projection)
        return placeOnMesh(texture, load(block.u + firstSample), load(block.v + firstSample));
    const PicturePlace place = projectPoints(*texture.projection, placeInTexture(block, firstSample));
    // Tiles begin at the origin of the texture space, and a single picture has its middle there.
    const float middle = texture.isTiled ? 0 : 0.5f;
    return {place.u * texture.inverseScales[0] + middle, place.v * texture.inverseScales[1] + middle};
}

Texels readPicture(const DrawnPicture& picture, const PictureUse& use, F8 levels, const PicturePlace& place)
{
    const I8 numbers = truncate(levels);
    const F8 next = levels - toFloats(numbers);
    Texels texels = readLevels(picture, use, numbers, place);
    if (const I8 areBlended = next > 0.0f; bits(areBlended)) {
        const Texels smaller = readLevels(picture, use, areBlended ? numbers + 1 : numbers, place);
        texels.r += (smaller.r - texels.r) * next;
        texels.g += (smaller.g - texels.g) * next;
        texels.b += (smaller.b - texels.b) * next;
    }
    return texels;
}

Vector<F8> readTexture(const DrawnLook& look, F8 levels, const PicturePlace& place)
{
    const DrawnTexture& texture = look.texture;
    const Texels texels = readPicture(
        texture.picture, {texture.isInterpolated, texture.isTiled, texture.isClampedToEdge}, levels, place);
    const float amount = look.textureAmount;
    const auto blend = [&](F8 texel, float color) {
        return texels.isInside ? color * (1 - amount) + texel * amount : all(color);
    };
    const float(&own)[3] = look.diffuseColor;
    return {blend(texels.r, own[0]), blend(texels.g, own[1]), blend(texels.b, own[2])};
}

} // namespace qorin::QORIN_LEVEL
