#include "render/kernels/kernels.h"
#include "render/kernels/tile_faces.h"

namespace qorin::QORIN_LEVEL {

namespace {

struct Extent {
    F8 left = all(1e30f), bottom = left, right = all(-1e30f), top = right;

    void add(I8 lanes, F8 x, F8 y)
    {
        left = lanes ? min(x, left) : left;
        bottom = lanes ? min(y, bottom) : bottom;
        right = lanes ? max(x, right) : right;
        top = lanes ? max(y, top) : top;
    }
};

// Where the edges along one axis go through the near plane. Each corner looks at the one on the other end.
void addCuts(Extent& extent, F8 x, F8 y, F8 z, F8 otherX, F8 otherY, F8 otherZ, float near)
{
    const F8 way = (near - z) / (otherZ - z);
    extent.add((z > near) & (otherZ <= near), (x + (otherX - x) * way) / near,
               (y + (otherY - y) * way) / near);
}

} // namespace

bool findRectangle(const FrameView& view, const PlacedShape& shape, const Box3& box,
                   PixelRectangle& rectangle)
{
    const Vector<F8> corners = findBoxCorners(box);
    const auto place = [&](int part) {
        return corners.x * shape.axes[0][part] +
               (corners.y * shape.axes[1][part] + (corners.z * shape.axes[2][part] + shape.origin[part]));
    };
    const F8 x = place(0), y = place(1), z = place(2);
    Extent extent;
    if (view.isParallel) {
        rectangle.nearest = -smallest(z);
        rectangle.reachesNear = rectangle.nearest >= view.nearestKey;
        if (!(-largest(z) < view.nearestKey && rectangle.nearest > view.farthestKey))
            return false;
        extent.add(allInts(-1), x, y);
    } else {
        const float near = 1 / view.nearestKey, nearestZ = smallest(z);
        const I8 isSeen = z > near;
        if (!bits(isSeen))
            return false;
        rectangle.reachesNear = !(nearestZ > near);
        rectangle.nearest = rectangle.reachesNear ? view.nearestKey : 1 / nearestZ;
        if (!(rectangle.nearest > view.farthestKey))
            return false;
        extent.add(isSeen, x / z, y / z);
        if (rectangle.reachesNear) {
            const auto along = [&](auto swap) { addCuts(extent, x, y, z, swap(x), swap(y), swap(z), near); };
            along([](F8 v) { return __builtin_shufflevector(v, v, 1, 0, 3, 2, 5, 4, 7, 6); });
            along([](F8 v) { return __builtin_shufflevector(v, v, 2, 3, 0, 1, 6, 7, 4, 5); });
            along([](F8 v) { return __builtin_shufflevector(v, v, 4, 5, 6, 7, 0, 1, 2, 3); });
        }
    }
    // The pixels that the extent touches, with a little slack for the rounding. What is no number is out of
    // sight.
    const float middleX = static_cast<float>(view.width) / 2 - view.middleX,
                halfHeight = static_cast<float>(view.height) / 2;
    const float left = smallest(extent.left) + middleX - 0.01f,
                bottom = smallest(extent.bottom) + halfHeight - 0.01f,
                right = largest(extent.right) + middleX + 0.01f,
                top = largest(extent.top) + halfHeight + 0.01f;
    const auto width = static_cast<float>(view.width), height = static_cast<float>(view.height);
    if (!(left < width && right >= 0 && bottom < height && top >= 0))
        return false;
    const auto inside = [](float pixel, float size) {
        return static_cast<std::int16_t>(pixel > 0 ? pixel < size ? pixel : size - 1 : 0);
    };
    rectangle.left = inside(left, width);
    rectangle.right = inside(right, width);
    rectangle.bottom = inside(bottom, height);
    rectangle.top = inside(top, height);
    return true;
}

// The normals lie in a cone, and the points in a ball around the middle of the box.
bool looksAway(const MeshCluster& cluster, const Vector<float>& eye, bool isDirection)
{
    const float spread = cluster.spread;
    if (spread >= 1)
        return false;
    Vector<float> way = eye;
    float radius = 0;
    if (!isDirection) {
        const Vector<float> low = vectorOf(cluster.box.min), high = vectorOf(cluster.box.max),
                            size = high - low;
        way = way - (low + high) * 0.5f;
        radius = sqrt(dot(size, size)) / 2;
    }
    const float along = dot(way, vectorOf(cluster.axis)), across = dot(way, way) - along * along;
    return along * sqrt(1 - spread * spread) + sqrt(max(across, 0.0f)) * spread < -radius;
}

bool looksAway(const PlacedShape& shape, const MeshCluster& cluster)
{
    return looksAway(cluster, vectorOf(shape.eye), shape.isSeenInParallel);
}

} // namespace qorin::QORIN_LEVEL
