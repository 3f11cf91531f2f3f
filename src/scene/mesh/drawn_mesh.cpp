#include "scene/mesh/drawn_mesh.h"

#include "scene/mesh/mesh_lines.h"
#include "scene/mesh/mesh_normals.h"
#include "scene/mesh/mesh_tangents.h"
#include "scene/mesh/point_cells.h"
#include "scene/qor_shape.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <optional>

namespace qorin {

// A face of the shape, or half of one, by the corners that it takes from there.
struct DrawnMesh::Face {
    std::uint32_t source;
    std::array<std::uint8_t, 4> corners;
    Vect3 center, normal;
};

namespace {

// The places of the vertices, and where they lie. Faces whose corners meet in a point come with a point for
// each, when a program has cut off the tip of a cone and left nothing of it. An edge between such points has
// no direction that anybody could rely on, so they are one here, for all faces.
struct DrawnPlaces : VertexPlaces {
    std::vector<Vect3> positions;

    explicit DrawnPlaces(const QorShape& shape)
        : VertexPlaces(findPlaces(shape.getVertices())),
          positions(count)
    {
        for (std::size_t i = 0; i < ofVertex.size(); ++i)
            positions[ofVertex[i]] = shape.getVertices()[i].position;
        joinTips(shape);
    }

private:
    void joinTips(const QorShape& shape)
    {
        std::vector<std::uint32_t> joined; // with each place, another one or itself
        const auto find = [&](std::uint32_t place) {
            while (joined[place] != place)
                place = joined[place] = joined[joined[place]];
            return place;
        };
        for (const ShapeFace& face : shape.getFaces()) {
            const std::optional<std::size_t> corner = findTip(face);
            if (!corner)
                continue;
            if (joined.empty()) {
                joined.resize(count);
                std::iota(joined.begin(), joined.end(), 0);
            }
            joined[find(ofVertex[face.vertices[*corner]])] = find(ofVertex[face.vertexAfter(*corner)]);
        }
        if (!joined.empty())
            for (std::uint32_t& place : ofVertex)
                place = find(place);
    }

