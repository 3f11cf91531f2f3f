#include "scene/mesh/drawn_mesh.h"

#include "scene/mesh/join_faces.h"
#include "scene/mesh/mesh_lines.h"
#include "scene/mesh/round_faces.h"
#include "scene/qor_shape.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <tuple>

namespace qorin {

namespace {

// The last two corners of a triangle are one.
FaceForm findForm(const std::array<Vect3, 4>& corners, bool isTriangle, const FaceTexCoords* texCoords)
{
    const auto& [a, b, c, d] = corners;
    FaceForm form;
    const Vect3 middle = isTriangle ? (a + b + c) / 3 : (a + b + c + d) / 4;
    form.middleX = middle.x;
    form.middleY = middle.y;
    form.middleZ = middle.z;
    const auto across = [isTriangle](const auto& values) {
        return isTriangle ? values[1] - values[0] : (values[1] - values[0] + values[2] - values[3]) / 2;
    };
    const auto upwards = [isTriangle](const auto& values) {
        return isTriangle ? values[2] - values[0] : (values[3] - values[0] + values[2] - values[1]) / 2;
    };
    const Vect3 right = across(corners), up = upwards(corners), normal = cross(right, up);
    const float scale = 1 / dot(normal, normal);
    if (!isTriangle) {
        const auto areaOf = [&](const Vect3& from, const Vect3& over, const Vect3& to) {
            return dot(cross(over - from, to - over), normal) * scale;
        };
        const float first = areaOf(d, a, b), second = areaOf(a, b, c), third = areaOf(b, c, d),
                    fourth = areaOf(c, d, a);
        form.firstShare = first / (first + third);
        form.secondShare = second / (second + fourth);
        form.isTriangle = 0;
    }
    if (texCoords) {
        const Vect2 placeRight = across(texCoords->corners), placeUp = upwards(texCoords->corners);
        const Vect3 alongRight = cross(up, normal) * scale, alongUp = cross(normal, right) * scale;
        const Vect3 u = alongRight * placeRight.x + alongUp * placeUp.x,
                    v = alongRight * placeRight.y + alongUp * placeUp.y;
        std::copy_n(&u.x, 3, form.uGrows);
        std::copy_n(&v.x, 3, form.vGrows);
    }
    return form;
}

} // namespace

class DrawnMesh::Builder {
public:
    Builder(DrawnMesh& mesh, const QorShape& shape)
        : mesh_(mesh),
          shape_(shape),
          corners_(shape),
          localPoints_(corners_.countPlaces(), NoPoint)
    {
    }

    void build()
    {
        faces_.reserve(shape_.getFaces().size());
        for (std::uint32_t face = 0; face < shape_.getFaces().size(); ++face)
            addFace(face);
        joinFlatFaces(faces_, corners_);
        if (!faces_.empty())
            split(faces_);
    }

    // Answers whether all faces are outer ones. Only those of smoothed meshes are told one by one.
    bool findOuterFaces()
    {
        constexpr std::size_t MostTested = 4096;
        if (faces_.size() > MostTested)
            return false;
        const float tolerance = 0.001f * length(shape_.getBox().size());
        bool areAll = true;
        auto face = faces_.begin();
        for (const MeshCluster& cluster : mesh_.clusters_) {
            for (std::uint32_t i = 0; i < cluster.faceCount; ++i, ++face) {
                const bool isOuter = !isAnythingBefore(*face, tolerance);
                areAll &= isOuter;
                if (corners_.haveNormals())
                    mesh_.traits_[cluster.firstFace + i].isOuter = isOuter;
                else if (!areAll)
                    return false;
            }
        }
        return areAll;
    }

