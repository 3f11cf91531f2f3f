#include "scene/preparation.h"
#include "tests/scene/scene_fixture.h"
#include "view/scene_symbols.h"
#include "workspace/view_settings.h"
#include "workspace/visu_params_x.h"

namespace qorin {
namespace {

class SceneSymbolsTest : public SceneTest {
protected:
    SceneSymbolsTest()
    {
        scene.createSO(&box)->setScales({10, 5, 5}); // 20 long, and reaches 10 from the origin
        view.setObject(&scene);
    }

    // Where a symbol's axes end in the scene.
    static void expectFrame(const PlacedSymbol& symbol, const Vect3& origin, const Mat3& axes,
                            bool isHighlighted = false)
    {
        expectNear(symbol.toScene.origin, origin, 1e-4f);
        for (int axis = 0; axis < 3; ++axis)
            expectNear(symbol.toScene.linear[axis], axes[axis], 1e-4f);
        EXPECT_EQ(symbol.isHighlighted, isHighlighted);
    }
    static Box3 boxOf(const PlacedSymbol& symbol)
    {
        return symbol.object->getBox().transformed(symbol.toScene);
    }

    QorObject &box = addObject("Box", &addBox("Box")), &scene = addObject("Scene");
    VisuParamsX view;
    SceneSymbols symbols;
};

TEST_F(SceneSymbolsTest, AxesStandWhereTheCurrentInstanceIs)
{
    const auto axes = [&] { return symbols.place(view, {.axes = true}); };
    ASSERT_EQ(axes().size(), 1u);
    expectFrame(axes()[0], {}, Mat3() * 15);
    const Box3 arrows = boxOf(axes()[0]);
    expectNear(arrows.max, {15, 15, 15}, 1e-3f);
    EXPECT_GT(arrows.min.x, -1);

    SO& shelf = *scene.createSO(&box);
    shelf.setPosition({0, 7, 0});
    view.setCurrentSO(&shelf);
    ASSERT_EQ(axes().size(), 1u);
    expectFrame(axes()[0], {0, 7, 0}, Mat3() * 1.5f, true);

    // What hangs somewhere shows by what.
    SO& product = *scene.createSO(&box);
    product.attachTo(shelf, box.addParentHook(1, {0, 0, 1}, {}, false),
                     box.addChildHook(1, {0, 0, -1}, {}, false, false));
    view.setCurrentSO(&product);
    ASSERT_EQ(axes().size(), 2u);
    expectFrame(axes()[0], {0, 7, 1}, Mat3(), true);
    expectFrame(axes()[1], {0, 7, 1}, Mat3());
    EXPECT_LT(boxOf(axes()[0]).min.z, 0.9f) << "feathers";
}

TEST_F(SceneSymbolsTest, HooksAndHotItemsStandInTheirPlaces)
{
    scene.addParentHook(1, {1, 2, 3}, {}, false);
    view.currentParentHook = &scene.addParentHook(1, {4, 5, 6}, {}, false);
    scene.addChildHook(1, {7, 8, 9}, {}, false, false);
    scene.newHotSpot().setPosition({1, 1, 1});
    HotSegment& segment = scene.newHotSegment();
    segment.setStart({1, 0, 0});
    segment.setEnd({1, 0, 4});

    const auto parents = symbols.place(view, {.parentHooks = true}),
               children = symbols.place(view, {.childHooks = true}),
               spots = symbols.place(view, {.hotSpots = true}),
               segments = symbols.place(view, {.hotSegments = true});
    ASSERT_EQ(parents.size(), 2u);
    expectFrame(parents[0], {1, 2, 3}, Mat3() * 2);
    expectFrame(parents[1], {4, 5, 6}, Mat3() * 2, true);
    ASSERT_EQ(children.size(), 1u);
    expectFrame(children[0], {7, 8, 9}, Mat3() * 2);
    ASSERT_EQ(spots.size(), 1u);
    expectNear(boxOf(spots[0]).center(), {1, 1, 1});
    EXPECT_NEAR(boxOf(spots[0]).largestExtent(), 0.48f, 0.01f);
    ASSERT_EQ(segments.size(), 1u);
    const Box3 bar = boxOf(segments[0]);
    expectNear(bar.min, {1 - 0.12f, -0.12f, 0}, 0.01f);
    expectNear(bar.max, {1 + 0.12f, 0.12f, 4}, 0.01f);
}

} // namespace
} // namespace qorin
