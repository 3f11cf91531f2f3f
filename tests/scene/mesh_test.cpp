#include "core/angles.h"
#include "core/random.h"
#include "scene/mesh/face_orientation.h"
#include "scene/mesh/mesh_normals.h"
#include "scene/mesh/mesh_repair.h"
#include "scene/mesh/point_cells.h"
#include "scene/mesh/quads.h"
#include "scene/mesh/revolved_shape.h"
#include "scene/mesh/smoothing.h"
#include "scene/mesh/weld_instances.h"
#include "scene/qor_material.h"
#include "tests/scene/mesh_measures.h"
#include "tests/scene/scene_fixture.h"

#include <gmock/gmock.h>

namespace qorin {
namespace {

using testing::ElementsAre;
using testing::UnorderedElementsAre;

TEST(PointCells, AgreeWithComparingEveryPoint)
{
    // Many lie close together on both sides of a border between cells, some at a distance of just the
    // tolerance.
    constexpr float Tolerance = 0.25f;
    std::vector<Vect3> points, places;
    std::uint32_t seed = 1;
    const auto random = [&] {
        return static_cast<float>((seed = seed * 1664525 + 1013904223) >> 28) * 0.125f - 1;
    };
    PointCells cells(Tolerance);
    for (int i = 0; i < 2000; ++i) {
        const Vect3 point{random(), random(), random()};
        const std::uint32_t place = cells.placeOf(point);
        if (place == places.size()) {
            for (const Vect3& other : places)
                ASSERT_GT(length(point - other), Tolerance);
            places.push_back(point);
        }
        ASSERT_LE(length(point - places[place]), Tolerance);
    }
    EXPECT_EQ(cells.getCount(), places.size());
}

TEST(PointCells, WithoutAToleranceOnlyEqualPointsMeet)
{
    PointCells cells;
    const float nan = std::nanf("");
    const Vect3 points[] = {{0, 1, 2}, {-0.0f, 1, 2}, {1e-30f, 1, 2}, {nan, 1, 2}, {nan, 1, 2}, {0, 1, 2}};
    std::vector<std::uint32_t> places;
    std::vector<ShapeVertex> vertices;
    for (const Vect3& point : points) {
        places.push_back(cells.placeOf(point));
        vertices.push_back({point, {}, {}});
    }
    EXPECT_THAT(places, ElementsAre(0, 0, 1, 2, 3, 0));
    EXPECT_EQ(findPlaces(vertices).ofVertex, places);
    EXPECT_EQ(findPlaces(vertices).count, 4u);
}

class MeshTest : public SceneTest {
protected:
    QorShape& shape = universe.shapes.add("Mesh");

    void fill(std::initializer_list<Vect3> positions, std::initializer_list<std::vector<std::uint32_t>> faces)
    {
        for (const Vect3& position : positions)
            shape.addVertex(position);
        for (const std::vector<std::uint32_t>& face : faces)
            shape.addFace(face);
    }

    std::span<const std::uint32_t> cornersOf(std::size_t face) { return shape.getFaces()[face].corners(); }
    const std::vector<std::uint32_t>& neighboursOf(std::size_t face)
    {
        return shape.getFaces()[face].neighbours;
    }

