#include "render/kernels/face_corners.h"

#include "render/kernels/blocks.h"
#include "render/kernels/picture_lookup.h"
#include "scene/texture_projection.h"

namespace qorin::QORIN_LEVEL {

namespace {

// From the axis that the picture goes round, as squares.
F8 findDistances(const ProjectionParmizer& projection, const Vector<F8>& points)
{
    const Vector<float> axis = vectorOf(projection.vAxis);
    const Vector<F8> away = points - axis * dot(points, axis);
    return dot(away, away);
}

// Where a turn ends and the next one begins, a face lies on both sides. Rounding may not decide where, or the
// picture changes its size whenever the camera moves: a corner on the axis, as the middle of a lid, has no
// angle of its own, and the one that lies opposite is always half a turn back.
void joinTurns(F8 distances, Vector<float> (&points)[4])
{
    constexpr float NearAxis = 1e-4f, HalfTurn = 0.49f;
    int first = 0;
    for (int i = 1; i < 4; ++i)
        first = distances[i] * NearAxis > distances[first] ? i : first;
    for (int i = 0; i < 4; ++i) {
        const float way = points[i].x - points[first].x;
        if (distances[i] < distances[first] * NearAxis)
            points[i].x = points[first].x;
        else if (way > HalfTurn || way < -1 + HalfTurn)
            points[i].x -= way > 0 ? 1 : -1;
    }
}

// Where the corners are on the picture, as x and y.
void findPicturePoints(const FaceRun& run, const FaceCorners& corners, const DrawnTexture& texture,
                       Vector<float> (&points)[4])
{
    if (!texture.projection) {
        const Vect2* const texCoords = run.shape->mesh->texCoords[run.face].corners;
        for (int i = 0; i < 4; ++i)
            points[i] = {texCoords[i].x, texCoords[i].y, 0};
        return;
    }
    Vector<F8> lanes{};
    for (int i = 0; i < 4; ++i) {
        lanes.x[i] = corners.points[i].x;
        lanes.y[i] = corners.points[i].y;
        lanes.z[i] = corners.points[i].z;
    }
    const Vector<F8> inTexture = toTextureSpace(*run.shape->textureSpace, lanes);
    const PicturePlace place = projectPoints(*texture.projection, inTexture);
    for (int i = 0; i < 4; ++i)
        points[i] = {place.u[i], place.v[i], 0};
    if (texture.projection->kind > 3)
        joinTurns(findDistances(*texture.projection, inTexture), points);
}

// The two ways across a face, between the middles of opposite edges.
struct Sides {
    Vector<float> first, second;

    Sides(const Vector<float> (&corners)[4], bool isTriangle)
        : first(corners[1] - corners[0]),
          second(corners[2] - corners[0])
    {
        if (!isTriangle) {
            first = (first + (corners[2] - corners[3])) * 0.5f;
            second = ((corners[3] - corners[0]) + (corners[2] - corners[1])) * 0.5f;
        }
    }
};

// From which size of texels each level comes in, little by little, and until when.
struct LevelSteps {
    float first[DrawnPicture::MostLevels] = {}, inverseWay[DrawnPicture::MostLevels] = {};

