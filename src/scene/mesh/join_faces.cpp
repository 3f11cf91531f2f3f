#include "scene/mesh/join_faces.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <optional>

namespace qorin {

namespace {

// Nobody can tell what differs by less: by this part of a length or of a picture, or by this in a direction.
constexpr float SamePlace = 1e-5f, SameTexel = 2e-5f, SameLight = 1e-3f, SameGrain = 0.02f;

// What changes along a face.
struct Values {
    Vect2 texCoord;
    Vect3 normal, tangent;

    bool isLike(const Values& other) const
    {
        return std::abs(texCoord.x - other.texCoord.x) <= SameTexel &&
               std::abs(texCoord.y - other.texCoord.y) <= SameTexel &&
               length(normal - other.normal) <= SameLight && length(tangent - other.tangent) <= SameGrain;
    }
};
Values operator+(const Values& a, const Values& b)
{
    return {a.texCoord + b.texCoord, a.normal + b.normal, a.tangent + b.tangent};
}
Values operator-(const Values& a, const Values& b)
{
    return {a.texCoord - b.texCoord, a.normal - b.normal, a.tangent - b.tangent};
}
Values operator*(const Values& a, float factor)
{
    return {a.texCoord * factor, a.normal * factor, a.tangent * factor};
}

class FaceJoiner {
public:
    FaceJoiner(std::vector<DrawnFace>& faces, const DrawnCorners& corners) : faces_(faces), corners_(corners)
    {
    }

    void joinTriangles()
    {
        begin();
        for (std::uint32_t face = 0; face < faces_.size(); ++face)
            if (isThere(face) && faces_[face].isTriangle())
                joinTriangle(face);
        dropJoined();
    }

    // Takes away lines that run through flat quadrilaterals, from one border to another or around the mesh.
    void joinStrips()
    {
        begin();
        for (std::uint32_t face = 0; face < faces_.size(); ++face)
            for (int corner = 0; corner < 4 && isThere(face);)
                corner = removeLine({face, corner}) ? 0 : corner + 1;
        dropJoined();
    }

private:
    // The way from a corner of a face to the next one.
    struct Side {
        std::uint32_t face;
        int corner;

        bool operator==(const Side&) const = default;
    };
    // An edge as the two faces there see it. The second one goes along it the other way round.
    struct Edge {
        Side left, right;
    };

    // A damaged mesh may have all its faces at one corner. Where so many meet, nothing is joined.
    static constexpr std::uint32_t MostUsers = 64;

    void begin()
    {
        places_.resize(faces_.size());
        firstUsers_.assign(corners_.countPlaces() + 1, 0);
        const auto visitUses = [&](const auto& visit) {
            for (std::uint32_t face = 0; face < faces_.size(); ++face)
                for (int corner = 0; corner < countCorners(face); ++corner)
                    visit(face, places_[face][static_cast<std::size_t>(corner)]);
        };
        for (std::uint32_t face = 0; face < faces_.size(); ++face)
            for (std::size_t corner = 0; corner < 4; ++corner)
                places_[face][corner] = corners_.placeOf(faces_[face].corners[corner]);
        visitUses([&](std::uint32_t, std::uint32_t place) { ++firstUsers_[place]; });
        std::partial_sum(firstUsers_.begin(), firstUsers_.end(), firstUsers_.begin());
        users_.resize(firstUsers_.back());
        visitUses([&](std::uint32_t face, std::uint32_t place) { users_[--firstUsers_[place]] = face; });
        joined_.resize(faces_.size());
        std::iota(joined_.begin(), joined_.end(), 0);
        haveFailed_.assign(faces_.size(), {});
        lines_.assign(faces_.size(), 0);
        lineCount_ = 0;
    }

    void dropJoined()
    {
        std::size_t kept = 0;
        for (std::uint32_t face = 0; face < faces_.size(); ++face)
            if (isThere(face))
                faces_[kept++] = faces_[face];
        faces_.resize(kept);
    }

    bool isThere(std::uint32_t face) const { return joined_[face] == face; }
    std::uint32_t find(std::uint32_t face)
    {
        while (!isThere(face))
            face = joined_[face] = joined_[joined_[face]];
        return face;
    }

    int countCorners(std::uint32_t face) const { return faces_[face].isTriangle() ? 3 : 4; }
    Side follow(const Side& side, int steps) const
    {
        return {side.face, (side.corner + steps) % countCorners(side.face)};
    }
    std::uint32_t startOf(const Side& side) const
    {
        return places_[side.face][static_cast<std::size_t>(side.corner)];
    }
    std::uint32_t endOf(const Side& side) const { return startOf(follow(side, 1)); }
    std::uint32_t countUsers(std::uint32_t place) const
    {
        return firstUsers_[place + 1] - firstUsers_[place];
    }

