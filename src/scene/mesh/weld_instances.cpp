#include "scene/mesh/weld_instances.h"

#include "scene/qor_object.h"
#include "scene/qor_universe.h"

#include <unordered_set>

namespace qorin {

namespace {

bool showsOnlyAMesh(const SO& instance)
{
    const QorObject& shown = *instance.getObject();
    return !instance.getMaterial() && !instance.getHookParent() && shown.getSOs().isEmpty() &&
           !shown.getLightSource() && !shown.hasFlag(QorObject::Hidden) &&
           !shown.hasFlag(QorObject::AlwaysHidden) && !shown.hasFlag(QorObject::LookedThrough);
}

void append(QorShape& target, const QorShape& source, const Mat4& placement)
{
    const auto firstVertex = static_cast<std::uint32_t>(target.getVertices().size());
    const auto firstFace = static_cast<std::uint32_t>(target.getFaces().size());
    // A mirrored mesh would be inside out.
    const bool isMirrored = determinant(placement.linear) < 0;
    const Mat3 forNormals = normalMatrix(placement.linear) * (isMirrored ? -1.0f : 1.0f);

    for (ShapeVertex vertex : source.getVertices()) {
        vertex.position = vertex.position * placement;
        if (vertex.normal)
            vertex.normal = normalised(*vertex.normal * forNormals);
        target.editVertices().push_back(vertex);
    }
    for (ShapeFace face : source.getFaces()) {
        for (std::uint32_t& vertex : face.vertices)
            vertex += firstVertex;
        for (std::uint32_t& neighbour : face.neighbours)
            neighbour += firstFace;
        if (isMirrored)
            face.reverse();
        target.editFaces().push_back(std::move(face));
    }
    if (source.isTwoSided())
        target.setTwoSided(true);
}

// Answers the objects whose meshes were taken.
std::vector<QorObject*> weld(QorObject& object)
{
    std::vector<SO*> welded;
    for (SO& instance : object.getSOs()) {
        if (!instance.getObject() || !instance.getObject()->getShape())
            return {};
        if (showsOnlyAMesh(instance))
            welded.push_back(&instance);
    }
    if (object.getShape() || welded.empty())
        return {};

    QorShape& shape = object.getUniverse()->shapes.add({});
    std::vector<QorObject*> shown;
    for (SO* instance : welded) {
        append(shape, *instance->getObject()->getShape(), instance->getMatrix());
        shown.push_back(instance->getObject());
        instance->releaseHookAssociations();
    }
    shape.touch();
    object.setShape(&shape);
    return shown;
}

} // namespace

void mergeSubShapes(QorObject& object) { weld(object); }

void mergeSubShapes(QorUniverse& universe)
{
    std::unordered_set<QorObject*> shown;
    for (QorObject& object : universe.objects)
        for (QorObject* taken : weld(object))
            shown.insert(taken);
    for (QorObject* object : shown)
        deleteLeftover(*object, &universe);
}

} // namespace qorin
