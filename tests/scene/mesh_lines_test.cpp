#include "scene/mesh/mesh_lines.h"
#include "scene/mesh/mesh_shapes.h"
#include "tests/scene/scene_fixture.h"

#include <gmock/gmock.h>

namespace qorin {
namespace {

using testing::Each;
using testing::ElementsAre;
using testing::Field;
using testing::SizeIs;

using MeshLinesTest = SceneTest;

TEST_F(MeshLinesTest, DrawEachEdgeOfAnOrdinaryMeshOnce)
{
    const MeshLines box(addBox("Box"));
    EXPECT_THAT(box.lines, SizeIs(12));
    EXPECT_THAT(box.lines, Each(Field(&MeshLines::Line::weight, 1)));

    // As boxes with pictures have them: each face has four vertices of its own.
    QorShape& apart = universe.shapes.add("Apart");
    for (const FaceRow& row : BoxFaces) {
        std::array<std::uint32_t, 4> vertices;
        for (std::size_t i = 0; i < row.size(); ++i)
            vertices[i] = apart.addVertex(UnitBox.corners()[row[i]]);
        apart.addFace(vertices);
    }
    const MeshLines faces(apart);
    EXPECT_THAT(faces.points, SizeIs(8));
    EXPECT_THAT(faces.lines, SizeIs(12));
    EXPECT_THAT(faces.lines, Each(Field(&MeshLines::Line::weight, 2)));
}

TEST_F(MeshLinesTest, CountWhatLiesOnEachOther)
{
    QorShape& shape = universe.shapes.add("Shape");
    for (int i = 0; i < 4; ++i)
        shape.addVertex({float(i), float(i * i), 0});
    shape.addFace(std::array{0u, 1u, 2u});
    shape.addFace(std::array{0u, 1u, 3u}); // 0 to 1 once more, in the same direction
    shape.addFace(std::array{2u, 3u});     // only a line
    std::vector<std::array<float, 3>> lines;
    for (const MeshLines::Line& line : MeshLines(shape).lines)
        lines.push_back({float(line.start), float(line.end), line.weight});
    EXPECT_THAT(lines,
                ElementsAre(std::array{0.f, 1.f, 2.f}, std::array{0.f, 2.f, 1.f}, std::array{0.f, 3.f, 1.f},
                            std::array{1.f, 2.f, 1.f}, std::array{1.f, 3.f, 1.f}, std::array{2.f, 3.f, 1.f}));
}

} // namespace
} // namespace qorin
