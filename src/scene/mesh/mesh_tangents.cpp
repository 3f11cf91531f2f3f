#include "scene/mesh/mesh_tangents.h"

#include "scene/qor_shape.h"

namespace qorin {

namespace {

// At a corner between two others.
Vect3 tangentAt(const ShapeVertex& before, const ShapeVertex& corner, const ShapeVertex& after)
{
    const auto place = [](const ShapeVertex& vertex) { return vertex.texCoord.value_or(Vect2()); };
    const Vect2 toBefore = place(before) - place(corner), toAfter = place(after) - place(corner);
    const float area = cross(toAfter, toBefore);
    if (!(std::abs(area) > 1e-20f))
        return {};
    return ((after.position - corner.position) * toBefore.y -
            (before.position - corner.position) * toAfter.y) /
           area;
}

} // namespace

std::vector<Vect3> vertexTangents(const QorShape& shape)
{
    const auto& vertices = shape.getVertices();
    std::vector<Vect3> tangents(vertices.size());
    for (const ShapeFace& face : shape.getFaces()) {
        const auto corners = face.corners();
        for (std::size_t i = 0; i < corners.size(); ++i) {
            const std::size_t before = (i + corners.size() - 1) % corners.size(),
                              after = (i + 1) % corners.size();
            tangents[corners[i]] +=
                tangentAt(vertices[corners[before]], vertices[corners[i]], vertices[corners[after]]);
        }
    }
    for (Vect3& tangent : tangents)
        tangent = normalised(tangent);
    return tangents;
}

} // namespace qorin