    // A cone around the z axis whose faces all meet at its tip, each with vertices of its own.
    void fillCone(std::uint32_t slices)
    {
        const auto rim = [&](std::uint32_t slice) {
            const float angle = TwoPi * static_cast<float>(slice % slices) / static_cast<float>(slices);
            return Vect3{std::cos(angle), std::sin(angle), 0};
        };
        for (std::uint32_t i = 0; i < slices; ++i) {
            const std::array face{shape.addVertex({0, 0, 1}), shape.addVertex(rim(i)),
                                  shape.addVertex(rim(i + 1))};
            shape.addFace(face);
        }
    }
};

TEST_F(MeshTest, FacesAreSmoothedWhereTheyBendLittle)
{
    QorShape& box = addBox("Box");
    autoSmooth(box, toRadians(60));
    EXPECT_FALSE(box.hasSmoothing());
    autoSmooth(box, toRadians(91));
    EXPECT_EQ(countLinks(box), 12u);
    autoSmooth(box, toRadians(91));
    EXPECT_EQ(countLinks(box), 12u);
    box.editFaces()[0].smoothingGroups = 1;
    autoSmooth(box, toRadians(91));
    EXPECT_EQ(countLinks(box), 8u);
    const std::uint32_t id = box.getChangeId();
    clearSmoothing(box);
    EXPECT_FALSE(box.hasSmoothing());
    EXPECT_NE(box.getChangeId(), id);
}

TEST_F(MeshTest, AnyNumberOfFacesMayMeetAtAPoint)
{
    fillCone(36);
    autoSmooth(shape, toRadians(60));
    // At the tip, every face is smoothed with those up to 8 slices away on either side.
    EXPECT_EQ(countLinks(shape), 36u * 8);

    for (const std::uint32_t slices : {300, 20000}) {
        shape.editFaces().clear();
        shape.editVertices().clear();
        fillCone(slices);
        autoSmooth(shape, toRadians(60));
        EXPECT_LT(countLinks(shape), slices * 101);
        // The tip looks the same from all sides.
        const std::vector<CornerNormals> corners = cornerNormals(shape, faceNormals(shape));
        for (const CornerNormals& normals : corners)
            ASSERT_NEAR(normals[0].z, corners[0][0].z, 1e-4f);
    }
}

TEST_F(MeshTest, TrianglesBecomeQuadsOnlyWhereTheseAreSound)
{
    const struct {
        const char* what;
        Vect3 fourth;
        std::uint32_t groups;
        std::size_t quads;
    } cases[] = {{"square", {0, 1, 0}, 1, 1},         {"kite", {-0.5f, 1.5f, 0}, 1, 1},
                 {"other group", {0, 1, 0}, 2, 0},    {"folded", {0, 1, 0.01f}, 1, 0},
                 {"concave", {-1, -0.5f, 0}, 1, 0},   {"hardly a corner", {0.45f, 0.55f, 0}, 1, 0},
                 {"far too long", {-150, 1, 0}, 1, 0}};
    for (const auto& [what, fourth, groups, quads] : cases) {
        shape.editVertices().clear();
        shape.editFaces().clear();
        fill({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, fourth}, {{1, 2, 0}, {3, 0, 2}});
        shape.editFaces()[0].smoothingGroups = 1;
        shape.editFaces()[1].smoothingGroups = groups;
        mergeTriangles(shape);
        EXPECT_EQ(shape.countFaces(4), quads) << what;
        EXPECT_EQ(shape.getFaces().size(), 2 - quads) << what;
    }
}

TEST_F(MeshTest, AMergedFaceKeepsTheNeighboursOfBoth)
{
    // A strip of three squares, the middle one in two triangles.
    fill({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}, {0, 1, 0}, {1, 1, 0}, {2, 1, 0}, {3, 1, 0}},
         {{0, 1, 5, 4}, {1, 2, 6}, {1, 6, 5}, {2, 3, 7, 6}});
    shape.linkFaces(0, 2);
    shape.linkFaces(1, 2);
    shape.linkFaces(1, 3);
    mergeTriangles(shape);
    ASSERT_EQ(shape.getFaces().size(), 3u);
    EXPECT_THAT(cornersOf(1), ElementsAre(1, 2, 6, 5));
    EXPECT_THAT(neighboursOf(0), ElementsAre(1));
    EXPECT_THAT(neighboursOf(1), UnorderedElementsAre(0, 2));
    EXPECT_THAT(neighboursOf(2), ElementsAre(1));
}

TEST_F(MeshTest, ConnectedFacesTurnToOneSide)
{
    QorShape& sphere = *buildSphereShape(universe, 1, 200);
    const float volume = volumeOf(sphere);
    for (std::size_t i = 1; i < sphere.getFaces().size(); i += 1 + i % 3)
        sphere.editFaces()[i].reverse();
    unifyNormals(sphere);
    EXPECT_FLOAT_EQ(volumeOf(sphere), volume);
}

TEST_F(MeshTest, FacesThatShareNoEdgeStayAsTheyAre)
{
    fill({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {-1, 0, 0}, {-1, -1, 0}},
         {{0, 1, 2}, {0, 3, 2}, {0, 5, 4}, {0, 1, 1}});
    unifyNormals(shape);
    EXPECT_THAT(cornersOf(0), ElementsAre(0, 1, 2));
    EXPECT_THAT(cornersOf(1), ElementsAre(2, 3, 0));
    EXPECT_THAT(cornersOf(2), ElementsAre(0, 5, 4));
}

TEST_F(MeshTest, VerticesAreMergedWithinATolerance)
{
    fill({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1e-6f, 0}, {1, 1, 0}, {0, 1, 1e-4f}},
         {{0, 1, 2}, {3, 4, 5}, {0, 1, 3, 2}});
    mergeDuplicateVertices(shape);
    EXPECT_THAT(cornersOf(0), ElementsAre(0, 1, 2));
    EXPECT_THAT(cornersOf(1), ElementsAre(1, 4, 5));
    EXPECT_THAT(cornersOf(2), ElementsAre(0, 1, 2));
    EXPECT_EQ(shape.getVertices().size(), 6u);
}

TEST_F(MeshTest, WherePicturesMeetEachSideKeepsItsTexture)
{
    fill({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {1.000001f, 0, 0}, {2, 0, 0}, {1, 1, 0}}, {{0, 1, 2}, {3, 4, 5}});
    for (const std::size_t vertex : {1, 2, 5})
        shape.editVertices()[vertex].texCoord = Vect2{1, 0};
    shape.editVertices()[3].texCoord = Vect2{0, 0};
    mergeDuplicateVertices(shape);
    EXPECT_THAT(cornersOf(1), ElementsAre(3, 4, 2));
    EXPECT_EQ(shape.getVertices()[3].position, shape.getVertices()[1].position);
}

