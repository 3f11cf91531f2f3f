// The mesh of an object: vertices, and faces of three or four of them. Faces name their vertices by position
// in the shape's list, from 0.
#pragma once

#include "core/box3.h"
#include "scene/uni_node.h"

#include <array>
#include <optional>
#include <vector>

namespace qorin {

struct ShapeVertex {
    Vect3 position;
    std::optional<Vect2> texCoord;
    std::optional<Vect3> normal; // where a file or a statement gave one
};

struct ShapeFace {
    static constexpr std::size_t MostVertices = 4;

    // Appends a vertex. From the third one on, the same vertex twice in a row counts once; a fifth is
    // ignored.
    void addVertex(std::uint32_t vertex);

    std::size_t count = 0;
    std::array<std::uint32_t, MostVertices> vertices{};
    std::uint32_t smoothingGroups = 0x80000000;
};

class QorShape : public UniNode {
public:
    std::unique_ptr<UniNode> clone() const override { return cloneOf(*this); }
    UniListBase& listIn(QorUniverse& universe) const override;

    const std::vector<ShapeVertex>& getVertices() const { return vertices_; }
    const std::vector<ShapeFace>& getFaces() const { return faces_; }

    // Faces are drawn from both sides.
    bool isTwoSided() const { return twoSided_; }
    void setTwoSided(bool twoSided) { set(twoSided_, twoSided); }

    // Whoever builds or changes a mesh does so on these, and touches the shape when all is done.
    std::vector<ShapeVertex>& editVertices() { return vertices_; }
    std::vector<ShapeFace>& editFaces() { return faces_; }

    std::size_t countFaces(std::size_t vertices) const;

    const Box3& getBox() const;
    Box3 getTransformedBox(const Mat4& placement) const;

    void translate(const Vect3& way);
    void scale(float factor);
    void transform(const Mat3& matrix);

protected:
    void refresh(std::uint32_t changeId) override;

private:
    std::vector<ShapeVertex> vertices_;
    std::vector<ShapeFace> faces_;
    bool twoSided_ = false;
    mutable std::optional<Box3> box_;
};

} // namespace qorin
