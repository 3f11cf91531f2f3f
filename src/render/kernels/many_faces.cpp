#include "render/kernels/many_faces.h"

#include "render/kernels/face_corners.h"
#include "render/kernels/pixels.h"

namespace qorin::QORIN_LEVEL {

namespace {

// Four numbers for each of eight lanes. `find` says where.
template <class Find>
QORIN_INLINE Columns findColumns(const Find& find)
{
    const float* numbers[8];
    for (int lane = 0; lane < 8; ++lane)
        numbers[lane] = find(lane);
    return toColumns(numbers);
}

// Of what a mesh has for each face, the four numbers from the given one on.
template <class T>
QORIN_INLINE Columns readColumns(const T* records, const FaceRun* const (&runs)[8], int first)
{
    return findColumns(
        [&](int lane) { return reinterpret_cast<const float*>(records + runs[lane]->face) + first; });
}

} // namespace

// Eight samples, and what the planes of their faces say there.
struct ManyFaces::Lanes {
    const FaceRun* runs[8];
    F8 x, y; // in the picture, from its middle
    F8 key;
    Vector<F8> flatNormal;
    Columns form;  // the last four numbers
    F8 weights[4]; // how much each corner counts, times what is the same for all

    Lanes(const FaceRun* all, I8 numbers, F8 tileX, F8 tileY, const FrameView& view, const TilePlace& tile)
        : x(tileX + tile.x),
          y(tileY + tile.y)
    {
        for (int lane = 0; lane < 8; ++lane)
            runs[lane] = apart(all + numbers[lane]);
        const Columns plane = findColumns([&](int lane) { return &runs[lane]->keyX; });
        key = plane.x * tileX + (plane.y * tileY + plane.z);
        flatNormal = findFlatNormal(view, tile, plane.x, plane.y, plane.z);
    }

