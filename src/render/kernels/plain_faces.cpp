#include "render/kernels/plain_faces.h"

#include "render/kernels/face_corners.h"
#include "render/kernels/highlights.h"
#include "render/kernels/picture_lookup.h"
#include "render/kernels/pixels.h"

namespace qorin::QORIN_LEVEL {

namespace {

// The square around a face's part of the tile.
SquareLight findSquare(const FaceRun& run)
{
    SquareLight square;
    square.size = run.size > 1 ? static_cast<float>(run.size - 1) : 1;
    const float half = HalfTile + square.size * 0.5f;
    square.left = static_cast<float>(run.middleX) * 0.5f - half;
    square.bottom = static_cast<float>(run.middleY) * 0.5f - half;
    return square;
}

// Highlights are where the eye looks from near the mirrored light. In perspective the way to the eye does not
// depend on the distance, so all of a tile looks from within one cone.
class HighlightSearch {
public:
    HighlightSearch(const FrameData& frame, const TilePlace& tile, const HighlightTable& table,
                    const Vector<float>& normal)
        : frame_(frame),
          tile_(tile),
          table_(table),
          normal_(normal),
          middle_{-tile.x, -tile.y, -frame.view.focalLength},
          distance_(__builtin_sqrtf(dot(middle_, middle_))),
          tileSine_(TileSize * 0.70711f / distance_)
    {
    }

    // Whether there may be any on the face.
    bool mayFind(const FaceRun& run) const
    {
        if (frame_.view.isParallel)
            return true;
        if (frame_.realLights)
            return mayFindOfSuns(run);
        for (int i = 0; i < frame_.workLights.count; ++i)
            if (mayReflect(vectorOf(frame_.workLights.directions[i]), 0))
                return true;
        return false;
    }

private:
    bool mayFindOfSuns(const FaceRun& run) const
    {
        const SquareLight square = findSquare(run);
        const F8 x = SquareX * square.size + square.left, y = SquareY * square.size + square.bottom;
        const Vector<F8> place = placeInScene(frame_.view, x + tile_.x, y + tile_.y, keyAt(run, x, y));
        for (std::uint32_t i = 0; i < frame_.realLights->count; ++i) {
            const RealLight& sun = frame_.realLights->lights[i];
            if (!reaches(sun, i, run.shadows))
                continue;
            const Vector<F8> directions = normalised(vectorOf(sun.position) - place);
            const Vector<float> middle{directions.x[4], directions.y[4], directions.z[4]};
            const Vector<F8> ways = directions - middle;
            // Also no number is a reason.
            const F8 squares = dot(ways, ways);
            if (bits(squares < 0.1f) != 0xFF || mayReflect(middle, __builtin_sqrtf(largest(squares))))
                return true;
        }
        return false;
    }

    // Light that comes from there, or from so much beside it.
    bool mayReflect(const Vector<float>& light, float spread) const
    {
        const float facing = dot(normal_, light), least = table_.start - fadeBehind(facing + spread);
        if (least >= 1)
            return false;
        // The eye turns twice as far from the mirrored light as the middle of both does from the normal.
        const float doubleCosine = 2 * least * least - 1,
                    doubleSine = 2 * least * __builtin_sqrtf(1 - least * least);
        const Vector<float> mirrored = normal_ * (2 * facing) - light;
        const float sine = tileSine_ + spread, cosine = __builtin_sqrtf(sine < 1 ? 1 - sine * sine : 0);
        return least < 0.72f || sine > 0.7f ||
               dot(mirrored, middle_) >= distance_ * (doubleCosine * cosine - doubleSine * sine - 1e-3f);
    }

    const FrameData& frame_;
    const TilePlace tile_;
    const HighlightTable& table_;
    const Vector<float> normal_, middle_;
    const float distance_, tileSine_;
};

// What has the values at the corners of a face, over its key.
struct CornerPlanes {
    Vector<float> perCorner[3];