    // Six faces that meet at all edges, between points at all corners. Only for what has no other than outer
    // faces: the sides of a room look inwards.
    bool isBox() const
    {
        if (mesh_.clusters_.size() != 1 || mesh_.clusters_[0].faceCount != 6 ||
            mesh_.clusters_[0].pointCount != 8)
            return false;
        const Box3& box = mesh_.clusters_[0].box;
        unsigned found = 0;
        for (std::size_t i = 0; i < 8; ++i) {
            const Vect3 point{mesh_.x_[i], mesh_.y_[i], mesh_.z_[i]};
            unsigned corner = 0;
            for (int axis = 0; axis < 3; ++axis) {
                if (point[axis] != box.min[axis] && point[axis] != box.max[axis])
                    return false;
                corner |= static_cast<unsigned>(point[axis] == box.max[axis]) << axis;
            }
            found |= 1u << corner;
        }
        std::uint64_t ways = 0, waysBack = 0; // along the edges, from one point to the next
        for (std::size_t face = 0; face < 6; ++face) {
            for (std::size_t i = 0; i < 4; ++i) {
                const int from = mesh_.corners_[i][face], to = mesh_.corners_[(i + 1) % 4][face];
                ways |= std::uint64_t{from != to} << (8 * from + to);
                waysBack |= std::uint64_t{1} << (8 * to + from);
            }
        }
        return found == 0xFF && ways == waysBack && std::popcount(ways) == 24;
    }

private:
    static constexpr std::uint32_t NoPoint = 0xFFFFFFFF;

    void addFace(std::uint32_t source)
    {
        const std::size_t count = shape_.getFaces()[source].count;
        if (count == 3 || (count == 4 && isFlatAndConvex(source))) {
            const auto last = static_cast<std::uint8_t>(count - 1);
            addPart(source, {0, 1, 2, last});
        } else if (count == 4) {
            addPart(source, {0, 1, 2, 2});
            addPart(source, {0, 2, 3, 3});
        }
    }

    void addPart(std::uint32_t source, const std::array<std::uint8_t, 4>& corners)
    {
        DrawnFace face;
        for (std::size_t i = 0; i < 4; ++i)
            face.corners[i] = {source, corners[i]};
        const auto& [a, b, c, d] = positionsOf(face);
        face.center = (a + b + c + d) / 4;
        face.normal = normalAcross(a, b, c, face.isTriangle() ? a : d);
        // A face without area shows nothing, and one with a corner that is no number cannot be drawn.
        if (length(face.normal) > 0.5f)
            faces_.push_back(face);
    }

    std::array<Vect3, 4> positionsOf(const DrawnFace& face) const
    {
        const auto at = [&](std::size_t corner) { return corners_.positionOf(face.corners[corner]); };
        return {at(0), at(1), at(2), at(3)};
    }

    // Nobody sees a bend of a thousandth of the diagonal.
    bool isFlatAndConvex(std::uint32_t source) const
    {
        const auto at = [&](std::uint8_t corner) { return corners_.positionOf({source, corner}); };
        const Vect3 a = at(0), b = at(1), c = at(2), d = at(3), normal = normalAcross(a, b, c, d);
        const float bend = std::abs(dot(b - a, normal)) * 2;
        return bend < 0.001f * std::max(length(c - a), length(d - b)) && isConvexQuad(a, b, c, d, normal);
    }

    static auto placeInShape(const DrawnFace& face)
    {
        const auto& [a, b, c, d] = face.corners;
        return std::tuple(a.face, a.corner, b.face, b.corner);
    }

    // Halves the faces along the widest side of where they are until they are few enough.
    void split(std::span<DrawnFace> faces)
    {
        if (faces.size() <= MostFaces)
            return addCluster(faces);
        Box3 box;
        for (const DrawnFace& face : faces)
            box.extend(face.center);
        const Vect3 size = box.size();
        const int axis = size.x >= size.y && size.x >= size.z ? 0 : size.y >= size.z ? 1 : 2;
        // Full clusters cost less than many that are half empty.
        const std::size_t half = (faces.size() / 2 + MostFaces - 1) / MostFaces * MostFaces;
        const std::size_t middle = std::min(half, faces.size() - 1);
        std::nth_element(faces.begin(), faces.begin() + static_cast<std::ptrdiff_t>(middle), faces.end(),
                         [axis](const DrawnFace& a, const DrawnFace& b) {
                             // The order of the shape decides between equals, so that every run gives the
                             // same clusters.
                             return a.center[axis] != b.center[axis] ? a.center[axis] < b.center[axis]
                                                                     : placeInShape(a) < placeInShape(b);
                         });
        split(faces.first(middle));
        split(faces.subspan(middle));
    }

