#include "objects/smoothing.h"

#include "objects/mesh_edges.h"
#include "objects/mesh_normals.h"
#include "objects/point_cells.h"
#include "objects/qor_object.h"

#include <algorithm>
#include <unordered_set>

namespace qorin {

namespace {

bool dropNeighbours(QorShape& shape)
{
    const bool wasSmoothed = shape.hasSmoothing();
    for (ShapeFace& face : shape.editFaces())
        face.neighbours.clear();
    return wasSmoothed;
}

// Several objects may show one mesh.
std::unordered_set<QorShape*> meshesIn(const QorObject& object)
{
    std::unordered_set<QorShape*> shapes;
    for (const QorObject* held : object.getContents())
        if (held->getShape())
            shapes.insert(held->getShape());
    return shapes;
}

} // namespace

void autoSmooth(QorShape& shape, float angle)
{
    dropNeighbours(shape);
    const std::vector<ShapeFace>& faces = shape.getFaces();
    const std::vector<Vect3> normals = faceNormals(shape);
    const float leastCosine = std::cos(angle);
    const auto isRound = [&](std::uint32_t a, std::uint32_t b) {
        return (faces[a].smoothingGroups & faces[b].smoothingGroups) &&
               dot(normals[a], normals[b]) > leastCosine;
    };

    // By places, since vertices that differ in their texture coordinates alone make no edge.
    const VertexPlaces places = findPlaces(shape.getVertices());
    const MeshEdges edges(shape, places.ofVertex, places.count);
    for (std::uint32_t place = 0; place < places.count; ++place) {
        const auto around = edges.from(place);
        for (auto a = around.begin(); a != around.end(); ++a) {
            const auto end = a + std::min(around.end() - a, 1 + MeshEdges::MostCompared);
            for (auto b = a + 1; b < end; ++b)
                if (a->face != b->face && isRound(a->face, b->face) && !faces[a->face].hasNeighbour(b->face))
                    shape.linkFaces(a->face, b->face);
        }
    }
    shape.touch();
}

void clearSmoothing(QorShape& shape)
{
    if (dropNeighbours(shape))
        shape.touch();
}

void autoSmoothDeep(QorObject& object, float angle)
{
    for (QorShape* shape : meshesIn(object))
        autoSmooth(*shape, angle);
}

void clearSmoothingDeep(QorObject& object)
{
    for (QorShape* shape : meshesIn(object))
        clearSmoothing(*shape);
}

} // namespace qorin