    constexpr LevelSteps()
    {
        constexpr float Way = 0.1f,
                        Step = 0.57735026f; // each level is smaller than the one before by the root of 3
        float size = 0.99f;
        for (int i = 1; i < DrawnPicture::MostLevels; ++i) {
            first[i] = size * (1 + Way / 2);
            inverseWay[i] = 1 / (size * Way);
            size = i == 1 ? Step : size * Step;
        }
    }
};
constexpr LevelSteps Steps;

} // namespace

FaceCorners findCorners(const FrameView& view, const FaceRun& run)
{
    const PlacedShape& shape = *run.shape;
    const MeshArrays& mesh = *shape.mesh;
    const float across = 1 / view.focalLength;
    FaceCorners corners;
    for (int i = 0; i < 4; ++i) {
        const std::uint32_t point = run.firstPoint + mesh.corners[i][run.face];
        const Vector<float> placed =
            turned(Vector<float>{mesh.x[point], mesh.y[point], mesh.z[point]}, shape.axes) +
            vectorOf(shape.origin);
        corners.points[i] = {placed.x * across, placed.y * across, placed.z};
    }
    corners.isTriangle = mesh.corners[2][run.face] == mesh.corners[3][run.face];
    return corners;
}

CornerWeights::CornerWeights(const FaceCorners& corners)
    : first_(corners.points[0]),
      third_(corners.points[2]),
      isTriangle_(corners.isTriangle)
{
    const auto& [a, b, c, d] = corners.points;
    const auto perLength = [](const Vector<float>& side) { return side * (1 / dot(side, side)); };
    if (isTriangle_) {
        const Vector<float> normal = cross(b - a, c - a), toB = cross(c - a, normal),
                            toC = cross(b - a, normal);
        along_[0] = toB * (1 / dot(toB, b - a));
        along_[1] = toC * (1 / dot(toC, c - a));
        return;
    }
    const Vector<float> normal = cross(c - a, d - b);
    along_[0] = perLength(b - a);
    along_[1] = perLength(d - c);
    across_[0] = cross(b - a, normal);
    across_[1] = cross(d - c, normal);

    const Vector<float> left = d - a, right = c - b;
    const float both = dot(left, right);
    isParallel_ = both * both > 0.9995f * dot(left, left) * dot(right, right);
    meeting_ = isParallel_ ? left + right
                           : b + right * (dot(normal, cross(a - b, left)) / dot(normal, cross(right, left)));
}

void CornerWeights::find(const Vector<F8>& point, F8 (&weights)[4]) const
{
    const Vector<F8> fromFirst = point - first_, fromThird = point - third_;
    // A sample may lie a little beside the face. Its weights add up to 1 all the same, or it would show what
    // lies beyond the corners.
    const auto share = [](F8 value) { return clamp(value, 0, 1); };
    if (isTriangle_) {
        const F8 second = share(dot(fromFirst, along_[0])), third = share(dot(fromFirst, along_[1])),
                 whole = max(second + third, all(1));
        weights[1] = second / whole;
        weights[2] = third / whole;
        weights[0] = share(1.0f - weights[1] - weights[2]);
        weights[3] = all(0);
        return;
    }
    // The line through the point that runs with the left and the right side ends on the other two.
    const Vector<F8> line = isParallel_ ? Vector<F8>{} + meeting_ : point - meeting_;
    const F8 toBottom = -dot(fromFirst, across_[0]) / dot(line, across_[0]),
             toTop = -dot(fromThird, across_[1]) / dot(line, across_[1]);
    const F8 bottom = share(dot(fromFirst + line * toBottom, along_[0])),
             top = share(dot(fromThird + line * toTop, along_[1])),
             height = share(toBottom / (toBottom - toTop));
    weights[0] = (1.0f - height) * (1.0f - bottom);
    weights[1] = (1.0f - height) * bottom;
    weights[2] = height * (1.0f - top);
    weights[3] = height * top;
}

TextureScale::TextureScale(const FrameData& frame, const FaceRun& run, const FaceCorners& corners,
                           const DrawnTexture& texture)
    : view_(frame.view),
      sharpness_(sharpnessOf(frame))
{
    Vector<float> onPicture[4];
    findPicturePoints(run, corners, texture, onPicture);
    const Sides face(corners.points, corners.isTriangle), picture(onPicture, corners.isTriangle);
    normal_ = cross(face.first, face.second);
    // One stays the same along the second side, the other along the first.
    const Vector<float> alongFirst = cross(face.second, normal_), alongSecond = cross(normal_, face.first);
    const DrawnPicture::Level& full = texture.picture.levels[0];
    const float scale = 1 / dot(normal_, normal_),
                width = static_cast<float>(full.width) * texture.inverseScales[0] * scale,
                height = static_cast<float>(full.height) * texture.inverseScales[1] * scale;
    columns_ = (alongFirst * picture.first.x + alongSecond * picture.second.x) * width;
    rows_ = (alongFirst * picture.first.y + alongSecond * picture.second.y) * height;
    normal_ = normalised(normal_); // what follows takes its fourth power
}

float findDepth(const FrameView& view, const FaceCorners& corners)
{
    if (view.isParallel)
        return 0;
    float nearest = corners.points[0].z, farthest = nearest;
    for (const Vector<float>& corner : corners.points) {
        nearest = min(corner.z, nearest);
        farthest = max(corner.z, farthest);
    }
    constexpr float Flat = 1.5f, Deep = 2; // how many times as far the farthest corner is
    if (!(nearest * view.nearestKey > 1))
        return 1;
    return min(max((farthest / nearest - Flat) / (Deep - Flat), 0), 1);
}

float findTextureScale(const FrameData& frame, const FaceRun& run, const FaceCorners& corners,
                       const DrawnTexture& texture)
{
    const auto& [a, b, c, d] = corners.points;
    const Vector<float> middle = corners.isTriangle ? (a + b + c) * (1 / 3.0f) : (a + b + c + d) * 0.25f;
    return TextureScale(frame, run, corners, texture).at(middle);
}

UprightAxes::UprightAxes(const FrameView& view, const PlacedShape& shape)
{
    const auto axis = [&](int i) { return vectorOf(shape.axes[i]); };
    for (int i = 0; i < 3; ++i) {
        const Vector<float> across = cross(axis((i + 1) % 3), axis((i + 2) % 3));
        axes[i][0] = across.x * view.focalLength;
        axes[i][1] = across.y * view.focalLength;
        axes[i][2] = across.z;
    }
    inverseVolume = 1 / dot(axis(0), cross(axis(1), axis(2)));
}

RoundScale findRoundScale(const FrameData& frame, const PlacedShape& shape, const UprightAxes& upright,
                          const DrawnTexture& texture)
{
    const FrameView& view = frame.view;
    if (!shape.mesh->roundForm || texture.projection || !isSmooth(frame, shape))
        return {};
    const RoundForm& form = *shape.mesh->roundForm;
    const auto place = [&](const Vector<F8>& points) {
        return turned(points, shape.axes) + vectorOf(shape.origin);
    };
    RoundScale round{true, 0, 1};
    if (!view.isParallel) {
        // So many times as far as the nearest corner of the box is the farthest one.
        constexpr float Shallow = 2, Deep = 4;
        const F8 depths = place(findBoxCorners(form.box)).z;
        float nearest = depths[0], farthest = nearest;
        for (int i = 1; i < 8; ++i) {
            nearest = min(nearest, depths[i]);
            farthest = max(farthest, depths[i]);
        }
        if (!(nearest > 0 && farthest < nearest * Deep))
            return {true, 0, 0};
        round.share = min((Deep - farthest / nearest) / (Deep - Shallow), 1);
    }
    const auto faces = [](const float(&values)[3][RoundForm::Count]) {
        return load(values[0], values[1], values[2]);
    };
    const DrawnPicture::Level& full = texture.picture.levels[0];
    const float width = static_cast<float>(full.width) * texture.inverseScales[0] * upright.inverseVolume,
                height = static_cast<float>(full.height) * texture.inverseScales[1] * upright.inverseVolume,
                across = 1 / view.focalLength;
    const Vector<F8> middles = place(faces(form.middles));
    const F8 scales = findTexelSize(view, normalised(turned(faces(form.normals), upright.axes)),
                                    turned(faces(form.uGrows), upright.axes) * width,
                                    turned(faces(form.vGrows), upright.axes) * height,
                                    Vector<F8>{middles.x * across, middles.y * across, middles.z});
    for (int i = 0; i < 8; ++i)
        round.scale = max(scales[i] * sharpnessOf(frame), round.scale); // in this order also without a number
    return round;
}

F8 blendLevels(const DrawnPicture& picture, F8 scales)
{
    F8 levels{};
    for (int i = 1; i < picture.levelCount; ++i) {
        const F8 way = Steps.first[i] - scales;
        if (!bits(way > 0.0f))
            break;
        levels += clamp(way * Steps.inverseWay[i], 0, 1);
    }
    return levels;
}

} // namespace qorin::QORIN_LEVEL