    // A corner counts by the distances from the sides that do not meet there, and by the area that it spans
    // with its neighbours.
    void weighCorners(const MeshArrays& mesh, F8 tileX, F8 tileY)
    {
        form = readColumns(mesh.forms, runs, 8);
        const Columns edgeX = findColumns([&](int lane) { return runs[lane]->edgeX; }),
                      edgeY = findColumns([&](int lane) { return runs[lane]->edgeY; }),
                      edgeC = findColumns([&](int lane) { return runs[lane]->edgeC; });
        // A sample may lie a little beside its face.
        const auto distance = [&](F8 a, F8 b, F8 c) { return max(a * tileX + (b * tileY + c), all(1e-15f)); };
        const F8 first = distance(edgeX.x, edgeY.x, edgeC.x), second = distance(edgeX.y, edgeY.y, edgeC.y),
                 last = distance(edgeX.z, edgeY.z, edgeC.z);
        const I8 isTriangle = form.w > 0.5f;
        if (bits(isTriangle) == 0xFF) {
            weights[0] = second;
            weights[1] = last;
            weights[2] = first;
            weights[3] = F8{};
            return;
        }
        const F8 third = isTriangle ? all(1) : distance(edgeX.w, edgeY.w, edgeC.w);
        weights[0] = second * third * form.y;
        weights[1] = last * third * form.z;
        weights[2] = first * (isTriangle ? all(1) : last * (1.0f - form.y));
        weights[3] = first * second * (1.0f - form.z);
    }
};

bool ManyFaces::include(const FaceRun& run) const
{
    return isSmooth(frame_, *run.shape) ||
           (run.isSmall && (hasManyFaces(*run.shape) || !showsPicture(frame_, *run.shape)));
}

void ManyFaces::choose(const FaceRun& run)
{
    const PlacedShape& shape = *run.shape;
    if (shape_ && shapeNumber_ == run.shapeNumber)
        return;
    shape_ = &shape;
    shapeNumber_ = run.shapeNumber;
    shadows_ = run.shadows;
    firstRun_ = memory_.seen.firstRuns[run.shapeNumber];
    endRun_ = memory_.seen.firstRuns[run.shapeNumber + 1];
    surface_ = PlainSurface(frame_, shape, run.shadows);
    isSmooth_ = isSmooth(frame_, shape);
    hasPicture_ = showsPicture(frame_, shape);
    if (!isSmooth_ && !hasPicture_)
        return;
    upright_ = UprightAxes(frame_.view, shape);
    const DrawnTexture& texture = shape.look->texture;
    round_ = hasPicture_ ? findRoundScale(frame_, shape, upright_, texture) : RoundScale{};
    roundLevel_ = round_.isThere ? blendLevels(texture.picture, all(round_.scale))[0] : 0;
}

// How large each face would show the picture by itself.
inline __attribute__((always_inline)) F8 ManyFaces::findScales(const Lanes& lanes) const
{
    const DrawnTexture& texture = shape_->look->texture;
    const FaceForm* const forms = shape_->mesh->forms;
    const Columns u = readColumns(forms, lanes.runs, 0), v = readColumns(forms, lanes.runs, 4);
    const FrameView& view = frame_.view;
    const float across = 1 / view.focalLength;
    const Vector<F8> middle =
        turned(Vector<F8>{u.w, v.w, lanes.form.x}, shape_->axes) + vectorOf(shape_->origin);
    Vector<F8> point{middle.x * across, middle.y * across, middle.z};
    if (!view.isParallel) {
        // A deep face shows smaller forms of the picture the farther away it is. Its middle is at least so
        // many times as far as its nearest corner.
        constexpr float LeastDepth = 1.125f;
        F8 nearest;
        for (int lane = 0; lane < 8; ++lane)
            nearest[lane] = lanes.runs[lane]->highestKey;
        const I8 isDeep = (middle.z * nearest >= LeastDepth) | (nearest >= view.nearestKey);
        if (bits(isDeep)) {
            const F8 z = 1.0f / lanes.key, wide = z * across;
            point = {isDeep ? lanes.x * wide : point.x, isDeep ? lanes.y * wide : point.y,
                     isDeep ? z : point.z};
        }
    }
    const DrawnPicture::Level& full = texture.picture.levels[0];
    const float width = static_cast<float>(full.width) * texture.inverseScales[0] * upright_.inverseVolume,
                height = static_cast<float>(full.height) * texture.inverseScales[1] * upright_.inverseVolume;
    return findTexelSize(view, lanes.flatNormal, turned(Vector<F8>{u.x, u.y, u.z}, upright_.axes) * width,
                         turned(Vector<F8>{v.x, v.y, v.z}, upright_.axes) * height, point) *
           sharpnessOf(frame_);
}

inline __attribute__((always_inline)) F8 ManyFaces::findLevels(const Lanes& lanes) const
{
    I8 areRound{};
    if (round_.isThere)
        for (int lane = 0; lane < 8; ++lane)
            areRound[lane] = -shape_->mesh->areRound[lanes.runs[lane]->face];
    if (round_.share == 1 && bits(areRound) == 0xFF)
        return all(roundLevel_);
    const DrawnPicture& picture = shape_->look->texture.picture;
    const F8 own = findScales(lanes);
    return blendLevels(picture, areRound ? round_.with(own) : own);
}

inline __attribute__((always_inline)) Vector<F8> ManyFaces::findTexels(const Lanes& lanes) const
{
    const DrawnTexture& texture = shape_->look->texture;
    const FaceTexCoords* const texCoords = shape_->mesh->texCoords;
    const Columns first = readColumns(texCoords, lanes.runs, 0),
                  second = readColumns(texCoords, lanes.runs, 4);
    const auto& [a, b, c, d] = lanes.weights;
    const F8 inverse = 1.0f / (a + b + c + d);
    // Far from the first one, texels are smaller than the steps between numbers.
    constexpr float Most = 1e6f;
    const auto place = [&](F8 sum, int i) {
        return clamp((sum * inverse - texture.offsets[i]) * texture.inverseScales[i], -Most, Most);
    };
    const F8 u = place(first.x * a + first.z * b + second.x * c + second.z * d, 0),
             v = place(first.y * a + first.w * b + second.y * c + second.w * d, 1);

    const auto readLevel = [&](const auto& level) {
        return readTexels(level, placeTexels(level, u, v)).channels();
    };
    const auto read = [&](I8 levels) {
        return bits(levels != levels[0]) ? readLevel(LevelLanes(texture.picture, levels))
                                         : readLevel(LevelOfAll(texture.picture.levels[levels[0]]));
    };
    const F8 levels = findLevels(lanes);
    const I8 numbers = truncate(levels);
    const F8 next = levels - toFloats(numbers);
    const Vector<F8> texels = read(numbers);
    const I8 areBlended = next > 0.0f;
    return bits(areBlended) ? texels + (read(numbers - areBlended) - texels) * next : texels;
}

inline __attribute__((always_inline)) Vector<F8> ManyFaces::findNormals(const Lanes& lanes) const
{
    // Stretched meshes have normals of different lengths, and each corner counts the same.
    const auto corner = [&](int number) {
        const Columns own = readColumns(shape_->mesh->normals, lanes.runs, 4 * number);
        const Vector<F8> placed = turned(Vector<F8>{own.x, own.y, own.z}, upright_.axes);
        return placed * (lanes.weights[number] / sqrt(max(dot(placed, placed), all(1e-30f))));
    };
    Vector<F8> sum = corner(0) + corner(1) + corner(2);
    if (bits(lanes.form.w < 0.5f))
        sum = sum + corner(3);
    // In a scene measured in millimetres, the weights alone are so small that the sum seems to have no
    // length.
    const auto& [a, b, c, d] = lanes.weights;
    const Vector<F8> normal =
        normalised(sum * (1.0f / (a + b + c + d))) * (shape_->isMirrored ? 1.0f : -1.0f);
    if (!shape_->isTwoSided)
        return normal;
    F8 side;
    for (int lane = 0; lane < 8; ++lane)
        side[lane] = lanes.runs[lane]->isBack ? -1 : 1;
    return normal * side;
}

// Calls take as long as a part of the work: all of it becomes one function for each kind of surface.
template <bool IsSmooth, bool HasPicture, bool HasSuns>
Vector<F8> ManyFaces::find(I8 numbers, F8 x, F8 y) const
{
    Lanes lanes(memory_.seen.runs.data(), numbers, x, y, frame_.view, tile_);
    if (IsSmooth || HasPicture)
        lanes.weighCorners(*shape_->mesh, x, y);
    const Vector<F8> normal = IsSmooth ? findNormals(lanes) : lanes.flatNormal;
    const FaceLight light =
        HasSuns ? sunlightAt(frame_, shadows_, surface_.highlights, normal, lanes.x, lanes.y, lanes.key)
                : lightAt(frame_.workLights, surface_.highlights, normal,
                          viewFrom(frame_.view, lanes.x, lanes.y, lanes.key));
    const Vector<F8> texels = HasPicture ? findTexels(lanes) : Vector<F8>{};
    const float amount = HasPicture ? shape_->look->textureAmount : 0;
    const auto channel = [&](int i, F8 texel, F8 straight, F8 shine) {
        const F8 color = HasPicture ? surface_.color[i] * (1 - amount) + texel * (amount / WholeTexel)
                                    : all(surface_.color[i]);
        const F8 answer = color * (surface_.evenLight[HasSuns ? i : 0] + surface_.diffuse * straight +
                                   surface_.shineOfSurface * shine) +
                          surface_.own[i] + surface_.shine[i] * shine;
        return answer * surface_.factor[i] + surface_.added[i];
    };
    return {channel(0, texels.x, light.straight.x, light.shine.x),
            channel(1, texels.y, light.straight.y, light.shine.y),
            channel(2, texels.z, light.straight.z, light.shine.z)};
}

template <bool HasSuns>
Vector<F8> ManyFaces::findFor(I8 numbers, F8 x, F8 y) const
{
    if (hasPicture_)
        return isSmooth_ ? find<true, true, HasSuns>(numbers, x, y)
                         : find<false, true, HasSuns>(numbers, x, y);
    return isSmooth_ ? find<true, false, HasSuns>(numbers, x, y) : find<false, false, HasSuns>(numbers, x, y);
}

Vector<F8> ManyFaces::colorAt(I8 numbers, I8 lanes, F8 x, F8 y) const
{
    // The others may show what has no place among the faces of the shape.
    numbers = lanes ? numbers : allInts(static_cast<std::int32_t>(firstRun_));
    return frame_.realLights ? findFor<true>(numbers, x, y) : findFor<false>(numbers, x, y);
}

ManyFaces::Slope ManyFaces::findSlope() const
{
    const FrameView& view = frame_.view;
    // No sample is farther from the middle than 0.7 times the size, and a highlight moves half as fast as the
    // eye and the light.
    constexpr float Way = 0.7f, WayOfHighlight = 0.4f;
    float surface = 0, highlight = 0;
    for (int i = 0; i < 3; ++i) {
        surface = max(surface, surface_.color[i] * surface_.diffuse);
        highlight = max(highlight, surface_.color[i] * surface_.shineOfSurface + surface_.shine[i]);
    }
    const float strength = strengthOf(frame_);
    highlight *= surface_.highlights ? WayOfHighlight * surface_.highlights->steepness * strength : 0;
    Slope slope;
    if (surface_.highlights)
        slope.ofView = view.isParallel ? 1e10f : highlight / view.focalLength;
    if (!frame_.realLights)
        return slope;
    const float across = 1 / view.focalLength;
    const Vector<float> place{shape_->origin[0] * across, shape_->origin[1] * across, shape_->origin[2]};
    for (std::uint32_t i = 0; i < frame_.realLights->count; ++i) {
        const RealLight& sun = frame_.realLights->lights[i];
        const Vector<float> way = vectorOf(sun.position) - place;
        const float turn = across / __builtin_sqrtf(dot(way, way)),
                    change = surface * strength * Way *
                                 __builtin_sqrtf(1 + sun.inverseConeAngle * sun.inverseConeAngle) +
                             highlight;
        slope.ofPlace = max(slope.ofPlace, turn * change);
    }
    return slope;
}

void ManyFaces::findSmallColors() const
{
    // Under a sun all faces of a mesh change a little, and the next ones go on with it.
    const float unseen = frame_.realLights ? 0.0075f : 0.004f;
    const Slope slope = findSlope();
    for (std::uint32_t first = firstRun_; first < endRun_; first += 8) {
        I8 numbers;
        F8 x, y;
        for (int lane = 0; lane < 8; ++lane) {
            const std::uint32_t i = first + static_cast<std::uint32_t>(lane);
            numbers[lane] = static_cast<std::int32_t>(i < endRun_ ? i : first);
            const FaceRun& face = memory_.seen.runs[numbers[lane]];
            x[lane] = static_cast<float>(face.middleX);
            y[lane] = static_cast<float>(face.middleY);
        }
        const Vector<F8> light = colorAt(numbers, allInts(-1), x * 0.5f - HalfTile, y * 0.5f - HalfTile);
        alignas(32) FaceColor colors[8];
        toRecords({light.x, light.y, light.z, (F8)toPixels(frame_, light)}, colors->light, 4);
        for (std::uint32_t i = first; i < first + 8 && i < endRun_; ++i) {
            const FaceRun& face = memory_.seen.runs[i];
            if (!face.isSmall)
                continue;
            FaceColor& color = memory_.faceColors[i];
            color = colors[i - first];
            const float key = frame_.view.isParallel ? 1 : face.highestKey;
            if (!arePlain() || face.size * (slope.ofView * key + slope.ofPlace) > unseen * key)
                color.pixel = FaceColor::Varies;
        }
    }
}

void ManyFaces::colorRow(int firstGroup, const Columns& samplesX, const Columns& samplesY,
                         CellPlace place) const
{
    I8 numbers[4], left[4];
    toColumns(memory_.seen.samples.data() + 8 * firstGroup, numbers);
    for (int i = 0; i < 4; ++i)
        left[i] = findOwn(numbers[i]);
    Columns colors[3];
    for (int i = 0; i < 3; ++i)
        colors[i] = toColumns(memory_.colors[i].data() + 8 * firstGroup);
    const F8 places[4][2]{{samplesX.x, samplesY.x},
                          {samplesX.y, samplesY.y},
                          {samplesX.z, samplesY.z},
                          {samplesX.w, samplesY.w}};
    while (bits(left[0] | left[1] | left[2] | left[3])) {
        I8 next{};
        for (int i = 0; i < 4; ++i)
            next = left[i] ? numbers[i] : next;
        I8 areNext[4];
        F8 count{}, sumX{}, sumY{};
        for (int i = 0; i < 4; ++i) {
            areNext[i] = left[i] & (numbers[i] == next);
            left[i] &= ~areNext[i];
            count += areNext[i] ? all(1) : F8{};
            sumX += areNext[i] ? places[i][0] : F8{};
            sumY += areNext[i] ? places[i][1] : F8{};
        }
        const F8 share = 1.0f / max(count, all(1));
        const Vector<F8> color = colorAt(next, next != 0, place.x + sumX * share, place.y + sumY * share);
        for (int i = 0; i < 4; ++i) {
            const auto take = [&](Columns& channel, F8 light) {
                F8& sample = i == 0 ? channel.x : i == 1 ? channel.y : i == 2 ? channel.z : channel.w;
                sample = areNext[i] ? light : sample;
            };
            take(colors[0], color.x);
            take(colors[1], color.y);
            take(colors[2], color.z);
        }
    }
    for (int i = 0; i < 3; ++i)
        toRecords(colors[i], memory_.colors[i].data() + 8 * firstGroup, 4);
}

} // namespace qorin::QORIN_LEVEL
