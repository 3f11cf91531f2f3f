#include "core/angles.h"
#include "scene/mesh/mesh_normals.h"
#include "scene/mesh/revolved_shape.h"
#include "tests/scene/mesh_measures.h"
#include "tests/scene/scene_fixture.h"

#include <gmock/gmock.h>

namespace qorin {
namespace {

using testing::ElementsAre;

class ShapeTest : public SceneTest {
protected:
    QorShape& shape = universe.shapes.add("Mesh");

    void addVertices(std::initializer_list<Vect3> positions)
    {
        for (const Vect3& position : positions)
            shape.addVertex(position);
    }
};

TEST_F(ShapeTest, AFaceTakesFourVerticesAndNoneTwiceInARow)
{
    ShapeFace face;
    for (const std::uint32_t vertex : {0, 0, 1, 1, 2, 0, 3})
        face.addVertex(vertex);
    EXPECT_THAT(face.corners(), ElementsAre(0, 0, 1, 2));
}

TEST_F(ShapeTest, ABentQuadBecomesTwoTriangles)
{
    addVertices({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0.001f}, {0, 1, 0.01f}});
    shape.addQuad({0, 1, 2, 3});
    shape.addQuad({0, 1, 2, 3}, true);
    shape.addQuad({0, 1, 2, 4});
    shape.addQuad({0, 1, 2, 4}, true);
    const std::vector<ShapeFace>& faces = shape.getFaces();
    ASSERT_EQ(faces.size(), 6u);
    EXPECT_THAT(faces[0].corners(), ElementsAre(0, 1, 2, 3));
    EXPECT_THAT(faces[1].corners(), ElementsAre(3, 2, 1, 0));
    EXPECT_THAT(faces[2].corners(), ElementsAre(0, 1, 2));
    EXPECT_THAT(faces[3].corners(), ElementsAre(2, 4, 0));
    EXPECT_THAT(faces[4].corners(), ElementsAre(4, 2, 1));
    EXPECT_THAT(faces[5].corners(), ElementsAre(1, 0, 4));
}

TEST_F(ShapeTest, FacesOfEverySizeHaveANormal)
{
    for (const float size : {1e-15f, 1.0f, 1e13f}) {
        shape.editVertices().clear();
        addVertices({{0, 0, 0}, {size, 0, 0}, {size, size, 0}, {0, size, 0}});
        for (const std::size_t count : {3, 4}) {
            ShapeFace face{count, {0, 1, 2, 3}};
            expectNear(faceNormal(shape, face), {0, 0, 1});
            face.reverse();
            expectNear(faceNormal(shape, face), {0, 0, -1});
        }
    }
    expectNear(faceNormal(shape, {3, {0, 1, 1}}), {0, 0, 0});
}

// Three faces of a box meet at each corner. Two of them are smoothed together.
TEST_F(ShapeTest, NeighboursShareTheirNormalsAtCommonCorners)
{
    QorShape& box = addBox("Box"); // right, left, back, front, top, bottom
    EXPECT_TRUE(cornerNormals(box, faceNormals(box)).empty());
    box.linkFaces(0, 4);
    const std::vector<Vect3> normals = faceNormals(box);
    std::vector<CornerNormals> corners = cornerNormals(box, normals);
    const float half = std::sqrt(0.5f);
    expectNear(corners[0][0], {1, 0, 0});
    expectNear(corners[0][2], {half, 0, half});
    expectNear(corners[4][0], {half, 0, half});
    expectNear(corners[4][2], {0, 0, 1});
    expectNear(corners[2][0], {0, 1, 0});

    // Given normals hold for smoothed faces, when all corners have one.
    for (ShapeVertex& vertex : box.editVertices())
        vertex.normal = Vect3{0, 2, 0};
    expectNear(cornerNormals(box, normals)[0][0], {0, 1, 0});
    expectNear(cornerNormals(box, normals)[5][0], {0, 0, -1});
    box.editVertices()[0].normal = Vect3{1e-5f, 0, 0};
    expectNear(cornerNormals(box, normals)[0][2], {half, 0, half});
}

TEST_F(ShapeTest, GivenNormalsStayUprightWhenAMeshIsStretched)
{
    addVertices({{0, 0, 0}, {1, 0, 1}, {0, 1, 0}});
    const std::uint32_t face = shape.addFace(std::array{0u, 1u, 2u});
    shape.editVertices()[0].normal = faceNormal(shape, shape.getFaces()[face]);
    shape.transform({{3, 0, 0}, {0, 1, 0}, {0, 0, 0.5f}});
    expectNear(*shape.getVertices()[0].normal, faceNormal(shape, shape.getFaces()[face]));
}

TEST_F(ShapeTest, ABoxSymbolIsFittedToABox)
{
    QorShape& symbol = buildBoundingBoxShape(universe);
    expectNear(symbol.getBox().size(), {2, 2, 2});
    const std::uint32_t id = symbol.getChangeId();
    symbol.setBoxCorners({{1, 2, 3}, {2, 4, 6}});
    EXPECT_FLOAT_EQ(volumeOf(symbol), 6);
    expectNear(symbol.getBox().max, {2, 4, 6});
    EXPECT_EQ(symbol.getChangeId(), id);
}

TEST_F(ShapeTest, TablesGiveMeshesAndObjects)
{
    const Vect3 points[] = {{0, 0, 0}, {9, 9, 9}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}};
    const Vect2 texCoords[] = {{0, 0}, {9, 9}, {1, 0}, {0, 1}, {1, 1}};
    const FaceRow faces[] = {{0, 2, 3, 3}, {2, 4, 3, 3}};
    QorShape& table = buildMeshShape(universe, "Table", {points, faces, {}, texCoords});
    EXPECT_EQ(table.getVertices().size(), 4u);
    EXPECT_EQ(table.countFaces(3), 2u);
    EXPECT_EQ(table.getVertices()[3].texCoord, (Vect2{1, 1}));

