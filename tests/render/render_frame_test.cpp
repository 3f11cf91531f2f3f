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

// As packets on a shelf, seen from the front. Some joints lie exactly on the middles of pixels, but for the
// rounding, which is different for each neighbour.
TEST(TouchingThingsTest, HideWhatIsBehindThem)
{
    constexpr float Width = 0.1f;
    Wall wall;
    wall.picture = Picture24({33, 33});
    wall.instance->setPosition({0, -9, 0});
    for (int i = 0; i < 400; ++i) {
        SO& tile = *wall.scene->createSO(wall.object);
        tile.setMaterial(wall.material);
        tile.setScales({1, Width / 2, Width / 2});
        tile.setPosition({0, static_cast<float>(i % 20) * Width, static_cast<float>(i / 20) * Width});
    }
    wall.camera.setPerspective(false);
    wall.camera.setScale(100);
    for (int i = 2; i < 18; ++i) {
        const float joint = (static_cast<float>(i) + 0.5f) * Width;
        wall.camera.setPosition({10, joint, joint});
        wall.draw();
        for (int pixel = 0; pixel < 33 * 33; ++pixel)
            ASSERT_EQ(wall.picture.getPixel({pixel % 33, pixel / 33}).red, 255) << i << ' ' << pixel;
    }
}

} // namespace
} // namespace qorin
