#include "core/angles.h"
#include "scene/rotation.h"
#include "tests/tools/tool_test.h"

namespace qorin {
namespace {

class HookToolTest : public ToolTest {};

TEST_F(HookToolTest, MakesAHookOnTheSurface)
{
    const struct {
        const char* surface;
        float pitch, slope; // of the camera and of the box
        int hookClass;
        Vect3 x, z; // axes of the hook
    } cases[] = {
        {"wall", 0, 0, 1, {0, 0, -1}, {1, 0, 0}},
        {"floor", Pi / 2, 0, 2, {1, 0, 0}, {0, 0, 1}},
        {"ceiling", -Pi / 2, 0, 0, {1, 0, 0}, {0, 0, -1}},
        {"slope", 0, 0.3f, 0, {0, 1, 0}, {std::cos(0.3f), 0, std::sin(0.3f)}},
    };
    choose(ToolId::ParentHookCreate);
    for (const auto& c : cases) {
        camera.setOrientation({0, c.pitch, 0});
        const Vect3 eye = eulerToFrameMatrix({0, c.pitch, 0}).x * 10;
        camera.setPosition(eye);
        instance.setOrientation({0, c.slope, 0});
        click(Middle);
        const ParentHookReference* const hook = scene.getParentHooks().getLast();
        ASSERT_TRUE(hook) << c.surface;
        EXPECT_EQ(camera.currentParentHook.get(), hook) << c.surface;
        EXPECT_EQ(hook->getClass(), c.hookClass) << c.surface;
        EXPECT_NEAR(dot(hook->getPosition(), c.z), 1, 1e-4f) << c.surface;
        EXPECT_TRUE(vectorsNear(normalised(hook->getPosition()), normalised(eye), 0.05f)) << c.surface;
        const Mat3 axes = hook->frameMatrix().linear;
        EXPECT_TRUE(vectorsNear(axes.x, c.x, 1e-5f)) << c.surface << vector3ToText(axes.x);
        EXPECT_TRUE(vectorsNear(axes.z, c.z, 1e-5f)) << c.surface << vector3ToText(axes.z);
    }
    click({5, 5});
    EXPECT_EQ(scene.getParentHooks().count(), std::size(cases));
}

} // namespace
} // namespace qorin