    explicit CornerPlanes(const FrameView& view, const FaceRun& run, bool isTriangle)
    {
        const auto edge = [&](int i) {
            const float x = run.edgeX[i], y = run.edgeY[i];
            return Vector<float>{x, y, run.edgeC[i] - (abs(x) + abs(y)) * EdgeOverlap};
        };
        // Each corner counts by the distance from the opposite edge. That of the second corner is no edge of
        // a quadrilateral, but follows from two.
        perCorner[0] = edge(1);
        perCorner[1] = isTriangle ? edge(2) : edge(2) - edge(0);
        perCorner[2] = edge(0);
        const Vector<float> sum = perCorner[0] + perCorner[1] + perCorner[2],
                            key{run.keyX, run.keyY, run.keyC};
        const float scale = view.isParallel ? 1 / sum.z : dot(key, sum) / dot(sum, sum);
        for (Vector<float>& plane : perCorner)
            plane = plane * scale;
    }

    void find(const float (&values)[4], float (&plane)[3]) const
    {
        const Vector<float> sum =
            perCorner[0] * values[0] + perCorner[1] * values[1] + perCorner[2] * values[2];
        plane[0] = sum.x;
        plane[1] = sum.y;
        plane[2] = sum.z;
    }
};

// Whether what the corners have changes evenly across the face.
bool isEven(const FaceCorners& corners, const float (&u)[4], const float (&v)[4])
{
    if (corners.isTriangle)
        return true;
    const auto& [a, b, c, d] = corners.points;
    const Vector<float> bend = a - b + c - d, across = c - a;
    const auto isSame = [](const float(&values)[4]) {
        const float change = values[0] - values[1] + values[2] - values[3];
        return change < 1e-4f && change > -1e-4f;
    };
    return dot(bend, bend) < 1e-7f * dot(across, across) && isSame(u) && isSame(v);
}

// Keeps a place that lies a little beside the face away from the other end of the picture.
void findEnds(const float (&values)[4], float& lowest, float& highest)
{
    lowest = highest = values[0];
    for (const float value : values) {
        lowest = value < lowest ? value : lowest;
        highest = value > highest ? value : highest;
    }
    const float inset = (highest - lowest) * 1e-5f;
    lowest += inset;
    highest -= inset;
}

// The picture repeats itself, so any may be the first one.
void beginAtFirst(float (&values)[4], float& lowest, float& highest)
{
    const float first = floor(all(lowest))[0];
    for (float& value : values)
        value -= first;
    lowest -= first;
    highest -= first;
}

// Whether the face has one colour of its picture, as most sides of a box do.
bool showsOneTexel(const PlainFace& face)
{
    return face.lowestU == face.highestU && face.lowestV == face.highestV;
}

// False when the picture does not lie simply enough.
bool layPicture(const FrameData& frame, const FaceRun& run, PlainFace& face)
{
    const DrawnTexture& texture = run.shape->look->texture;
    float u[4], v[4];
    for (int i = 0; i < 4; ++i) {
        const Vect2& place = run.shape->mesh->texCoords[run.face].corners[i];
        u[i] = (place.x - texture.offsets[0]) * texture.inverseScales[0];
        v[i] = (place.y - texture.offsets[1]) * texture.inverseScales[1];
    }
    findEnds(u, face.lowestU, face.highestU);
    findEnds(v, face.lowestV, face.highestV);
    // Also no number is a reason.
    constexpr float Most = 1e6f;
    if (!(face.lowestU > -Most && face.highestU < Most && face.lowestV > -Most && face.highestV < Most))
        return false;
    beginAtFirst(u, face.lowestU, face.highestU);
    beginAtFirst(v, face.lowestV, face.highestV);
    if (showsOneTexel(face)) {
        face.picture = texture.picture.levels[0];
        return true;
    }
    const FaceCorners corners = findCorners(frame.view, run);
    face.isDeep = findDepth(frame.view, corners) > 0;
    if (face.isDeep || !isEven(corners, u, v))
        return false;
    const float level = blendLevels(texture.picture, all(findTextureScale(frame, run, corners, texture)))[0];
    const DrawnPicture::Level* const found = texture.picture.levels + static_cast<int>(level);
    face.picture = *found;
    if (const float next = level - floor(all(level))[0]; next > 0) {
        face.nextPicture = found + 1;
        face.nextPart = static_cast<std::int16_t>(next * 32767);
    }
    const CornerPlanes planes(frame.view, run, corners.isTriangle);
    planes.find(u, face.u);
    planes.find(v, face.v);
    return true;
}

// What shows one colour of its picture, has it as its own.
void takeTexel(PlainFace& face)
{
    const LevelOfAll level(face.picture);
    const Vector<F8> texel =
        readTexels(level, placeTexels(level, all(face.lowestU), all(face.lowestV))).channels();
    const float texels[3]{texel.x[0], texel.y[0], texel.z[0]};
    for (int i = 0; i < 3; ++i)
        for (ShownChannel* const channel : {&face.channels[i], &face.ofStraight[i], &face.ofShine[i]}) {
            channel->own += texels[i] * channel->ofTexel;
            channel->ofTexel = 0;
        }
    face.hasPicture = false;
}

bool hardlyChanges(const SquareLight& light)
{
    constexpr float Unseen = 0.004f * PlainFace::LightSteps, OfTexel = WholeTexel / 32768;
    const auto whole = [&](int corner) {
        const F8 steps = load(light.corners[corner]);
        return steps + __builtin_shufflevector(steps, steps, 4, 5, 6, 7, 4, 5, 6, 7) * OfTexel;
    };
    const F8 a = whole(0), b = whole(1), c = whole(2), d = whole(3);
    return (bits(max(max(a, b), max(c, d)) - min(min(a, b), min(c, d)) < Unseen) & 7) == 7;
}

// Light that hardly changes counts as the same everywhere.
void takeLight(PlainFace& face)
{
    const auto& [a, b, c, d] = face.light.corners;
    const F8 sum = load(a) + load(b) + load(c) + load(d);
    for (int i = 0; i < 3; ++i)
        face.channels[i] = {sum[2 - i] * (0.25f / PlainFace::LightSteps),
                            sum[6 - i] * (0.25f / PlainFace::TexelLightSteps)};
    face.change = LightChange::None;
}

// All of the tile, if no highlight is small enough to hide between the places that are looked at.
void findLight(const FrameData& frame, const TilePlace& tile, const FaceRun& run, PlainFace& face)
{
    if (!face.mayShine && !frame.realLights)
        return;
    constexpr float Wide = 0.25f;
    face.change = LightChange::Uneven;
    if (face.mayShine && (frame.view.isParallel ||
                          run.shape->look->highlights.steepness * HalfTile > Wide * frame.view.focalLength))
        return;
    face.light = findSquare(run);
    face.change = findChange(frame, tile, run, face, face.light);
    if (face.change == LightChange::Even && hardlyChanges(face.light))
        takeLight(face);
}

// What a sun lights is larger than the scene. But the plane behind that may be larger by far, and there the
// spot has room between the corners of a square.
bool mayHoldSpot(const FrameData& frame, const TilePlace& tile, const FaceRun& run, const PlainFace& face,
                 F8 x, F8 y)
{
    const Vector<F8> places = placeInScene(frame.view, x + tile.x, y + tile.y, keyAt(run, x, y));
    const auto place = [&](int i) { return Vector<float>{places.x[i], places.y[i], places.z[i]}; };
    const Vector<float> across = place(3) - place(0);
    for (std::uint32_t i = 0; i < frame.realLights->count; ++i) {
        const RealLight& sun = frame.realLights->lights[i];
        const Vector<float> way = vectorOf(sun.position) - place(0);
        const float distance = dot(way, vectorOf(face.normal)), cone = 1 / sun.inverseConeAngle;
        if (distance > 0 && min(distance * distance, dot(way, way) * cone * cone) < dot(across, across))
            return true;
    }
    return false;
}

// False when there is too much light for them, or none that is a number.
bool findSteps(float mostLight, PlainFace& face)
{
    constexpr float Whole = 32768, Most = 32767;
    bool areWithin = true;
    const auto toStep = [&areWithin](float value) {
        const bool isWithin = value >= 0 && value <= Most;
        areWithin &= isWithin;
        return static_cast<std::int16_t>(isWithin ? value : 0);
    };
    constexpr float MostLight = Most / PlainFace::LightSteps;
    for (int i = 0; i < 3; ++i) {
        const ShownChannel& channel = face.channels[2 - i];
        face.steps.own[i] =
            toStep((channel.own > MostLight ? MostLight : channel.own) * PlainFace::LightSteps);
        face.steps.ofTexel[i] = toStep(channel.ofTexel * PlainFace::LightSteps * Whole);
        float own = channel.own, ofTexel = channel.ofTexel;
        if (face.change != LightChange::None) {
            const ShownChannel &straight = face.ofStraight[2 - i], &shine = face.ofShine[2 - i];
            own += (straight.own + shine.own) * mostLight;
            ofTexel += (straight.ofTexel + shine.ofTexel) * mostLight;
            toStep(ofTexel * PlainFace::LightSteps * Whole);
        }
        face.isCutOff |= own + ofTexel * WholeTexel > MostLight;
    }
    face.steps.own[3] = PlainFace::LightSteps;
    return areWithin;
}

} // namespace

PlainSurface::PlainSurface(const FrameData& frame, const PlacedShape& shape, unsigned shadows)
{
    const DrawnLook& look = *shape.look;
    const bool isLightPlain =
        !frame.realLights || (frame.realLights->arePlain && !(shadows & FaceRun::IsUnclear));
    isPlain = (look.isPlain || frame.hasFlatColors) && !shape.isTransparent && isLightPlain;
    for (int channel = 0; channel < 3; ++channel) {
        factor[channel] = 1;
        added[channel] = 0;
        if (shape.isHighlighted) {
            added[channel] = frame.selection.color[channel] * frame.selection.amount;
            factor[channel] = frame.selection.color[channel] - added[channel];
        }
    }
    if (frame.hasFlatColors) {
        diffuse = 1;
        shineOfSurface = 0;
        highlights = nullptr;
        for (int channel = 0; channel < 3; ++channel) {
            color[channel] = look.flatColor[channel];
            evenLight[channel] = frame.workLights.ambient;
            own[channel] = shine[channel] = 0;
        }
        return;
    }
    const Gloss gloss(look, frame.options.specularLighting);
    diffuse = gloss.diffuse;
    shineOfSurface = gloss.ofSurface;
    highlights = gloss.hasHighlights ? &look.highlights : nullptr;
    for (int channel = 0; channel < 3; ++channel) {
        color[channel] = look.diffuseColor[channel];
        const EvenLight light(
            look, frame.realLights ? frame.realLights->ambient[channel] : frame.workLights.ambient, channel);
        evenLight[channel] = light.ofSurface;
        own[channel] = light.own;
        shine[channel] = gloss.color[channel];
    }
    // A mesh that does not say how its picture lies shows one place of it.
    if (look.texture.picture.levelCount > 0 && !shape.mesh->texCoords) {
        const Vector<F8> texel = readTexture(look, F8{}, placeOnMesh(look.texture, all(0), all(0)));
        color[0] = texel.x[0];
        color[1] = texel.y[0];
        color[2] = texel.z[0];
    }
}

float strengthOf(const FrameData& frame)
{
    float strength = 0;
    if (!frame.realLights) {
        for (int i = 0; i < frame.workLights.count; ++i)
            strength += frame.workLights.strengths[i];
        return strength;
    }
    for (int channel = 0; channel < 3; ++channel) {
        float sum = 0;
        for (std::uint32_t i = 0; i < frame.realLights->count; ++i)
            sum += frame.realLights->lights[i].color[channel];
        strength = max(strength, sum);
    }
    return strength;
}

LightChange findChange(const FrameData& frame, const TilePlace& tile, const FaceRun& run,
                       const PlainFace& face, SquareLight& square)
{
    constexpr float Unseen = 0.003f; // in parts of white
    const F8 x = SquareX * square.size + square.left, y = SquareY * square.size + square.bottom;
    if (frame.realLights && mayHoldSpot(frame, tile, run, face, x, y))
        return LightChange::Uneven;
    const auto [own, ofTexel] = showAt(frame, tile, run, face, x, y);
    I8 areSame = allInts(-1), areEven = areSame;
    for (int i = 0; i < 3; ++i) {
        areSame &= (own[i] == face.channels[i].own) & (ofTexel[i] == face.channels[i].ofTexel);
        areEven &= findBend(own[i] + ofTexel[i] * WholeTexel) < Unseen;
    }
    if (bits(areSame) == 0xFF)
        return LightChange::None;
    // Near the horizon, eight places do not tell much.
    constexpr float FarthestInMiddles = 4;
    if (const F8 key = keyAt(run, x, y); frame.realLights && !frame.view.isParallel)
        areEven &= key * FarthestInMiddles > key[4];
    if (bits(areEven) != 0xFF)
        return LightChange::Uneven;
    constexpr float Steps = PlainFace::LightSteps, OfTexel = PlainFace::TexelLightSteps;
    alignas(32) float places[8][8];
    toRecords({own[2] * Steps, own[1] * Steps, own[0] * Steps, all(Steps)}, places[0], 8);
    toRecords({ofTexel[2] * OfTexel, ofTexel[1] * OfTexel, ofTexel[0] * OfTexel, F8{}}, places[0] + 4, 8);
    std::memcpy(square.corners, places, sizeof square.corners);
    return LightChange::Even;
}

PlainFace describeFace(const FrameData& frame, const TilePlace& tile, const FaceRun& run)
{
    PlainFace face;
    const PlainSurface surface(frame, *run.shape, run.shadows);
    const DrawnLook& look = *run.shape->look;
    face.hasPicture = showsPicture(frame, *run.shape);
    face.isPlain =
        surface.isPlain && !isSmooth(frame, *run.shape) && (!face.hasPicture || layPicture(frame, run, face));
    if (!face.isPlain)
        return face;

    const Vector<float> normal = findFlatNormal(frame.view, tile, run.keyX, run.keyY, run.keyC);
    face.normal[0] = normal.x;
    face.normal[1] = normal.y;
    face.normal[2] = normal.z;
    float straight = 0;
    for (int i = 0; !frame.realLights && i < frame.workLights.count; ++i) {
        const float facing = dot(normal, vectorOf(frame.workLights.directions[i]));
        straight += facing > 0 ? facing * frame.workLights.strengths[i] * surface.diffuse : 0;
    }
    face.mayShine =
        surface.highlights && HighlightSearch(frame, tile, *surface.highlights, normal).mayFind(run);

    const float ofTexel = face.hasPicture ? look.textureAmount / WholeTexel : 0,
                ofColor = face.hasPicture ? 1 - look.textureAmount : 1;
    for (int i = 0; i < 3; ++i) {
        const float color = surface.color[i] * ofColor, factor = surface.factor[i],
                    light = surface.evenLight[i] + straight;
        face.channels[i] = {(color * light + surface.own[i]) * factor + surface.added[i],
                            ofTexel * light * factor};
        face.ofStraight[i] = {color * surface.diffuse * factor, ofTexel * surface.diffuse * factor};
        face.ofShine[i] = {(color * surface.shineOfSurface + surface.shine[i]) * factor,
                           ofTexel * surface.shineOfSurface * factor};
    }
    if (face.hasPicture && showsOneTexel(face))
        takeTexel(face);
    findLight(frame, tile, run, face);
    face.pixel = toPixel(frame, face.channels[0].own, face.channels[1].own, face.channels[2].own);
    face.isPlain = findSteps(face.change == LightChange::None ? 0 : strengthOf(frame), face);
    return face;
}

PlainFace describeBackground(const FrameData& frame)
{
    PlainFace face;
    for (int i = 0; i < 3; ++i)
        face.channels[i] = {frame.background[i], 0};
    face.pixel = toPixel(frame, frame.background[0], frame.background[1], frame.background[2]);
    // What is too bright for the steps would be coloured with its shape, and this has none.
    face.isPlain = findSteps(0, face) && !face.isCutOff && !frame.backdrop;
    return face;
}

} // namespace qorin::QORIN_LEVEL
