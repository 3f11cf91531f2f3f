#include "tests/tools/tool_test.h"
#include "view/hook_editor.h"

#include <gtest/gtest.h>

namespace qorin {

namespace {

struct HookEditorTest : ToolTest {
    HookEditorTest() { player.view.showObject(&box, IQorinView::KeepViewPoint); }

    HookEditor editor{player.view};
};

TEST_F(HookEditorTest, LaysHooksOnFacesSoThatTheyLookOut)
{
    const Box3 bounds = box.getBox();
    for (int axis = 0; axis < 3; ++axis)
        for (const auto side : {BoxFace::Min, BoxFace::Max}) {
            const float sign = side == BoxFace::Max ? 1 : -1;
            editor.setHookKind(HookKind::ParentHooks);
            editor.addHookItemsOnFace({axis, side});
            const auto& parent = static_cast<const HookReference&>(*editor.getCurrentHookItem());
            EXPECT_NEAR(parent.getPosition()[axis], (side == BoxFace::Max ? bounds.max : bounds.min)[axis],
                        1e-6f);
            EXPECT_NEAR(parent.frameMatrix().linear.z[axis], sign, 1e-6f) << axis << ' ' << side;
            editor.setHookKind(HookKind::ChildHooks);
            editor.addHookItemsOnFace({axis, side});
            const auto& child = static_cast<const HookReference&>(*editor.getCurrentHookItem());
            EXPECT_NEAR(child.frameMatrix().linear.z[axis], -sign, 1e-6f) << axis << ' ' << side;
        }
}

TEST_F(HookEditorTest, MakesHotItemsOnlyOnce)
{
    editor.setHookKind(HookKind::HotSpots);
    for (int i = 0; i < 2; ++i)
        editor.addHookItemsOnFace({2, BoxFace::Max});
    EXPECT_EQ(box.getHotSpots().count(), 8u);

    // Two faces that touch share an edge.
    editor.setHookKind(HookKind::HotSegments);
    editor.addHookItemsOnFace({2, BoxFace::Max});
    editor.addHookItemsOnFace({0, BoxFace::Max});
    EXPECT_EQ(box.getHotSegments().count(), 7u);
}

TEST_F(HookEditorTest, GoesThroughItemsAndKeepsHooksThatAreUsed)
{
    editor.setHookKind(HookKind::ParentHooks);
    editor.addHookItemsOnFace({2, BoxFace::Max});
    editor.duplicateHookItem();
    ASSERT_EQ(box.getParentHooks().count(), 2u);
    ObjectPoint* const copy = editor.getCurrentHookItem();
    editor.selectNextHookItem();
    EXPECT_EQ(editor.getCurrentHookItem(), copy);
    editor.selectPreviousHookItem();
    EXPECT_EQ(editor.getCurrentHookItem(), box.getParentHooks().getFirst());

    SO &shelf = *scene.createSO(&box), &product = *scene.createSO(&box);
    product.attachTo(shelf, *box.getParentHooks().getFirst(), box.addChildHook(0, {}, {}, true, true));
    ASSERT_TRUE(product.getHookParent());
    editor.deleteHookItem();
    EXPECT_EQ(box.getParentHooks().count(), 2u);
    editor.selectNextHookItem();
    editor.deleteHookItem();
    EXPECT_EQ(box.getParentHooks().count(), 1u);
}

} // namespace

} // namespace qorin