    void addCluster(std::span<DrawnFace> faces)
    {
        std::sort(faces.begin(), faces.end(),
                  [](const DrawnFace& a, const DrawnFace& b) { return placeInShape(a) < placeInShape(b); });
        MeshCluster cluster;
        cluster.firstPoint = static_cast<std::uint32_t>(mesh_.x_.size());
        cluster.firstFace = countFaces();
        cluster.faceCount = static_cast<std::uint32_t>(faces.size());
        for (const DrawnFace& face : faces) {
            for (std::size_t corner = 0; corner < 4; ++corner)
                mesh_.corners_[corner].push_back(pointOf(face.corners[corner], cluster));
            cluster.hasQuadrilaterals |= !face.isTriangle();
            addAttributes(face);
        }
        for (const std::uint32_t place : usedPlaces_)
            localPoints_[place] = NoPoint;
        usedPlaces_.clear();
        findCone(faces, cluster);
        cluster.firstBoxes = static_cast<std::uint32_t>(mesh_.boxes_.size());
        if (faces.size() > LaneCount)
            addBoxes(faces);
        fillUp(cluster);
        mesh_.clusters_.push_back(cluster);
    }

    void addBoxes(std::span<const DrawnFace> faces)
    {
        std::array<Box3, MostFaces / LaneCount> boxes;
        for (std::size_t i = 0; i < faces.size(); ++i)
            for (const Vect3& corner : positionsOf(faces[i]))
                boxes[i / LaneCount].extend(corner);
        for (std::size_t first = 0; first * LaneCount < faces.size(); first += FaceBoxes::Count) {
            FaceBoxes& eight = mesh_.boxes_.emplace_back();
            for (std::size_t i = 0; i < FaceBoxes::Count; ++i) {
                for (int axis = 0; axis < 3; ++axis) {
                    eight.low[axis][i] = boxes[first + i].min[axis];
                    eight.high[axis][i] = boxes[first + i].max[axis];
                }
            }
        }
    }

    std::uint16_t pointOf(const ShapeCorner& corner, MeshCluster& cluster)
    {
        const std::uint32_t place = corners_.placeOf(corner);
        std::uint32_t& local = localPoints_[place];
        if (local == NoPoint) {
            local = cluster.pointCount++;
            usedPlaces_.push_back(place);
            const Vect3& position = corners_.positionAt(place);
            mesh_.x_.push_back(position.x);
            mesh_.y_.push_back(position.y);
            mesh_.z_.push_back(position.z);
            cluster.box.extend(position);
        }
        return static_cast<std::uint16_t>(local);
    }

    void addAttributes(const DrawnFace& face)
    {
        if (corners_.haveTexCoords()) {
            FaceTexCoords& texCoords = mesh_.texCoords_.emplace_back();
            FaceTangents& tangents = mesh_.tangents_.emplace_back();
            for (std::size_t corner = 0; corner < 4; ++corner) {
                texCoords.corners[corner] = corners_.texCoordOf(face.corners[corner]);
                tangents.corners[corner] = corners_.tangentOf(face.corners[corner]);
            }
            keepWithinPicture(texCoords);
        }
        if (corners_.haveNormals()) {
            FaceNormals& normals = mesh_.normals_.emplace_back();
            FaceTraits& traits = mesh_.traits_.emplace_back();
            for (std::size_t corner = 0; corner < 4; ++corner) {
                normals.corners[corner] = corners_.normalOf(face.corners[corner]);
                constexpr float Rounding = 1e-5f;
                traits.isCurved |= length(normals.corners[corner] - normals.corners[0]) > Rounding;
            }
        }
        if (corners_.haveTexCoords() || corners_.haveNormals())
            mesh_.forms_.push_back(findForm(positionsOf(face), face.isTriangle(),
                                            corners_.haveTexCoords() ? &mesh_.texCoords_.back() : nullptr));
    }

    // Many faces end where the picture does, or lie there as a whole. Rounding must not take them to its
    // other end.
    static void keepWithinPicture(FaceTexCoords& texCoords)
    {
        for (float Vect2::*const axis : {&Vect2::x, &Vect2::y}) {
            const auto [lowest, highest] = std::ranges::minmax(texCoords.corners, {}, axis);
            const float low = lowest.*axis, high = highest.*axis,
                        middle = low < high ? (low + high) / 2 : 0.5f;
            for (Vect2& corner : texCoords.corners)
                corner.*axis += std::clamp(middle - corner.*axis, -1e-5f, 1e-5f);
        }
    }

