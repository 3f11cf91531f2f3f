#include "objects/qor_shape.h"

#include "scene/qor_universe.h"

#include <algorithm>

namespace qorin {

void ShapeFace::addVertex(std::uint32_t vertex)
{
    if (count < 2 || (count < MostVertices && vertices[count - 1] != vertex))
        vertices[count++] = vertex;
}

UniListBase& QorShape::listIn(QorUniverse& universe) const { return universe.shapes; }

std::size_t QorShape::countFaces(std::size_t vertices) const
{
    return static_cast<std::size_t>(std::count_if(
        faces_.begin(), faces_.end(), [&](const ShapeFace& face) { return face.count == vertices; }));
}

const Box3& QorShape::getBox() const
{
    if (!box_)
        box_ = getTransformedBox({});
    return *box_;
}

Box3 QorShape::getTransformedBox(const Mat4& placement) const
{
    Box3 box;
    for (const ShapeVertex& vertex : vertices_)
        box.extend(vertex.position * placement);
    return box;
}

void QorShape::translate(const Vect3& way)
{
    for (ShapeVertex& vertex : vertices_)
        vertex.position += way;
    touch();
}

void QorShape::scale(float factor)
{
    for (ShapeVertex& vertex : vertices_)
        vertex.position *= factor;
    touch();
}

void QorShape::transform(const Mat3& matrix)
{
    for (ShapeVertex& vertex : vertices_) {
        vertex.position = vertex.position * matrix;
        if (vertex.normal)
            vertex.normal = *vertex.normal * matrix;
    }
    touch();
}

void QorShape::refresh(std::uint32_t changeId)
{
    box_.reset();
    // The objects pass it on; a shape that none of them uses changes nothing that can be seen.
    refreshUsers(changeId);
}

} // namespace qorin
