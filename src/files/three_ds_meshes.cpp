// Meshes, with a part for each of their materials.
#include "core/hash.h"
#include "core/numbers.h"
#include "files/import_options.h"
#include "files/three_ds_reader.h"
#include "scene/mesh/face_orientation.h"
#include "scene/mesh/quads.h"
#include "scene/mesh/smoothing.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"
#include "scene/store.h"

namespace qorin {

namespace {

enum : std::uint16_t {
    Points = 0x4110,
    Faces = 0x4120,
    FacesOfMaterial = 0x4130,
    TextureCoordinates = 0x4140,
    SmoothingGroups = 0x4150,
    LocalAxes = 0x4160
};

struct Point {
    float x, y, z;
};

struct Face {
    std::uint16_t points[3], flags;
};

Mat4 readFrame(ThreeDSChunk& chunk)
{
    const Vect3 x = chunk.readVector(), y = chunk.readVector(), z = chunk.readVector();
    return {{x, y, z}, chunk.readVector()};
}

// Points lie twice at one place where the picture on them has a seam.
struct VertexHash {
    std::size_t operator()(const ShapeVertex& vertex) const
    {
        const Vect2 uv = vertex.texCoord.value_or(Vect2());
        return hashTogether(vertex.position.x, vertex.position.y, vertex.position.z, uv.x, uv.y);
    }
};
struct IsSameVertex {
    bool operator()(const ShapeVertex& a, const ShapeVertex& b) const
    {
        return a.position == b.position && a.texCoord == b.texCoord;
    }
};

bool hasInverse(const Mat3& axes) { return matricesNear(axes * inverse(axes), {}, 0.001f); }

bool isPlace(const Vect3& point) { return clampEach(point, QorShape::Coordinates) == point; }

} // namespace

struct ThreeDSReader::FaceGroup {
    QorMaterial* material = nullptr;
    std::vector<std::uint16_t> faces{};
};

struct ThreeDSReader::MeshData {
    std::vector<Point> points;
    std::vector<Vect2> texCoords;
    std::vector<Face> faces;
    std::vector<std::uint32_t> smoothingGroups; // of each face
    std::vector<FaceGroup> materials;
    Mat4 frame;
    bool isMirrored = false;

    std::vector<ShapeVertex> vertices; // of each point, in the frame

