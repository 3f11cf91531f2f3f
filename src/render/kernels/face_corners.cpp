#include "render/kernels/face_corners.h"

#include "render/kernels/picture_lookup.h"
#include "scene/texture_projection.h"

namespace qorin::QORIN_LEVEL {

namespace {

// Points count within their cluster.
std::uint32_t firstPointOf(const FaceRun& run)
{
    const MeshCluster* cluster = run.shape->mesh->clusters + run.shape->firstCluster;
    const MeshCluster* const last = cluster + run.shape->clusterCount - 1;
    while (cluster != last && cluster[1].firstFace <= run.face)
        ++cluster;
    return cluster->firstPoint;
}

struct Point {
    float x, y;
};
Point operator-(Point a, Point b) { return {a.x - b.x, a.y - b.y}; }
Point operator+(Point a, Point b) { return {a.x + b.x, a.y + b.y}; }

// The two ways across a face.
struct Sides {
    Point first, second;

    Sides(const Point (&corners)[4], bool isTriangle)
        : first(corners[1] - corners[0]),
          second(corners[2] - corners[0])
    {
        if (!isTriangle) { // twice the middle of opposite edges, which perspective makes unequal
            first = first + (corners[2] - corners[3]);
            second = (corners[3] - corners[0]) + (corners[2] - corners[1]);
        }
    }
};

void findPicturePoints(const FaceRun& run, const FaceCorners& corners, const DrawnTexture& texture,
                       Point (&points)[4])
{
    if (!texture.projection) {
        const Vect2* const texCoords = run.shape->mesh->texCoords[run.face].corners;
        for (int i = 0; i < 4; ++i)
            points[i] = {texCoords[i].x, texCoords[i].y};
        return;
    }
    Vector<F8> lanes{};
    for (int i = 0; i < 4; ++i) {
        lanes.x[i] = corners.points[i].x;
        lanes.y[i] = corners.points[i].y;
        lanes.z[i] = corners.points[i].z;
    }
    const PicturePlace place =
        projectPoints(*texture.projection, toTextureSpace(*run.shape->textureSpace, lanes));
    const bool goesRound = texture.projection->kind > 3;
    for (int i = 0; i < 4; ++i) {
        points[i] = {place.u[i], place.v[i]};
        // Where a turn ends and the next one begins, the face lies on both sides.
        if (const float way = points[i].x - points[0].x; goesRound && (way > 0.5f || way < -0.5f))
            points[i].x -= way > 0 ? 1 : -1;
    }
}

} // namespace

FaceCorners findCorners(const FrameView& view, const FaceRun& run)
{
    const PlacedShape& shape = *run.shape;
    const MeshArrays& mesh = *shape.mesh;
    const std::uint32_t firstPoint = firstPointOf(run);
    const float across = 1 / view.focalLength;
    FaceCorners corners;
    for (int i = 0; i < 4; ++i) {
        const std::uint32_t point = firstPoint + mesh.corners[i][run.face];
        const Vector<float> placed =
            turned(Vector<float>{mesh.x[point], mesh.y[point], mesh.z[point]}, shape.axes) +
            Vector<float>{shape.origin[0], shape.origin[1], shape.origin[2]};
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
    const auto share = [](F8 value) { return clamp(value, 0, 1); };
    if (isTriangle_) {
        weights[1] = share(dot(fromFirst, along_[0]));
        weights[2] = share(dot(fromFirst, along_[1]));
        weights[0] = share(1.0f - weights[1] - weights[2]);
        weights[3] = all(0);
        return;
    }
    // The line through the point that runs with the left and the right side ends on the other two.
    const Vector<F8> line = isParallel_ ? Vector<F8>{} + meeting_ : point - meeting_;
    const F8 toBottom = -dot(fromFirst, across_[0]) / dot(line, across_[0]),
             toTop = -dot(fromThird, across_[1]) / dot(line, across_[1]);
    const F8 bottom = dot(fromFirst + line * toBottom, along_[0]),
             top = dot(fromThird + line * toTop, along_[1]);
    const F8 height = toBottom / (toBottom - toTop);
    weights[0] = share((1.0f - height) * (1.0f - bottom));
    weights[1] = share((1.0f - height) * bottom);
    weights[2] = share(height * (1.0f - top));
    weights[3] = share(height * top);
}

float findTextureScale(const FrameData& frame, const FaceRun& run, const FaceCorners& corners,
                       const DrawnTexture& texture)
{
    constexpr float FullSize = 1e9f;
    // A little sharper than one texel for each pixel, since the next smaller form shows much less.
    constexpr float Sharpness = 1.27f;

    Point seen[4], onPicture[4];
    for (int i = 0; i < 4; ++i) {
        const Vector<float>& corner = corners.points[i];
        if (!frame.view.isParallel && !(corner.z * frame.view.nearestKey > 1))
            return FullSize; // the face reaches the eye
        const float size = frame.view.isParallel ? 1 : frame.view.focalLength / corner.z;
        seen[i] = {corner.x * size, corner.y * size};
    }
    findPicturePoints(run, corners, texture, onPicture);
    const Sides pixels(seen, corners.isTriangle), picture(onPicture, corners.isTriangle);

    // How the texel changes from one pixel to the next, to the right and upwards; and where it does so most.
    const DrawnPicture::Level& full = texture.picture.levels[0];
    const float area = pixels.first.x * pixels.second.y - pixels.first.y * pixels.second.x;
    const float columns = static_cast<float>(full.width) * texture.inverseScales[0] / area,
                rows = static_cast<float>(full.height) * texture.inverseScales[1] / area;
    const Point right{(picture.first.x * pixels.second.y - picture.second.x * pixels.first.y) * columns,
                      (picture.first.y * pixels.second.y - picture.second.y * pixels.first.y) * rows},
        up{(picture.second.x * pixels.first.x - picture.first.x * pixels.second.x) * columns,
           (picture.second.y * pixels.first.x - picture.first.y * pixels.second.x) * rows};
    const float alongRight = right.x * right.x + right.y * right.y, alongUp = up.x * up.x + up.y * up.y,
                both = right.x * up.x + right.y * up.y, difference = alongRight - alongUp;
    const float most =
        (alongRight + alongUp + __builtin_sqrtf(difference * difference + 4 * both * both)) / 2;
    const float scale = Sharpness * frame.options.mipmapsScaling / __builtin_sqrtf(most);
    return scale < FullSize ? scale : FullSize;
}

int chooseLevel(const DrawnPicture& picture, float scale)
{
    constexpr float Step = 0.57735026f; // each level is smaller than the one before by the root of 3
    int level = 0;
    if (scale > 0.99f)
        return level;
    for (float size = 1; scale < size && level + 1 < picture.levelCount; size *= Step)
        ++level;
    return level;
}

} // namespace qorin::QORIN_LEVEL
