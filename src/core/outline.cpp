#include "core/outline.h"

#include <algorithm>
#include <utility>

namespace qorin {

namespace {

const Vect2& pointAt(const PointList& outline, std::size_t index) { return outline[index % outline.size()]; }
const Vect2& pointBefore(const PointList& outline, std::size_t index)
{
    return pointAt(outline, index + outline.size() - 1);
}

// Positive where b is a corner to the left.
float turn(Vect2 a, Vect2 b, Vect2 c) { return cross(b - a, c - b); }

bool isReflex(const PointList& outline, std::size_t index)
{
    return turn(pointBefore(outline, index), pointAt(outline, index), pointAt(outline, index + 1)) < 0;
}

// Without points that equal their predecessor or lie on the straight way to their successor.
PointList cornersOf(PointList outline)
{
    outline.erase(std::unique(outline.begin(), outline.end()), outline.end());
    PointList corners;
    for (std::size_t i = 0; i < outline.size(); ++i) {
        const Vect2 in = normalised(outline[i] - pointBefore(outline, i));
        const Vect2 out = normalised(pointAt(outline, i + 1) - outline[i]);
        const bool isStraight = dot(in, out) > 0 && std::abs(cross(in, out)) < 0.001f;
        if (outline[i] != pointBefore(outline, i) && !isStraight)
            corners.push_back(outline[i]);
    }
    return corners;
}

bool segmentsMeet(Vect2 a, Vect2 b, Vect2 c, Vect2 d)
{
    const float determinant = cross(b - a, d - c);
    if (determinant == 0)
        return false;
    const float onFirst = cross(c - a, d - c) / determinant, onSecond = cross(c - a, b - a) / determinant;
    return onFirst >= 0 && onFirst <= 1 && onSecond >= 0 && onSecond <= 1;
}

// Edges that end where the chord does are no obstacle to it.
bool crossesOutline(const PointList& outline, Vect2 from, Vect2 to)
{
    for (std::size_t i = 0; i < outline.size(); ++i) {
        const Vect2 start = outline[i], end = pointAt(outline, i + 1);
        const bool isJoined = start == from || start == to || end == from || end == to;
        if (!isJoined && segmentsMeet(from, to, start, end))
            return true;
    }
    return false;
}

bool isInside(const PointList& outline, Vect2 point)
{
    bool inside = false;
    for (std::size_t i = 0; i < outline.size(); ++i) {
        const Vect2 a = outline[i], b = pointAt(outline, i + 1);
        if ((a.y < point.y) != (b.y < point.y) && point.x > a.x + (b.x - a.x) * (point.y - a.y) / (b.y - a.y))
            inside = !inside;
    }
    return inside;
}

// How many points from `start` on are the corners of a convex piece.
std::size_t convexRun(const PointList& outline, std::size_t start)
{
    const std::size_t count = outline.size();
    const Vect2 tip = pointAt(outline, start), second = pointAt(outline, start + 1);
    std::size_t size = 2;
    while (size < count) {
        const Vect2 next = pointAt(outline, start + size);
        // The last chord is an edge of the outline.
        const bool isEdge = size == count - 1;
        if (turn(next, tip, second) < 0 ||
            (!isEdge && (crossesOutline(outline, tip, next) || !isInside(outline, (tip + next) * 0.5f))))
            break;
        ++size;
        if (isReflex(outline, start + size - 1))
            break;
    }
    return size;
}

struct Run {
    std::size_t start = 0, size = 3;
};

// Pieces that start at a reflex corner take it away, the sooner the better.
Run findConvexRun(const PointList& outline)
{
    for (const auto& [fromReflex, leastSize] : {std::pair(true, 4u), {true, 3u}, {false, 3u}})
        for (std::size_t start = 0; start < outline.size(); ++start)
            if (isReflex(outline, start) == fromReflex)
                if (const std::size_t size = convexRun(outline, start); size >= leastSize)
                    return {start, size};
    return {};
}

} // namespace

std::vector<bool> markSmooth(const PointList& outline, float angle)
{
    std::vector<bool> isSmooth;
    for (std::size_t i = 0; i < outline.size(); ++i) {
        const Vect2 in = normalised(outline[i] - pointBefore(outline, i));
        const Vect2 out = normalised(pointAt(outline, i + 1) - outline[i]);
        isSmooth.push_back(std::cos(angle) <= dot(in, out));
    }
    return isSmooth;
}

PolygonState preparePolygon(PointList& polygon)
{
    polygon = cornersOf(polygon);
    if (polygon.size() < 3)
        return PolygonState::TooFewPoints;
    float area = 0;
    for (std::size_t i = 0; i < polygon.size(); ++i) {
        const Vect2 start = polygon[i], end = pointAt(polygon, i + 1);
        if (crossesOutline(polygon, start, end))
            return PolygonState::CrossesItself;
        area += cross(start - polygon[0], end - polygon[0]);
    }
    if (area == 0)
        return PolygonState::WithoutArea;
    if (area < 0)
        std::reverse(polygon.begin(), polygon.end());
    return PolygonState::Ready;
}

PointList splitConvex(PointList& polygon)
{
    if (polygon.size() <= 3)
        return std::exchange(polygon, {});
    const Run run = findConvexRun(polygon);
    if (run.size == polygon.size())
        return std::exchange(polygon, {});
    std::rotate(polygon.begin(), polygon.begin() + static_cast<std::ptrdiff_t>(run.start), polygon.end());
    const auto last = polygon.begin() + static_cast<std::ptrdiff_t>(run.size) - 1;
    PointList piece(polygon.begin(), last + 1);
    // The rest goes on along the cut.
    polygon.erase(polygon.begin() + 1, last);
    polygon = cornersOf(polygon);
    return cornersOf(piece);
}

} // namespace qorin