    QorObject& crate = buildBoxObject(universe, {2, 4, 6}, "Crate");
    EXPECT_EQ(crate.getName(), "Crate1");
    EXPECT_FLOAT_EQ(volumeOf(*crate.getShape()), 48);
    expectNear(crate.getBox().max, {1, 2, 3});
}

class RevolvedShapeTest : public SceneTest {
protected:
    const PointList cylinder{{0, 0}, {1, 0}, {1, 1}, {0, 1}};
};

TEST_F(RevolvedShapeTest, AFullTurnIsClosed)
{
    QorShape& shape = *buildRevolvedShape(universe, {cylinder, 36});
    EXPECT_EQ(shape.getVertices().size(), 2u + 36 * 2);
    EXPECT_EQ(shape.countFaces(3), 72u);
    EXPECT_EQ(shape.countFaces(4), 36u);
    EXPECT_NEAR(volumeOf(shape), 18 * std::sin(TwoPi / 36), 1e-4f);
    EXPECT_EQ(countLinks(shape), 0u);

    QorShape& almostFull = *buildRevolvedShape(universe, {cylinder, 36, 6.2825f});
    EXPECT_EQ(almostFull.getVertices().size(), shape.getVertices().size());
}

TEST_F(RevolvedShapeTest, APartOfATurnStaysOpen)
{
    QorShape& shape = *buildRevolvedShape(universe, {cylinder, 2, Pi, Pi, true});
    EXPECT_EQ(shape.getVertices().size(), 2u + 3 * 2);
    expectNear(shape.getBox().min, {-1, -1, -0.5f});
    expectNear(shape.getBox().max, {1, 0, 0.5f});
    // Within each half the side with both caps, and across the middle each pair but that of the two caps.
    EXPECT_EQ(countLinks(shape), 2u * 2 + 7);
}

TEST_F(RevolvedShapeTest, SidesAreRoundAndRimsAreEdges)
{
    QorShape& shape = *buildRevolvedShape(universe, {cylinder, 36, TwoPi, Pi / 4});
    EXPECT_EQ(countLinks(shape), 3u * 36);
    const std::vector<Vect3> normals = faceNormals(shape);
    for (std::size_t i = 0; i < normals.size(); ++i)
        for (const std::uint32_t neighbour : shape.getFaces()[i].neighbours)
            EXPECT_GT(dot(normals[i], normals[neighbour]), 0.9f);
}

TEST_F(RevolvedShapeTest, ASphereIsRoundEverywhere)
{
    QorShape& sphere = *buildSphereShape(universe, 0.5f, 15, Pi / 2);
    EXPECT_EQ(sphere.getVertices().size(), 2u + 15 * 30);
    EXPECT_NEAR(volumeOf(sphere), Pi / 6, 0.02f);
    const std::vector<CornerNormals> corners = cornerNormals(sphere, faceNormals(sphere));
    for (std::size_t i = 0; i < corners.size(); ++i) {
        const ShapeFace& face = sphere.getFaces()[i];
        for (std::size_t corner = 0; corner < face.count; ++corner) {
            const Vect3 outwards = normalised(sphere.getVertices()[face.vertices[corner]].position);
            EXPECT_GT(dot(corners[i][corner], outwards), 0.98f);
        }
    }
}

TEST_F(RevolvedShapeTest, TooFewSlicesOrPointsMakeNothing)
{
    EXPECT_EQ(buildRevolvedShape(universe, {cylinder, 2}), nullptr);
    EXPECT_EQ(buildRevolvedShape(universe, {cylinder, 0}), nullptr);
    EXPECT_EQ(buildRevolvedShape(universe, {cylinder, 36, 0}), nullptr);
    EXPECT_EQ(buildRevolvedShape(universe, {{{1, 0}}, 36}), nullptr);
    EXPECT_EQ(buildSphereShape(universe, 1, 1), nullptr);
    EXPECT_TRUE(universe.shapes.isEmpty());
    EXPECT_NE(buildRevolvedShape(universe, {cylinder, 3}), nullptr);
}

} // namespace
} // namespace qorin