    // The same edge in the face beyond. None when there are several.
    std::optional<Side> findOpposite(const Side& side)
    {
        const std::uint32_t start = startOf(side), end = endOf(side),
                            place = countUsers(start) < countUsers(end) ? start : end;
        if (countUsers(place) > MostUsers)
            return {};
        std::optional<Side> found;
        for (std::uint32_t i = firstUsers_[place]; i < firstUsers_[place + 1]; ++i) {
            const std::uint32_t face = find(users_[i]);
            if (face == side.face)
                continue;
            for (Side other{face, 0}; other.corner < countCorners(face); ++other.corner) {
                const std::uint32_t otherStart = startOf(other), otherEnd = endOf(other);
                if ((otherStart != end || otherEnd != start) && (otherStart != start || otherEnd != end))
                    continue;
                if (found || otherStart != end)
                    return {};
                found = other;
            }
        }
        return found;
    }

    // Where a side begins.
    const ShapeCorner& cornerAt(const Side& side) const
    {
        return faces_[side.face].corners[static_cast<std::size_t>(side.corner)];
    }
    const Vect3& positionAt(const Side& side) const { return corners_.positionAt(startOf(side)); }
    Values valuesAt(const Side& side) const
    {
        const ShapeCorner& corner = cornerAt(side);
        Values values;
        if (corners_.haveTexCoords()) {
            values.texCoord = corners_.texCoordOf(corner);
            values.tangent = corners_.tangentOf(corner);
        }
        if (corners_.haveNormals())
            values.normal = corners_.normalOf(corner);
        return values;
    }

    // Whether a point continues the plane through the corners of a face from `side` on, and all values with
    // it.
    bool continuesFace(const Side& side, const Side& added) const
    {
        const Side second = follow(side, 1), third = follow(side, 2);
        const Vect3 &origin = positionAt(side), a = positionAt(second) - origin,
                    b = positionAt(third) - origin, way = positionAt(added) - origin,
                    &normal = faces_[side.face].normal;
        if (std::abs(dot(way, normal)) > SamePlace * length(way))
            return false;
        const float area = dot(cross(a, b), normal), alongA = dot(cross(way, b), normal) / area,
                    alongB = dot(cross(a, way), normal) / area;
        const Values first = valuesAt(side);
        return valuesAt(added).isLike(first + (valuesAt(second) - first) * alongA +
                                      (valuesAt(third) - first) * alongB);
    }

    // Whether the corner between two others is only a stop on a straight way.
    bool isOnTheWay(const Side& from, const Side& stop, const Side& to) const
    {
        const Vect3 way = positionAt(to) - positionAt(from), part = positionAt(stop) - positionAt(from);
        const float size = dot(way, way), along = dot(part, way) / size;
        if (!(along > 0 && along < 1) || length(part - way * along) > SamePlace * std::sqrt(size))
            return false;
        const Values start = valuesAt(from);
        return valuesAt(stop).isLike(start + (valuesAt(to) - start) * along);
    }

    bool haveSameLight(const Edge& edge) const
    {
        return length(faces_[edge.left.face].normal - faces_[edge.right.face].normal) <= SameLight;
    }
    bool haveSameValues(const Edge& edge) const
    {
        return valuesAt(edge.left).isLike(valuesAt(follow(edge.right, 1))) &&
               valuesAt(follow(edge.left, 1)).isLike(valuesAt(edge.right));
    }

    // The right face becomes a part of the left one.
    void join(const Edge& edge, const std::array<Side, 4>& corners)
    {
        DrawnFace joined = faces_[edge.left.face];
        std::array<std::uint32_t, 4> places;
        joined.center = {};
        for (std::size_t i = 0; i < 4; ++i) {
            joined.corners[i] = cornerAt(corners[i]);
            places[i] = startOf(corners[i]);
            joined.center += positionAt(corners[i]) / 4;
        }
        faces_[edge.left.face] = joined;
        places_[edge.left.face] = places;
        joined_[edge.right.face] = edge.left.face;
    }

    bool isConvexWith(const std::array<Side, 4>& corners, const Vect3& normal) const
    {
        return isConvexQuad(positionAt(corners[0]), positionAt(corners[1]), positionAt(corners[2]),
                            positionAt(corners[3]), normal);
    }

    // The other half of a rectangle lies beyond the longest side, and so does this one, seen from there.
    void joinTriangle(std::uint32_t face)
    {
        const Side side = findLongest(face);
        const std::optional<Side> opposite = findOpposite(side);
        if (!opposite || !faces_[opposite->face].isTriangle())
            return;
        const Edge edge{side, *opposite};
        const Side longest = findLongest(opposite->face), added = follow(*opposite, 2);
        if (!haveSameLight(edge) || lengthOf(longest) > lengthOf(side) || !haveSameValues(edge) ||
            !continuesFace(side, added))
            return;
        const std::array<Side, 4> corners{follow(side, 2), side, added, follow(side, 1)};
        if (isConvexWith(corners, faces_[face].normal))
            join(edge, corners);
    }
    float lengthOf(const Side& side) const { return length(positionAt(follow(side, 1)) - positionAt(side)); }
    Side findLongest(std::uint32_t face) const
    {
        Side longest{face, 0};
        for (const int corner : {1, 2})
            if (lengthOf({face, corner}) > lengthOf(longest))
                longest.corner = corner;
        return longest;
    }

