#include "scene/mesh/drawn_mesh.h"
#include "scene/mesh/revolved_shape.h"
#include "tests/scene/scene_fixture.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace qorin {
namespace {

class DrawnMeshTest : public SceneTest {
protected:
    MeshCluster turn(const PointList& profile)
    {
        return buildRevolvedShape(universe, {profile, 36})->getDrawnMesh().getArrays().clusters[0];
    }
};

TEST_F(DrawnMeshTest, ConesEndInOnePoint)
{
    // Cut off where nobody can tell.
    const MeshCluster cone = turn({{0, 0}, {1, 0}, {1e-6f, 2}, {0, 2}});
    EXPECT_EQ(cone.faceCount, 72u);
    EXPECT_EQ(cone.pointCount, 38u);
    EXPECT_FALSE(cone.hasQuadrilaterals);

    // However thin, this has an inside.
    const MeshCluster rod = turn({{0, 0}, {1e-6f, 0}, {1e-6f, 2}, {0, 2}});
    EXPECT_EQ(rod.faceCount, 108u);
    EXPECT_TRUE(rod.hasQuadrilaterals);
}

// A sheet of squares, folded along its columns by this angle. It may have a picture all over.
struct Sheet {
    const char* name;
    int columns, rows;
    float fold;
    std::vector<int> leftOut; // of the squares, row by row
    float pictureBend;        // how much farther the last column lies on the picture than it should
    std::uint32_t faces;
};

TEST_F(DrawnMeshTest, FacesInOnePlaneAreOne)
{
    const Sheet sheets[]{
        {"flat", 4, 3, 0, {}, 0, 1},
        {"folded", 4, 3, 0.1f, {}, 0, 4},
        {"hardly folded", 4, 3, 0.002f, {}, 0, 4},
        {"with a hole, where only the line beside it can go", 4, 3, 0, {5}, 0, 8},
        {"with a picture that is not even", 4, 3, 0, {}, 0.1f, 2},
    };
    for (const Sheet& sheet : sheets) {
        QorShape& shape = universe.shapes.add(sheet.name);
        Vect3 place;
        for (int column = 0; column <= sheet.columns; ++column) {
            for (int row = 0; row <= sheet.rows; ++row) {
                const float bend = column == sheet.columns ? sheet.pictureBend : 0;
                shape.addVertex({place.x, place.y, static_cast<float>(row)});
                shape.editVertices().back().texCoord =
                    Vect2{static_cast<float>(column) / 8 + bend, static_cast<float>(row) / 8};
            }
            const float angle = sheet.fold * static_cast<float>(column);
            place += Vect3{std::cos(angle), std::sin(angle), 0};
        }
        for (int row = 0; row < sheet.rows; ++row) {
            for (int column = 0; column < sheet.columns; ++column) {
                if (std::ranges::count(sheet.leftOut, row * sheet.columns + column))
                    continue;
                const auto corner = [&](int right, int up) {
                    return static_cast<std::uint32_t>((column + right) * (sheet.rows + 1) + row + up);
                };
                shape.addFace(std::array{corner(0, 0), corner(1, 0), corner(1, 1)});
                shape.addFace(std::array{corner(0, 0), corner(1, 1), corner(0, 1)});
            }
        }
        const MeshArrays& drawn = shape.getDrawnMesh().getArrays();
        EXPECT_EQ(drawn.clusters[0].faceCount, sheet.faces) << sheet.name;
    }
}

// Two squares side by side. All that changes from the middle of the one to the middle of the other would fit
// a single face, but for the picture on the edge between them.
TEST_F(DrawnMeshTest, PicturesThatDoNotMeetKeepTheirEdge)
{
    QorShape& shape = universe.shapes.add("Posters");
    const auto addSquare = [&](float left, std::array<float, 4> picture) {
        const auto first = static_cast<std::uint32_t>(shape.getVertices().size());
        const Vect2 corners[]{{0, 0}, {1, 0}, {1, 1}, {0, 1}};
        for (std::size_t i = 0; i < 4; ++i) {
            shape.addVertex({left + corners[i].x, 0, corners[i].y});
            shape.editVertices().back().texCoord = Vect2{picture[i], corners[i].y};
        }
        shape.addFace(std::array{first, first + 1, first + 2, first + 3});
    };
    addSquare(0, {0, 0.1f, 0.1f, 0});
    addSquare(1, {0, 0.2f, 0.4f, 0.2f});
    EXPECT_EQ(shape.getDrawnMesh().getArrays().clusters[0].faceCount, 2u);
}

// What lies outside would throw no shadow.
TEST_F(DrawnMeshTest, FacesLieInTheirBoxes)
{
    const MeshArrays& mesh = buildSphereShape(universe, 1, 21)->getDrawnMesh().getArrays();
    ASSERT_GT(mesh.clusterCount, 1u);
    for (const MeshCluster& cluster : std::span(mesh.clusters, mesh.clusterCount)) {
        for (std::uint32_t face = 0; face < cluster.faceCount; ++face) {
            const FaceBoxes& boxes = mesh.boxes[cluster.firstBoxes + face / 64];
            const std::uint32_t box = face / 8 % 8;
            for (const std::uint16_t* const corners : mesh.corners) {
                const std::uint32_t point = cluster.firstPoint + corners[cluster.firstFace + face];
                const Vect3 place{mesh.x[point], mesh.y[point], mesh.z[point]};
                for (int axis = 0; axis < 3; ++axis) {
                    EXPECT_GE(place[axis], boxes.low[axis][box]) << face;
                    EXPECT_LE(place[axis], boxes.high[axis][box]) << face;
                }
            }
        }
    }
}

} // namespace
} // namespace qorin
