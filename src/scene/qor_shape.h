// The mesh of an object: vertices, and faces of three or four of them. Faces name their vertices, and the
// faces with which they are smoothed, by position in the shape's lists, from 0.
//
// What follows from a mesh, and what is done to it as a whole, has files of its own: mesh_normals.h,
// smoothing.h, quads.h, face_orientation.h, mesh_repair.h. Ready-made meshes come from mesh_shapes.h and
// revolved_shape.h.
#pragma once

#include "core/box3.h"
#include "core/range.h"
#include "core/shared_value.h"
#include "scene/uni_node.h"

#include <array>
#include <optional>
#include <span>
#include <vector>

namespace qorin {

class DrawnMesh;

struct ShapeVertex {
    Vect3 position;
    std::optional<Vect2> texCoord;
    std::optional<Vect3> normal; // where a file or a statement gave one

    bool operator==(const ShapeVertex&) const = default;
};

struct ShapeFace {
    static constexpr std::size_t MostVertices = 4;

    // Appends a vertex. From the third one on, the same vertex twice in a row counts once; a fifth is
    // ignored.
    void addVertex(std::uint32_t vertex);

    // Replaces a vertex. One beyond the last comes to stand for those that are missing before it, too.
    void setVertex(std::size_t corner, std::uint32_t vertex);

    // Makes the face look the other way.
    void reverse();

    std::span<const std::uint32_t> corners() const { return {vertices.data(), count}; }
    std::uint32_t vertexAfter(std::size_t corner) const
    {
        return vertices[corner + 1 < count ? corner + 1 : 0];
    }

    bool hasNeighbour(std::uint32_t face) const;

    std::size_t count = 0;
    std::array<std::uint32_t, MostVertices> vertices{};

    // A bit for each group that an imported mesh puts the face in. Faces without a common one keep the edge
    // between them.
    std::uint32_t smoothingGroups = 0x80000000;

    // The faces that form one round surface with this one. They have it among theirs.
    std::vector<std::uint32_t> neighbours{};

    bool operator==(const ShapeFace&) const = default;
};

class QorShape : public UniNode {
public:
    // Of a vertex, so that no measure of a mesh gets beyond what a float can hold.
    static constexpr Range Coordinates{-1e13f, 1e13f};

    bool isPart() const override { return true; }
    std::unique_ptr<UniNode> clone() const override { return cloneOf(*this); }
    UniListBase& listIn(QorUniverse& universe) const override;

    const std::vector<ShapeVertex>& getVertices() const { return *vertices_; }
    const std::vector<ShapeFace>& getFaces() const { return *faces_; }

    // Faces are drawn from both sides.
    bool isTwoSided() const { return twoSided_; }
    void setTwoSided(bool twoSided) { set(twoSided_, twoSided); }

    // All that a shape has besides its settings, for another one to take over. They share it until one
    // changes.
    struct Content {
        SharedValue<std::vector<ShapeVertex>> vertices;
        SharedValue<std::vector<ShapeFace>> faces;
        std::shared_ptr<const DrawnMesh> drawnMesh;
    };
    Content getContent() const { return {vertices_, faces_, drawnMesh_}; }
    void setContent(const Content& content);

    // Whoever builds or changes a mesh does so on these, and touches the shape when all is done.
    std::vector<ShapeVertex>& editVertices() { return vertices_.edit(); }
    std::vector<ShapeFace>& editFaces() { return faces_.edit(); }

    // These answer the position of what they add.
    std::uint32_t addVertex(const Vect3& position);
    std::uint32_t addFace(std::span<const std::uint32_t> vertices);

    // One face when the four vertices lie in a plane, otherwise two triangles. Reversed, it looks the other
    // way.
    void addQuad(std::array<std::uint32_t, 4> vertices, bool reversed = false);

    // Smooths two faces together. Whoever may say so twice asks `hasNeighbour` before.
    void linkFaces(std::uint32_t a, std::uint32_t b);

    std::size_t countFaces(std::size_t vertices) const;
    bool hasTexCoords() const;
    bool hasSmoothing() const;

    const Box3& getBox() const;
    Box3 getTransformedBox(const Mat4& placement) const;

    // What frames are drawn from.
    const DrawnMesh& getDrawnMesh() const;

    void translate(const Vect3& way);
    void centerZ() { translate({0, 0, -getBox().center().z}); }
    void scale(float factor);
    void transform(const Mat3& matrix);

    // Lays the first eight vertices on the corners of a box. This is for box symbols that stand in no scene,
    // and are fitted to one object after the other while a frame is drawn: nobody is told.
    void setBoxCorners(const Box3& box);

protected:
    void refresh(std::uint32_t changeId) override;

private:
    SharedValue<std::vector<ShapeVertex>> vertices_;
    SharedValue<std::vector<ShapeFace>> faces_;
    bool twoSided_ = false;
    mutable std::optional<Box3> box_;
    mutable std::shared_ptr<const DrawnMesh> drawnMesh_; // a copy of a mesh is drawn alike until one changes
    // By how many vertices the faces have. Every object that shows the mesh asks again after a change.
    mutable std::optional<std::array<std::size_t, ShapeFace::MostVertices + 1>> faceCounts_;
};

} // namespace qorin
