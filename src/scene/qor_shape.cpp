#include "scene/qor_shape.h"

#include "scene/mesh/drawn_mesh.h"
#include "scene/qor_universe.h"
#include "scene/scene_reading.h"

#include <algorithm>

namespace qorin {

void ShapeFace::addVertex(std::uint32_t vertex)
{
    if (count < 2 || (count < MostVertices && vertices[count - 1] != vertex))
        vertices[count++] = vertex;
}

void ShapeFace::setVertex(std::size_t corner, std::uint32_t vertex)
{
    while (count <= corner)
        vertices[count++] = vertex;
    vertices[corner] = vertex;
}

void ShapeFace::reverse() { std::reverse(vertices.begin(), vertices.begin() + count); }

bool ShapeFace::hasNeighbour(std::uint32_t face) const
{
    return std::find(neighbours.begin(), neighbours.end(), face) != neighbours.end();
}

UniListBase& QorShape::listIn(QorUniverse& universe) const { return universe.shapes; }

void QorShape::setContent(const Content& content)
{
    vertices_ = content.vertices;
    faces_ = content.faces;
    touch();
    drawnMesh_ = content.drawnMesh;
}

std::uint32_t QorShape::addVertex(const Vect3& position)
{
    editVertices().push_back({position, {}, {}});
    return static_cast<std::uint32_t>(vertices_->size() - 1);
}

std::uint32_t QorShape::addFace(std::span<const std::uint32_t> vertices)
{
    ShapeFace& face = editFaces().emplace_back();
    for (const std::uint32_t vertex : vertices)
        face.addVertex(vertex);
    return static_cast<std::uint32_t>(faces_->size() - 1);
}

namespace {

// Nobody sees a bend of a thousandth of the diagonal.
bool areCoplanar(const Vect3& a, const Vect3& b, const Vect3& c, const Vect3& d)
{
    const float offPlane = dot(d - a, normalised(cross(b - a, c - a)));
    return std::abs(offPlane) < 0.001f * std::max(length(c - a), length(d - b));
}

} // namespace

void QorShape::addQuad(std::array<std::uint32_t, 4> vertices, bool reversed)
{
    const auto position = [&](int corner) { return (*vertices_)[vertices[corner]].position; };
    const bool flat = areCoplanar(position(0), position(1), position(2), position(3));
    if (reversed)
        std::reverse(vertices.begin(), vertices.end());
    const auto [a, b, c, d] = vertices;
    if (flat) {
        addFace(vertices);
    } else {
        addFace(std::array{a, b, c});
        addFace(std::array{c, d, a});
    }
}

void QorShape::linkFaces(std::uint32_t a, std::uint32_t b)
{
    std::vector<ShapeFace>& faces = editFaces();
    faces[a].neighbours.push_back(b);
    faces[b].neighbours.push_back(a);
}

std::size_t QorShape::countFaces(std::size_t vertices) const
{
    if (!faceCounts_) {
        SceneReading::assertNone();
        faceCounts_.emplace();
        for (const ShapeFace& face : *faces_)
            ++(*faceCounts_)[face.count];
    }
    return (*faceCounts_)[vertices];
}

bool QorShape::hasTexCoords() const
{
    return std::any_of(vertices_->begin(), vertices_->end(),
                       [](const ShapeVertex& vertex) { return vertex.texCoord.has_value(); });
}

bool QorShape::hasSmoothing() const
{
    return std::any_of(faces_->begin(), faces_->end(),
                       [](const ShapeFace& face) { return !face.neighbours.empty(); });
}

const Box3& QorShape::getBox() const
{
    if (!box_) {
        SceneReading::assertNone();
        box_ = getTransformedBox({});
    }
    return *box_;
}

Box3 QorShape::getTransformedBox(const Mat4& placement) const
{
    Box3 box;
    for (const ShapeVertex& vertex : *vertices_)
        box.extend(vertex.position * placement);
    return box;
}

const DrawnMesh& QorShape::getDrawnMesh() const
{
    if (!drawnMesh_) {
        SceneReading::assertNone();
        drawnMesh_ = std::make_shared<const DrawnMesh>(*this);
    }
    return *drawnMesh_;
}

void QorShape::translate(const Vect3& way)
{
    for (ShapeVertex& vertex : editVertices())
        vertex.position = clampEach(vertex.position + way, Coordinates);
    touch();
}

void QorShape::scale(float factor)
{
    for (ShapeVertex& vertex : editVertices())
        vertex.position = clampEach(vertex.position * factor, Coordinates);
    touch();
}

void QorShape::transform(const Mat3& matrix)
{
    const Mat3 forNormals = normalMatrix(matrix);
    for (ShapeVertex& vertex : editVertices()) {
        vertex.position = vertex.position * matrix;
        if (vertex.normal)
            vertex.normal = normalised(*vertex.normal * forNormals);
    }
    touch();
}

void QorShape::setBoxCorners(const Box3& box)
{
    const std::array<Vect3, 8> corners = box.corners();
    std::vector<ShapeVertex>& vertices = editVertices();
    for (std::size_t i = 0; i < std::min(corners.size(), vertices.size()); ++i)
        vertices[i].position = corners[i];
    box_ = getTransformedBox({}); // now, since nobody may work it out while a frame is drawn
    drawnMesh_ = std::make_shared<const DrawnMesh>(*this);
}

void QorShape::refresh(std::uint32_t changeId)
{
    box_.reset();
    drawnMesh_.reset();
    faceCounts_.reset();
    UniNode::refresh(changeId);
}

} // namespace qorin