TEST_F(MeshTest, RepairLeavesOneOfTwoFacesBackToBack)
{
    fill({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {-1, 0, 0}},
         {{0, 1, 2}, {5, 4, 3}, {0, 2, 6}});
    shape.linkFaces(1, 2);
    shape.linkFaces(0, 2);
    repair(shape);
    ASSERT_EQ(shape.getFaces().size(), 2u);
    EXPECT_THAT(cornersOf(0), ElementsAre(0, 1, 2));
    EXPECT_THAT(neighboursOf(1), ElementsAre(0));
    EXPECT_TRUE(shape.isTwoSided());

    QorShape& box = addBox("Box");
    repair(box);
    EXPECT_FALSE(box.isTwoSided());
    EXPECT_FLOAT_EQ(volumeOf(box), 8);
}

TEST_F(MeshTest, ABentQuadIsCutWithItsNeighboursKept)
{
    fill({{0, 0, 0}, {1, 0, 0}, {1, 1, 0.5f}, {0, 1, 0}, {2, 0, 0}, {2, 1, 0}}, {{0, 1, 2, 3}, {1, 4, 5, 2}});
    shape.editFaces()[0].smoothingGroups = 2;
    shape.linkFaces(0, 1);
    splitBentQuads(shape);
    ASSERT_EQ(shape.getFaces().size(), 4u);
    EXPECT_THAT(cornersOf(0), ElementsAre(0, 1, 2));
    EXPECT_THAT(cornersOf(1), ElementsAre(0, 2, 3));
    EXPECT_THAT(cornersOf(2), ElementsAre(1, 4, 5));
    EXPECT_EQ(shape.getFaces()[1].smoothingGroups, 2u);
    for (std::uint32_t face = 0; face < 4; ++face) {
        std::vector<std::uint32_t> others{0, 1, 2, 3};
        others.erase(others.begin() + face);
        EXPECT_THAT(neighboursOf(face), testing::UnorderedElementsAreArray(others));
    }
}

// Hosts build meshes corner by corner, so there are faces without any, and with the same one twice.
TEST_F(MeshTest, NoMeshOfAHostIsTooOddToWorkOn)
{
    NoiseSequence random(1);
    const auto below = [&](std::size_t limit) { return static_cast<std::uint32_t>(random.next() % limit); };
    constexpr float Coordinates[] = {0, 0, 1, 1.000001f, -2, 1e-13f, 1e13f, -1e13f};
    const auto coordinate = [&] { return Coordinates[below(std::size(Coordinates))]; };
    for (int mesh = 0; mesh < 300; ++mesh) {
        shape.editFaces().clear();
        shape.editVertices().clear();
        for (std::uint32_t i = 1 + below(12); i > 0; --i)
            shape.addVertex({coordinate(), coordinate(), coordinate()});
        for (std::uint32_t i = below(30); i > 0; --i) {
            shape.addFace({});
            for (std::uint32_t corners = below(5); corners > 0; --corners)
                shape.editFaces().back().setVertex(below(4), below(shape.getVertices().size()));
        }
        for (const auto work : {unifyNormals, mergeTriangles, splitBentQuads, repair}) {
            autoSmooth(shape, toRadians(60));
            work(shape);
            for (const CornerNormals& normals : cornerNormals(shape, faceNormals(shape)))
                for (const Vect3& normal : normals)
                    ASSERT_TRUE(length(normal) < 1.001f) << mesh;
            for (const ShapeFace& face : shape.getFaces()) {
                for (const std::uint32_t vertex : face.corners())
                    ASSERT_LT(vertex, shape.getVertices().size()) << mesh;
                for (const std::uint32_t neighbour : face.neighbours)
                    ASSERT_LT(neighbour, shape.getFaces().size()) << mesh;
            }
        }
    }
}

TEST_F(MeshTest, InstancesAreWeldedIntoOneMesh)
{
    QorObject& box = addObject("Box", &addBox("Box"));
    QorObject& shelf = addObject("Shelf");
    box.getShape()->linkFaces(0, 4);
    shelf.createSO(&box)->setPosition({5, 0, 0});
    shelf.createSO(&box)->setScales({-1, 1, 2});
    SO& painted = *shelf.createSO(&box);
    painted.setMaterial(&universe.materials.add("Red"));

    mergeSubShapes(universe);
    ASSERT_TRUE(shelf.getShape());
    EXPECT_FLOAT_EQ(volumeOf(*shelf.getShape()), 8 + 16);
    EXPECT_EQ(shelf.getShape()->getFaces()[10].neighbours, std::vector<std::uint32_t>{6});
    EXPECT_EQ(shelf.getSOs().count(), 1u);
    EXPECT_EQ(painted.getObject(), &box);

    painted.releaseHookAssociations();
    QorObject& bay = addObject("Bay");
    bay.createSO(&shelf);
    mergeSubShapes(universe);
    EXPECT_EQ(universe.objects.findName("Shelf"), nullptr);
    EXPECT_EQ(bay.getShape()->getFaces().size(), 12u);
}

} // namespace
} // namespace qorin