    // The only edge of a quadrilateral that is nothing beside the others. A rod has two, and keeps them.
    std::optional<std::size_t> findTip(const ShapeFace& face) const
    {
        if (face.count != 4)
            return {};
        float lengths[4];
        for (std::size_t i = 0; i < 4; ++i)
            lengths[i] =
                length(positions[ofVertex[face.vertexAfter(i)]] - positions[ofVertex[face.vertices[i]]]);
        const float limit = 1e-5f * *std::max_element(lengths, lengths + 4);
        const auto isShort = [limit](float size) { return size < limit; };
        if (std::count_if(lengths, lengths + 4, isShort) != 1)
            return {};
        return std::find_if(lengths, lengths + 4, isShort) - lengths;
    }
};

// The last two corners of a triangle are one.
FaceForm findForm(const Vect3 (&corners)[4], bool isTriangle, const FaceTexCoords* texCoords)
{
    const auto& [a, b, c, d] = corners;
    FaceForm form;
    const Vect3 middle = isTriangle ? (a + b + c) / 3 : (a + b + c + d) / 4;
    form.middleX = middle.x;
    form.middleY = middle.y;
    form.middleZ = middle.z;
    const auto across = [isTriangle](const auto(&values)[4]) {
        return isTriangle ? values[1] - values[0] : (values[1] - values[0] + values[2] - values[3]) / 2;
    };
    const auto upwards = [isTriangle](const auto(&values)[4]) {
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
          places_(shape),
          normals_(cornerNormals(shape, faceNormals(shape))),
          hasTexCoords_(shape.hasTexCoords()),
          tangents_(hasTexCoords_ ? vertexTangents(shape) : std::vector<Vect3>()),
          localPoints_(places_.count, NoPoint)
    {
    }

    void build()
    {
        for (std::uint32_t face = 0; face < shape_.getFaces().size(); ++face)
            addFace(face);
        if (!faces_.empty())
            split(faces_);
    }

    // Whether no point lies in front of a face, but for a thousandth of the diagonal.
    bool isConvex() const
    {
        constexpr std::size_t MostTested = 4096;
        if (faces_.size() > MostTested)
            return false;
        const float tolerance = 0.001f * length(shape_.getBox().size());
        return std::all_of(faces_.begin(), faces_.end(), [&](const Face& face) {
            const float limit = dot(face.normal, face.center) + tolerance;
            return std::none_of(
                mesh_.clusters_.begin(), mesh_.clusters_.end(),
                [&](const MeshCluster& cluster) { return reachesBeyond(cluster, face.normal, limit); });
        });
    }

private:
    static constexpr std::uint32_t NoPoint = 0xFFFFFFFF;

    const Vect3& positionOf(std::uint32_t source, int corner) const
    {
        return places_.positions[places_.ofVertex[shape_.getFaces()[source].vertices[corner]]];
    }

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

    void addPart(std::uint32_t source, std::array<std::uint8_t, 4> corners)
    {
        const Vect3 &a = positionOf(source, corners[0]), &b = positionOf(source, corners[1]),
                    &c = positionOf(source, corners[2]), &d = positionOf(source, corners[3]);
        const Vect3 normal = normalAcross(a, b, c, corners[3] == corners[2] ? a : d);
        // A face without area shows nothing, and one with a corner that is no number cannot be drawn.
        if (length(normal) > 0.5f)
            faces_.push_back({source, corners, (a + b + c + d) / 4, normal});
    }

    // Nobody sees a bend of a thousandth of the diagonal.
    bool isFlatAndConvex(std::uint32_t source) const
    {
        const Vect3 &a = positionOf(source, 0), &b = positionOf(source, 1), &c = positionOf(source, 2),
                    &d = positionOf(source, 3);
        const Vect3 normal = normalAcross(a, b, c, d);
        const float bend = std::abs(dot(b - a, normal)) * 2;
        const auto turnsLeft = [&](const Vect3& from, const Vect3& over, const Vect3& to) {
            return dot(cross(normalised(over - from), normalised(to - over)), normal) > 0;
        };
        return bend < 0.001f * std::max(length(c - a), length(d - b)) && turnsLeft(a, b, c) &&
               turnsLeft(b, c, d) && turnsLeft(c, d, a) && turnsLeft(d, a, b);
    }

    // Halves the faces along the widest side of where they are until they are few enough.
    void split(std::span<Face> faces)
    {
        if (faces.size() <= MostFaces)
            return addCluster(faces);
        Box3 box;
        for (const Face& face : faces)
            box.extend(face.center);
        const Vect3 size = box.size();
        const int axis = size.x >= size.y && size.x >= size.z ? 0 : size.y >= size.z ? 1 : 2;
        // Full clusters cost less than many that are half empty.
        const std::size_t half = (faces.size() / 2 + MostFaces - 1) / MostFaces * MostFaces;
        const std::size_t middle = std::min(half, faces.size() - 1);
        std::nth_element(faces.begin(), faces.begin() + static_cast<std::ptrdiff_t>(middle), faces.end(),
                         [axis](const Face& a, const Face& b) {
                             // The order of the shape decides between equals, so that every run gives the
                             // same clusters.
                             return a.center[axis] != b.center[axis] ? a.center[axis] < b.center[axis]
                                                                     : a.source < b.source;
                         });
        split(faces.first(middle));
        split(faces.subspan(middle));
    }

    void addCluster(std::span<Face> faces)
    {
        std::sort(faces.begin(), faces.end(), [](const Face& a, const Face& b) {
            return a.source != b.source ? a.source < b.source : a.corners[1] < b.corners[1];
        });
        MeshCluster cluster;
        cluster.firstPoint = static_cast<std::uint32_t>(mesh_.x_.size());
        cluster.firstFace = countFaces();
        cluster.faceCount = static_cast<std::uint32_t>(faces.size());
        for (const Face& face : faces) {
            for (int corner = 0; corner < 4; ++corner)
                mesh_.corners_[corner].push_back(pointOf(face, corner, cluster));
            cluster.hasQuadrilaterals |= face.corners[3] != face.corners[2];
            addAttributes(face);
        }
        for (const std::uint32_t place : usedPlaces_)
            localPoints_[place] = NoPoint;
        usedPlaces_.clear();
        findCone(faces, cluster);
        fillUp(cluster);
        mesh_.clusters_.push_back(cluster);
    }

    std::uint16_t pointOf(const Face& face, int corner, MeshCluster& cluster)
    {
        const std::uint32_t vertex = shape_.getFaces()[face.source].vertices[face.corners[corner]];
        const std::uint32_t place = places_.ofVertex[vertex];
        std::uint32_t& local = localPoints_[place];
        if (local == NoPoint) {
            local = cluster.pointCount++;
            usedPlaces_.push_back(place);
            const Vect3& position = places_.positions[place];
            mesh_.x_.push_back(position.x);
            mesh_.y_.push_back(position.y);
            mesh_.z_.push_back(position.z);
            cluster.box.extend(position);
        }
        return static_cast<std::uint16_t>(local);
    }

    void addAttributes(const Face& face)
    {
        const ShapeFace& source = shape_.getFaces()[face.source];
        if (hasTexCoords_) {
            FaceTexCoords& texCoords = mesh_.texCoords_.emplace_back();
            FaceTangents& tangents = mesh_.tangents_.emplace_back();
            for (int corner = 0; corner < 4; ++corner) {
                const std::uint32_t vertex = source.vertices[face.corners[corner]];
                texCoords.corners[corner] = shape_.getVertices()[vertex].texCoord.value_or(Vect2());
                tangents.corners[corner] = tangents_[vertex];
            }
            keepWithinPicture(texCoords);
        }
        if (!normals_.empty()) {
            FaceNormals& normals = mesh_.normals_.emplace_back();
            for (int corner = 0; corner < 4; ++corner)
                normals.corners[corner] = normals_[face.source][face.corners[corner]];
        }
        if (hasTexCoords_ || !normals_.empty()) {
            const auto corner = [&](int i) { return positionOf(face.source, face.corners[i]); };
            mesh_.forms_.push_back(findForm({corner(0), corner(1), corner(2), corner(3)},
                                            face.corners[3] == face.corners[2],
                                            hasTexCoords_ ? &mesh_.texCoords_.back() : nullptr));
        }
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

    static void findCone(std::span<const Face> faces, MeshCluster& cluster)
    {
        Vect3 sum;
        for (const Face& face : faces)
            sum += face.normal;
        cluster.axis = normalised(sum);
        float cosine = 1;
        for (const Face& face : faces)
            cosine = std::min(cosine, dot(face.normal, cluster.axis));
        // A little more than it is, so that no rounding hides a face that is seen from the side.
        if (cosine > 0.1f)
            cluster.spread = std::sqrt(std::max(0.0f, 1 - cosine * cosine)) + 0.001f;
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
            if (hasTexCoords_) {
                mesh_.texCoords_.emplace_back();
                mesh_.tangents_.emplace_back();
            }
            if (!normals_.empty())
                mesh_.normals_.emplace_back();
            if (hasTexCoords_ || !normals_.empty())
                mesh_.forms_.emplace_back();
        }
    }

    DrawnMesh& mesh_;
    const QorShape& shape_;
    const DrawnPlaces places_;
    const std::vector<CornerNormals> normals_;
    const bool hasTexCoords_;
    const std::vector<Vect3> tangents_; // of the vertices
    std::vector<Face> faces_;
    std::vector<std::uint32_t> localPoints_, usedPlaces_; // of the places, in the present cluster
};

DrawnMesh::DrawnMesh(const QorShape& shape)
{
    Builder builder(*this, shape);
    builder.build();
    arrays_ = {clusters_.data(),   static_cast<std::uint32_t>(clusters_.size()),
               builder.isConvex(), x_.data(),
               y_.data(),          z_.data()};
    for (int corner = 0; corner < 4; ++corner)
        arrays_.corners[corner] = corners_[corner].data();
    if (!texCoords_.empty()) {
        arrays_.texCoords = texCoords_.data();
        arrays_.tangents = tangents_.data();
    }
    if (!normals_.empty())
        arrays_.normals = normals_.data();
    if (!forms_.empty())
        arrays_.forms = forms_.data();
}

DrawnMesh::~DrawnMesh() = default;

const MeshLines& DrawnMesh::getLines(const QorShape& shape) const
{
    std::call_once(linesMade_, [&] { lines_ = std::make_unique<const MeshLines>(shape); });
    return *lines_;
}

} // namespace qorin
