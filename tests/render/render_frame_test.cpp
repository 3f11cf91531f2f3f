#include "render/kernels/kernels.h"
#include "tests/render/is_colour.h"
#include "wall.h"

namespace qorin {
namespace {

TEST(RenderFrameTest, ShowsAWallFromItsFrontOnly)
{
    Wall wall;
    EXPECT_THAT(wall.look(), IsColour(255, 255, 255));
    wall.camera.setPosition({-10, 0, 0});
    wall.camera.setOrientation({Pi, 0, 0});
    EXPECT_THAT(wall.look(), IsColour(0, 0, 255));
    wall.material->setTwoSided(true);
    EXPECT_THAT(wall.look(), IsColour(255, 255, 255));
}

} // namespace
} // namespace qorin
