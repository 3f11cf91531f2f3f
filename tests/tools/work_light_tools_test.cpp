#include "core/angles.h"
#include "scene/lighting.h"
#include "tests/tools/tool_test.h"

namespace qorin {
namespace {

class WorkLightToolsTest : public ToolTest {
protected:
    void dragTo(int right, int up)
    {
        move({Middle.x + right, Middle.y - up});
        tick();
    }

    WorkLighting& lighting = universe.workLighting;
};

TEST_F(WorkLightToolsTest, ChangeTheBrightness)
{
    choose(ToolId::WorkLightingSaturation);
    lighting.setSaturation(2);
    press(Middle);
    dragTo(30, 10);
    EXPECT_FLOAT_EQ(lighting.getSaturation(), 2 * std::exp(-0.2f));
    dragTo(190, 190);
    dragTo(180, 190); // at the end, and back at once
    EXPECT_FLOAT_EQ(lighting.getSaturation(), std::exp(-0.95f));
    pressKey(key::Escape);
    EXPECT_EQ(lighting.getSaturation(), 2);
    release(Middle);
    click(Middle);
    EXPECT_EQ(lighting.getSaturation(), 1);

    press(Middle);
    dragTo(40, 0);
    player.view.showObject(&universe.objects.add("Other"), IQorinView::KeepViewPoint);
    lighting.setSaturation(3); // of another model
    dragTo(50, 0);
    pressKey(key::Escape);
    EXPECT_EQ(lighting.getSaturation(), 3);
}

TEST_F(WorkLightToolsTest, SwingTheFirstLight)
{
    choose(ToolId::WorkLightOrbit);
    drag(Middle, {Middle.x + 30, Middle.y}); // there is no light
    click(Middle);
    EXPECT_EQ(player.heard, std::vector<Str>{"ToolClickStarting"});

    QorDirLight& light = lighting.addLight();
    light.setSunDirection({5, 0, 5});
    press(Middle);
    dragTo(40, 80);
    const float latitude = Pi / 4 + 0.6f;
    const Vect3 expected{std::cos(0.3f) * std::cos(latitude), std::sin(0.3f) * std::cos(latitude),
                         std::sin(latitude)};
    EXPECT_TRUE(vectorsNear(light.getSunDirection(), expected, 1e-6f));
    dragTo(40, 190);
    EXPECT_TRUE(vectorsNear(light.getSunDirection(), {0, 0, 1}, 1e-6f));
    dragTo(40, 150); // it comes down where it has gone up
    EXPECT_NEAR(light.getSunDirection().y / light.getSunDirection().x, std::tan(0.3f), 1e-4f);
    pressKey(key::Escape);
    EXPECT_EQ(light.getSunDirection(), (Vect3{5, 0, 5}));
    release(Middle);

    light.setSunDirection({0, 0, 5});
    press(Middle);
    dragTo(40, 0); // from right above, no way leads around the scene
    EXPECT_EQ(light.getSunDirection(), (Vect3{0, 0, 5}));
    release(Middle);

    press(Middle);
    dragTo(40, 0);
    lighting.deleteLight(light);
    dragTo(50, 0);
    release(Middle);
    click(Middle);
    lighting.addLight();
    click(Middle);
    EXPECT_EQ(lighting.getLights().getFirst()->getSunDirection(), (Vect3{1, 1, 1}));
}

} // namespace
} // namespace qorin
