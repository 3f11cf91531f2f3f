#include "render/kernels/kernels.h"
#include "wall.h"

#include <gmock/gmock.h>

namespace qorin {
namespace {

MATCHER_P3(IsColour, r, g, b, "")
{
    return std::abs(arg.red - r) <= 1 && std::abs(arg.green - g) <= 1 && std::abs(arg.blue - b) <= 1;
}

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