    static void findCone(std::span<const DrawnFace> faces, MeshCluster& cluster)
    {
        Vect3 sum;
        for (const DrawnFace& face : faces)
            sum += face.normal;
        cluster.axis = normalised(sum);
        float cosine = 1;
        for (const DrawnFace& face : faces)
            cosine = std::min(cosine, dot(face.normal, cluster.axis));
        // A little more than it is, so that no rounding hides a face that is seen from the side.
        if (cosine > 0.1f)
            cluster.spread = std::sqrt(std::max(0.0f, 1 - cosine * cosine)) + 0.001f;
    }

    bool isAnythingBefore(const DrawnFace& face, float tolerance) const
    {
        const float limit = dot(face.normal, face.center) + tolerance;
        return std::any_of(mesh_.clusters_.begin(), mesh_.clusters_.end(), [&](const MeshCluster& cluster) {
            return reachesBeyond(cluster, face.normal, limit);
        });
    }

    // The box tells it for nearly all clusters.
    bool reachesBeyond(const MeshCluster& cluster, const Vect3& normal, float limit) const
    {
        const Vect3 most = largerOfEach(normal * cluster.box.min, normal * cluster.box.max);
        if (most.x + most.y + most.z <= limit)
            return false;
        for (std::uint32_t i = cluster.firstPoint; i < cluster.firstPoint + cluster.pointCount; ++i)
            if (mesh_.x_[i] * normal.x + mesh_.y_[i] * normal.y + mesh_.z_[i] * normal.z > limit)
                return true;
        return false;
    }

    std::uint32_t countFaces() const { return static_cast<std::uint32_t>(mesh_.corners_[0].size()); }

    void fillUp(const MeshCluster& cluster)
    {
        while (mesh_.x_.size() % LaneCount != 0) {
            mesh_.x_.push_back(mesh_.x_[cluster.firstPoint]);
            mesh_.y_.push_back(mesh_.y_[cluster.firstPoint]);
            mesh_.z_.push_back(mesh_.z_[cluster.firstPoint]);
        }
        while (countFaces() % LaneCount != 0) {
            for (auto& corners : mesh_.corners_)
                corners.push_back(0);
            if (corners_.haveTexCoords()) {
                mesh_.texCoords_.emplace_back();
                mesh_.tangents_.emplace_back();
            }
            if (corners_.haveNormals()) {
                mesh_.normals_.emplace_back();
                mesh_.traits_.emplace_back();
            }
            if (corners_.haveTexCoords() || corners_.haveNormals())
                mesh_.forms_.emplace_back();
        }
    }

    DrawnMesh& mesh_;
    const QorShape& shape_;
    const DrawnCorners corners_;
    std::vector<DrawnFace> faces_;
    std::vector<std::uint32_t> localPoints_, usedPlaces_; // of the places, in the present cluster
};

DrawnMesh::DrawnMesh(const QorShape& shape)
{
    Builder builder(*this, shape);
    builder.build();
    const bool isConvex = builder.findOuterFaces();
    arrays_ = {clusters_.data(), static_cast<std::uint32_t>(clusters_.size()),
               isConvex,         isConvex && builder.isBox(),
               x_.data(),        y_.data(),
               z_.data(),        boxes_.data()};
    for (int corner = 0; corner < 4; ++corner)
        arrays_.corners[corner] = corners_[corner].data();
    if (!texCoords_.empty()) {
        arrays_.texCoords = texCoords_.data();
        arrays_.tangents = tangents_.data();
    }
    if (!normals_.empty()) {
        arrays_.normals = normals_.data();
        arrays_.traits = traits_.data();
    }
    if (!forms_.empty())
        arrays_.forms = forms_.data();
    if (arrays_.normals && arrays_.texCoords)
        areRound_ = findRoundFaces(arrays_, roundForm_);
    if (!areRound_.empty()) {
        arrays_.areRound = areRound_.data();
        arrays_.roundForm = &roundForm_;
    }
}

DrawnMesh::~DrawnMesh() = default;

const MeshLines& DrawnMesh::getLines(const QorShape& shape) const
{
    std::call_once(linesMade_, [&] { lines_ = std::make_unique<const MeshLines>(shape); });
    return *lines_;
}

} // namespace qorin
