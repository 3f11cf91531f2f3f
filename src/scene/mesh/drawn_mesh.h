// A mesh in the form that frames are drawn from. QorShape makes it when it is first needed, and drops it when
// the mesh changes.
//
// The faces stand in clusters of neighbours, so that one test leaves out all that are hidden, out of sight or
// turned away. Each is a triangle or a flat convex quadrilateral; what is neither was cut in two, and what
// only together makes up a flat one was joined. Points count once, however many vertices a mesh has there:
// faces that meet must meet in the same numbers, or light would shine through between them.
//
// The renderer reads the arrays in groups of eight. They begin at multiples of 32 bytes, clusters begin at
// multiples of eight points and faces, and the faces that fill up the last group have no area.
#pragma once

#include "core/aligned.h"
#include "core/box3.h"

#include <cstdint>
#include <memory>
#include <mutex>
#include <vector>

namespace qorin {

class QorShape;
struct MeshLines;

struct MeshCluster {
    Box3 box;
    // All faces look to where the axis does, give or take an angle of this sine. Above 1 they look anywhere.
    Vect3 axis;
    float spread = 2;
    std::uint32_t firstPoint = 0, pointCount = 0;
    std::uint32_t firstFace = 0, faceCount = 0; // without those that only fill up
    std::uint32_t firstBoxes = 0;               // none for up to eight faces: `box` says as much
    bool hasQuadrilaterals = false;
};

// The boxes around 64 faces of a cluster, one for each eight. These are formed together, or left out.
struct FaceBoxes {
    static constexpr int Count = 8;

    float low[3][Count], high[3][Count]; // by axis and box
};

// What a face has at its corners. A triangle names its last corner twice.
struct FaceTexCoords {
    Vect2 corners[4];
};
struct FaceNormals {
    Vect3 corners[4];
};
struct FaceTangents {
    Vect3 corners[4]; // the directions in which u grows
};

// What else it takes to tell what a face shows at a point, without a look at its corners.
struct FaceForm {
    float uGrows[3] = {}; // so much, and into this direction. Nothing without texture coordinates
    float middleX = 0;
    float vGrows[3] = {};
    float middleY = 0, middleZ = 0;
    // The triangles that a diagonal cuts off at the first and at the second corner, as parts of the face. All
    // of it for triangles.
    float firstShare = 1, secondShare = 1;
    float isTriangle = 1; // or 0
};

// How a picture lies on the round part of a mesh: what eight faces say that look to all sides.
struct RoundForm {
    static constexpr int Count = 8;

    Box3 box;                                   // of the whole mesh
    float normals[3][Count], middles[3][Count]; // by axis and face
    float uGrows[3][Count], vGrows[3][Count];   // as in FaceForm
};

// What a face of a smoothed mesh has to do with the shadows that the mesh throws on itself.
struct FaceTraits {
    bool isCurved = false; // its corners look different ways
    // Nothing of the mesh lies before it, so it gets no such shadow. Not found out for large meshes.
    bool isOuter = false;
};

// All of a drawn mesh, as plain pointers.
struct MeshArrays {
    const MeshCluster* clusters = nullptr;
    std::uint32_t clusterCount = 0;
    bool isConvex = false; // no face can throw a shadow on another. Not found out for large meshes
    bool isBox = false;    // along the axes of the mesh

    const float *x = nullptr, *y = nullptr, *z = nullptr; // of the points
    const FaceBoxes* boxes = nullptr;

    // By face. At each of its corners it has a point, counted within the cluster.
    const std::uint16_t* corners[4] = {};
    const FaceTexCoords* texCoords = nullptr; // null when the mesh has none
    const FaceTangents* tangents = nullptr;   // there with them
    const FaceNormals* normals = nullptr;     // null when nothing is smoothed
    const FaceTraits* traits = nullptr;       // there with them
    const FaceForm* forms = nullptr;          // there with normals or texture coordinates

    // Whether a face belongs to the round part. Null without one, or without texture coordinates.
    const std::uint8_t* areRound = nullptr;
    const RoundForm* roundForm = nullptr;
};

class DrawnMesh {
public:
    static constexpr std::uint32_t LaneCount = 8, MostFaces = 128;

    explicit DrawnMesh(const QorShape& shape);
    ~DrawnMesh();
    DrawnMesh(const DrawnMesh&) = delete;
    DrawnMesh& operator=(const DrawnMesh&) = delete;

    const MeshArrays& getArrays() const { return arrays_; }

    // Made when a wireframe is first drawn, from the shape that this was made from, or a copy. Workers may
    // ask for them side by side.
    const MeshLines& getLines(const QorShape& shape) const;

private:
    class Builder;

    std::vector<MeshCluster> clusters_;
    AlignedVector<float> x_, y_, z_;
    AlignedVector<std::uint16_t> corners_[4];
    AlignedVector<FaceBoxes> boxes_;
    AlignedVector<FaceTexCoords> texCoords_;
    std::vector<FaceTangents> tangents_;
    AlignedVector<FaceNormals> normals_;
    std::vector<FaceTraits> traits_;
    AlignedVector<FaceForm> forms_;
    std::vector<std::uint8_t> areRound_;
    RoundForm roundForm_;
    MeshArrays arrays_;

    mutable std::once_flag linesMade_;
    mutable std::unique_ptr<const MeshLines> lines_;
};

} // namespace qorin
