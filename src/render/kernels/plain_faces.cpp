#include "render/kernels/plain_faces.h"

#include "render/kernels/face_corners.h"
#include "render/kernels/highlights.h"
#include "render/kernels/picture_lookup.h"
#include "render/kernels/pixels.h"

namespace qorin::QORIN_LEVEL {

namespace {

// Highlights are where the eye looks from near the mirrored light. In perspective the way to the eye does not
// depend on the distance, so all of a tile looks from within one cone.
bool mayShine(const FrameData& frame, const TilePlace& tile, const HighlightTable& table,
              const Vector<float>& normal)
{
    if (frame.view.isParallel)
        return true;
    constexpr float TileRadius = TileSize * 0.70711f;
    const Vector<float> middle{-tile.x, -tile.y, -frame.view.focalLength};
    const float distance = __builtin_sqrtf(dot(middle, middle));
    const float sine = TileRadius / distance, cosine = __builtin_sqrtf(sine < 1 ? 1 - sine * sine : 0);
    for (int i = 0; i < frame.workLights.count; ++i) {
        const Vector<float> light = vectorOf(frame.workLights.directions[i]);
        const float facing = dot(normal, light);
        const float least = table.start - fadeBehind(facing);
        if (least >= 1)
            continue;
        // The eye turns twice as far from the mirrored light as the middle of both does from the normal.
        const float doubleCosine = 2 * least * least - 1,
                    doubleSine = 2 * least * __builtin_sqrtf(1 - least * least);
        const Vector<float> mirrored = normal * (2 * facing) - light;
        if (least < 0.72f || sine > 0.7f ||
            dot(mirrored, middle) >= distance * (doubleCosine * cosine - doubleSine * sine - 1e-3f))
            return true;
    }
    return false;
}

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

// False when there is too much light for them, or none that is a number.
bool findSteps(const WorkLights& lights, PlainFace& face)
{
    constexpr float Whole = 32768, Most = 32767;
    bool areWithin = true;
    const auto toStep = [&areWithin](float value) {
        const bool isWithin = value >= 0 && value <= Most;
        areWithin &= isWithin;
        return static_cast<std::int16_t>(isWithin ? value : 0);
    };
    const float mostShown = face.mayShine ? strengthOf(lights) : 0;
    toStep(mostShown * PlainFace::LightSteps);
    constexpr float MostLight = Most / PlainFace::LightSteps;
    for (int i = 0; i < 3; ++i) {
        const PlainFace::Channel& channel = face.channels[2 - i];
        face.steps.own[i] =
            toStep((channel.own > MostLight ? MostLight : channel.own) * PlainFace::LightSteps);
        face.steps.ofTexel[i] = toStep(channel.ofTexel * PlainFace::LightSteps * Whole);
        face.steps.shine[i] = toStep(channel.shine * Most);
        face.steps.ofTexelShine[i] = toStep(channel.ofTexelShine * Whole * Whole);
        const float ofTexel = channel.ofTexel + channel.ofTexelShine * mostShown;
        face.isCutOff |= channel.own + channel.shine * mostShown + ofTexel * WholeTexel > MostLight;
    }
    face.steps.own[3] = PlainFace::LightSteps;
    return areWithin;
}

} // namespace

PlainSurface::PlainSurface(const FrameData& frame, const PlacedShape& shape)
{
    const DrawnLook& look = *shape.look;
    const bool isFlat = frame.options.shading == Shading::Flat;
    isPlain = (look.isPlain || isFlat) && !shape.isTransparent && !frame.realLights;
    for (int channel = 0; channel < 3; ++channel) {
        factor[channel] = 1;
        added[channel] = 0;
        if (shape.isHighlighted) {
            added[channel] = frame.selection.color[channel] * frame.selection.amount;
            factor[channel] = frame.selection.color[channel] - added[channel];
        }
    }
    const float ambient = frame.workLights.ambient;
    if (isFlat) {
        evenLight = ambient;
        diffuse = 1;
        shineOfSurface = 0;
        highlights = nullptr;
        for (int channel = 0; channel < 3; ++channel) {
            color[channel] = look.flatColor[channel];
            own[channel] = shine[channel] = 0;
        }
        return;
    }
    const Gloss gloss(look, frame.options.specularLighting);
    evenLight = EvenLight(look, ambient, 0).ofSurface;
    diffuse = gloss.diffuse;
    shineOfSurface = gloss.ofSurface;
    highlights = gloss.hasHighlights ? &look.highlights : nullptr;
    for (int channel = 0; channel < 3; ++channel) {
        color[channel] = look.diffuseColor[channel];
        own[channel] = EvenLight(look, ambient, channel).own;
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

PlainFace describeFace(const FrameData& frame, const TilePlace& tile, const FaceRun& run)
{
    PlainFace face;
    const PlainSurface surface(frame, *run.shape);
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
    float light = surface.evenLight;
    for (int i = 0; i < frame.workLights.count; ++i) {
        const float facing = dot(normal, vectorOf(frame.workLights.directions[i]));
        light += facing > 0 ? facing * frame.workLights.strengths[i] * surface.diffuse : 0;
    }
    face.mayShine = surface.highlights && mayShine(frame, tile, *surface.highlights, normal);

    const float ofTexel = face.hasPicture ? look.textureAmount / WholeTexel : 0,
                ofColor = face.hasPicture ? 1 - look.textureAmount : 1;
    for (int i = 0; i < 3; ++i) {
        const float color = surface.color[i] * ofColor, factor = surface.factor[i];
        face.channels[i] = {(color * light + surface.own[i]) * factor + surface.added[i],
                            ofTexel * light * factor,
                            (color * surface.shineOfSurface + surface.shine[i]) * factor,
                            ofTexel * surface.shineOfSurface * factor};
    }
    for (const PlainFace::Channel& channel : face.channels)
        face.mostShine = max(face.mostShine, channel.shine + channel.ofTexelShine * WholeTexel);
    if (face.hasPicture && showsOneTexel(face)) {
        const LevelOfAll level(face.picture);
        const Vector<F8> texel =
            readTexels(level, placeTexels(level, all(face.lowestU), all(face.lowestV))).channels();
        const float texels[3]{texel.x[0], texel.y[0], texel.z[0]};
        for (int i = 0; i < 3; ++i) {
            PlainFace::Channel& channel = face.channels[i];
            channel.own += texels[i] * channel.ofTexel;
            channel.shine += texels[i] * channel.ofTexelShine;
        }
        face.hasPicture = false;
    }
    face.pixel = toPixel(frame, face.channels[0].own, face.channels[1].own, face.channels[2].own);
    face.isPlain = findSteps(frame.workLights, face);
    return face;
}

PlainFace describeBackground(const FrameData& frame)
{
    PlainFace face;
    for (int i = 0; i < 3; ++i)
        face.channels[i] = {frame.background[i], 0, 0, 0};
    face.pixel = toPixel(frame, frame.background[0], frame.background[1], frame.background[2]);
    // What is too bright for the steps would be coloured with its shape, and this has none.
    face.isPlain = findSteps(frame.workLights, face) && !face.isCutOff && !frame.backdrop;
    return face;
}

} // namespace qorin::QORIN_LEVEL
