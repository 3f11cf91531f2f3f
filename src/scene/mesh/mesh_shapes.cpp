#include "scene/mesh/mesh_shapes.h"

#include "scene/qor_object.h"
#include "scene/qor_universe.h"

namespace qorin {

QorShape& buildMeshShape(QorUniverse& universe, std::string_view name, const MeshTable& table)
{
    std::vector<bool> isUsed(table.points.size());
    for (const FaceRow& face : table.faces)
        for (const std::uint32_t point : face)
            isUsed[point] = true;

    QorShape& shape = universe.shapes.add(name);
    std::vector<std::uint32_t> vertexOf(table.points.size());
    for (std::size_t i = 0; i < table.points.size(); ++i) {
        if (!isUsed[i])
            continue;
        vertexOf[i] = shape.addVertex(table.points[i]);
        ShapeVertex& vertex = shape.editVertices().back();
        if (!table.normals.empty())
            vertex.normal = table.normals[i];
        if (!table.texCoords.empty())
            vertex.texCoord = table.texCoords[i];
    }
    for (const auto [a, b, c, d] : table.faces)
        shape.addFace(std::array{vertexOf[a], vertexOf[b], vertexOf[c], vertexOf[d]});
    shape.touch();
    return shape;
}

QorShape& buildBoundingBoxShape(QorUniverse& universe)
{
    return buildMeshShape(universe, "BB", {UnitBox.corners(), BoxFaces});
}

QorObject& buildMeshObject(QorUniverse& universe, std::string_view name, const MeshTable& table,
                           const Vect3& scales)
{
    QorShape& shape = buildMeshShape(universe, {}, table);
    shape.transform({{scales.x, 0, 0}, {0, scales.y, 0}, {0, 0, scales.z}});
    QorObject& object = universe.objects.add(universe.objects.makeUniqueName(name));
    object.setShape(&shape);
    return object;
}

QorObject& buildBoxObject(QorUniverse& universe, const Vect3& size, std::string_view name)
{
    return buildMeshObject(universe, name, {UnitBox.corners(), BoxFaces}, size * 0.5f);
}

} // namespace qorin