    void straightenFrame(bool fixParity);
    void placeVertices();
    bool isUsable(std::size_t face) const;
    std::vector<std::uint16_t> listUsableFaces() const;
};

// The points are where they lie in the world. So any frame will do that they can be taken into.
void ThreeDSReader::MeshData::straightenFrame(bool fixParity)
{
    if (!hasInverse(frame.linear))
        frame.linear = {};
    isMirrored = fixParity && determinant(frame.linear) < 0;
    if (isMirrored)
        frame.linear.x = -frame.linear.x;
}

void ThreeDSReader::MeshData::placeVertices()
{
    const Mat4 toFrame = inverse(frame);
    for (std::size_t i = 0; i < points.size(); ++i) {
        ShapeVertex& vertex = vertices.emplace_back();
        vertex.position = Vect3{points[i].x, points[i].y, points[i].z} * toFrame;
        if (i < texCoords.size() && stored_values::isFinite(texCoords[i]))
            vertex.texCoord = texCoords[i];
    }
}

bool ThreeDSReader::MeshData::isUsable(std::size_t face) const
{
    const auto isThere = [&](std::size_t point) {
        return point < vertices.size() && isPlace(vertices[point].position);
    };
    return face < faces.size() &&
           std::all_of(std::begin(faces[face].points), std::end(faces[face].points), isThere);
}

std::vector<std::uint16_t> ThreeDSReader::MeshData::listUsableFaces() const
{
    std::vector<std::uint16_t> usable;
    for (std::size_t face = 0; face < faces.size(); ++face)
        if (isUsable(face))
            usable.push_back(static_cast<std::uint16_t>(face));
    return usable;
}

QorObject* ThreeDSReader::readMesh(ThreeDSChunk& chunk, const Str& name)
{
    MeshData mesh;
    chunk.forEachInside([&](ThreeDSChunk& inner) {
        switch (inner.getId()) {
        case Points:
            mesh.points = inner.readCountedItems<Point>();
            break;
        case TextureCoordinates:
            mesh.texCoords = inner.readCountedItems<Vect2>();
            break;
        case Faces:
            readFaces(inner, mesh);
            break;
        case LocalAxes:
            mesh.frame = readFrame(inner);
            break;
        }
    });
    mesh.straightenFrame(options_.getFixBadParity());
    mesh.placeVertices();
    const std::vector<std::uint16_t> faces = mesh.listUsableFaces();
    if (faces.empty())
        return nullptr;

    QorObject& object = universe_.objects.add(name);
    meshesByName_.try_emplace(name, meshes_.size());
    meshes_.push_back({name, &object, mesh.frame, nullptr});
    if (mesh.materials.size() > 1) {
        buildParts(mesh, name, object);
        return &object;
    }
    object.setShape(&buildShape(mesh, faces));
    if (!mesh.materials.empty())
        meshes_.back().material = mesh.materials.front().material;
    return &object;
}

void ThreeDSReader::readFaces(ThreeDSChunk& chunk, MeshData& mesh)
{
    mesh.faces = chunk.readCountedItems<Face>();
    mesh.smoothingGroups.clear();
    mesh.materials.clear();
    chunk.forEachInside([&](ThreeDSChunk& inner) {
        if (inner.getId() == SmoothingGroups && !options_.getAutoSmoothing()) {
            mesh.smoothingGroups = inner.readItems<std::uint32_t>(mesh.faces.size());
        } else if (inner.getId() == FacesOfMaterial) {
            const auto material = materials_.find(inner.readText());
            std::vector<std::uint16_t> faces = inner.readCountedItems<std::uint16_t>();
            if (material != materials_.end() && !faces.empty())
                mesh.materials.push_back({material->second, std::move(faces)});
        }
    });
}

void ThreeDSReader::buildParts(const MeshData& mesh, const Str& name, QorObject& object)
{
    int number = 0;
    for (const FaceGroup& group : mesh.materials) {
        QorObject& part = universe_.objects.add(name + "_mat" + intToText(++number));
        part.setShape(&buildShape(mesh, group.faces));
        part.setFlag(QorObject::MeshPart, true);
        object.createSO(&part)->setMaterial(group.material);
    }
}

QorShape& ThreeDSReader::buildShape(const MeshData& mesh, const std::vector<std::uint16_t>& faces)
{
    QorShape& shape = universe_.shapes.add({});
    shape.setTwoSided(mesh.isMirrored || options_.getTwoSidedFaces());
    std::vector<ShapeVertex>& vertices = shape.editVertices();
    std::unordered_map<ShapeVertex, std::uint32_t, VertexHash, IsSameVertex> known;
    for (const std::uint16_t index : faces) {
        if (!mesh.isUsable(index))
            continue;
        ShapeFace& face = shape.editFaces().emplace_back();
        for (const std::uint16_t point : mesh.faces[index].points) {
            const auto [vertex, isNew] =
                known.try_emplace(mesh.vertices[point], static_cast<std::uint32_t>(vertices.size()));
            if (isNew)
                vertices.push_back(vertex->first);
            face.addVertex(vertex->second);
        }
        if (index < mesh.smoothingGroups.size())
            face.smoothingGroups = mesh.smoothingGroups[index];
    }
    shape.touch();

    if (options_.getMergeTriangles())
        mergeTriangles(shape);
    if (options_.getUnifyNormals())
        unifyNormals(shape);
    if (options_.getAutoSmoothing())
        autoSmooth(shape, options_.getSmoothingAngle());
    else if (!mesh.smoothingGroups.empty())
        autoSmooth(shape, Pi);
    return shape;
}

void ThreeDSReader::placeMeshes()
{
    for (const Mesh& mesh : meshes_)
        if (!mesh.object->hasSOsShowingThis())
            root_.createSOWithFrame(mesh.frame, mesh.object)->setMaterial(mesh.material);
}

ThreeDSReader::Mesh* ThreeDSReader::findMesh(const Str& name)
{
    const auto mesh = meshesByName_.find(name);
    return mesh == meshesByName_.end() ? nullptr : &meshes_[mesh->second];
}

} // namespace qorin
