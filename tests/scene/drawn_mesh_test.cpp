#include "scene/mesh/drawn_mesh.h"
#include "scene/mesh/revolved_shape.h"
#include "tests/scene/scene_fixture.h"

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

} // namespace
} // namespace qorin
