#include "scene/background.h"
#include "tests/tools/tool_test.h"
#include "tools/under_pointer.h"

namespace qorin {

namespace {

struct SelectingTest : ToolTest {
    SelectingTest() { other.setPosition({0, 3, 0}); }

    void clickOn(const SO& wanted, Selecting how, bool withControl)
    {
        devices.keys.clear();
        if (withControl)
            devices.keys.insert(key::Control);
        for (int x = 0; x < 400; x += 5) {
            const auto pick = pickUnder(player.view, {x, 149});
            if (pick && pick->instance == &wanted) {
                EXPECT_EQ(selectUnder(player.view, {x, 149}, how), &wanted);
                return;
            }
        }
        FAIL() << "not seen";
    }

    // The current instance, and which of the two are selected.
    void expect(const SO* current, bool first, bool second)
    {
        EXPECT_EQ(camera.getCurrentSO(), current);
        EXPECT_EQ(instance.isSelected(), first);
        EXPECT_EQ(other.isSelected(), second);
    }

    SO& other = *scene.createSO(&box);
};

TEST_F(SelectingTest, BuildsAGroupWithTheControlKey)
{
    constexpr Selecting Several = Selecting::Several;
    clickOn(instance, Several, false);
    expect(&instance, false, false);
    clickOn(other, Several, true);
    expect(nullptr, true, true);
    clickOn(instance, Several, true);
    expect(nullptr, false, true);
    clickOn(instance, Several, false);
    expect(&instance, false, false);
    clickOn(instance, Several, true);
    expect(nullptr, false, false);
}

TEST_F(SelectingTest, KeepsAGroupThatIsTakenByOneOfIt)
{
    constexpr Selecting Group = Selecting::Group;
    clickOn(instance, Group, true);
    clickOn(other, Group, true);
    expect(&other, true, true);
    clickOn(instance, Group, false);
    expect(&instance, true, true);
    instance.setSelected(false);
    clickOn(instance, Group, false);
    expect(&instance, false, false);
}

TEST_F(SelectingTest, FindsOnlyWhatTheBackPlaneLeavesInSight)
{
    universe.background.setBackPlane(true);
    universe.background.setBackPlaneDepth(5);
    for (const auto& [shading, hides] : {std::pair{Shading::Wireframe, false},
                                         {Shading::Flat, false},
                                         {Shading::Textured, true},
                                         {Shading::Realistic, true}}) {
        camera.setShading(shading);
        EXPECT_EQ(selectUnder(player.view, {200, 150}), hides ? nullptr : &instance);
    }
    universe.background.setStyle(QorBackgroundSettings::CubeMap); // which has no such plane
    EXPECT_EQ(selectUnder(player.view, {200, 150}), &instance);
}

} // namespace

} // namespace qorin