    // The corners of both faces together, without those of the edge.
    std::array<Side, 4> cornersAround(const Edge& edge) const
    {
        return {follow(edge.left, 2), follow(edge.left, 3), follow(edge.right, 2), follow(edge.right, 3)};
    }

    bool canGo(const Edge& edge) const
    {
        if (faces_[edge.left.face].isTriangle() || faces_[edge.right.face].isTriangle() ||
            !haveSameLight(edge))
            return false;
        const auto [a, b, c, d] = cornersAround(edge);
        return haveSameValues(edge) && continuesFace(edge.left, b) && continuesFace(edge.right, d) &&
               isOnTheWay(b, edge.left, c) && isOnTheWay(d, edge.right, a) &&
               isConvexWith({a, b, c, d}, faces_[edge.left.face].normal);
    }

    // An edge can only go with all that continue it, up to where the mesh ends or the line closes.
    bool removeLine(const Side& first)
    {
        if (!canBeOnLine(startOf(first)) || !canBeOnLine(endOf(first)))
            return false;
        const std::optional<Side> opposite = findOpposite(first);
        if (!opposite)
            return false;
        ++lineCount_;
        line_.clear();
        const Edge edge{first, *opposite};
        if (!take(edge) || !(walk(edge) && (isClosed() || walk({edge.right, edge.left}))))
            return false;
        for (const Edge& gone : line_)
            joinAcross(gone);
        return true;
    }

    bool isClosed() const
    {
        const Edge &first = line_.front(), &last = line_.back();
        return line_.size() > 2 && endOf(last.left) == startOf(first.left);
    }

    // Where a line ends, two faces meet, and four on its way.
    bool canBeOnLine(std::uint32_t place) const
    {
        const std::uint32_t users = countUsers(place);
        return users == 2 || users == 4;
    }

    // Takes the edges that follow one, up to the end of the line.
    bool walk(Edge edge)
    {
        while (countUsers(endOf(edge.left)) != 2) {
            if (!canBeOnLine(endOf(edge.left)))
                return false;
            const std::optional<Side> left = findOpposite(follow(edge.left, 1)),
                                      right = findOpposite(follow(edge.right, 3));
            if (!left || !right)
                return false;
            const Edge next{follow(*left, 1), follow(*right, countCorners(right->face) - 1)};
            if (next.left == line_.front().left)
                return true;
            if (endOf(next.left) != startOf(next.right) || !take(next))
                return false;
            edge = next;
        }
        return true;
    }

    // A line that fails once fails wherever one begins, and so does one that meets itself.
    bool take(const Edge& edge)
    {
        bool &left = failed(edge.left), &right = failed(edge.right);
        const bool isNew = edge.left.face != edge.right.face && !left && !right &&
                           lines_[edge.left.face] != lineCount_ && lines_[edge.right.face] != lineCount_;
        left = right = true;
        lines_[edge.left.face] = lines_[edge.right.face] = lineCount_;
        line_.push_back(edge);
        return isNew && canGo(edge);
    }
    bool& failed(const Side& side) { return haveFailed_[side.face][static_cast<std::size_t>(side.corner)]; }

    void joinAcross(const Edge& edge)
    {
        const std::array<bool, 4> haveFailed{
            failed(follow(edge.left, 2)), failed(follow(edge.left, 3)) || failed(follow(edge.right, 1)),
            failed(follow(edge.right, 2)), failed(follow(edge.right, 3)) || failed(follow(edge.left, 1))};
        join(edge, cornersAround(edge));
        haveFailed_[edge.left.face] = haveFailed;
    }

    std::vector<DrawnFace>& faces_;
    const DrawnCorners& corners_;
    std::vector<std::array<std::uint32_t, 4>> places_; // of the faces' corners
    std::vector<std::uint32_t> firstUsers_, users_;    // of each place, the faces that have a corner there
    std::vector<std::uint32_t> joined_;           // with each face, the one that it is a part of, or itself
    std::vector<std::array<bool, 4>> haveFailed_; // by face and side
    std::vector<std::uint32_t> lines_;            // the last one that each face was a neighbour of
    std::uint32_t lineCount_ = 0;
    std::vector<Edge> line_;
};

} // namespace

void joinFlatFaces(std::vector<DrawnFace>& faces, const DrawnCorners& corners)
{
    FaceJoiner joiner(faces, corners);
    if (std::ranges::any_of(faces, &DrawnFace::isTriangle))
        joiner.joinTriangles();
    if (!std::ranges::all_of(faces, &DrawnFace::isTriangle))
        joiner.joinStrips();
}

bool isConvexQuad(const Vect3& a, const Vect3& b, const Vect3& c, const Vect3& d, const Vect3& normal)
{
    const auto turnsLeft = [&](const Vect3& from, const Vect3& over, const Vect3& to) {
        return dot(cross(normalised(over - from), normalised(to - over)), normal) > 0;
    };
    return turnsLeft(a, b, c) && turnsLeft(b, c, d) && turnsLeft(c, d, a) && turnsLeft(d, a, b);
}

} // namespace qorin
