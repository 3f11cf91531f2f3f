#include "objects/so_tree.h"
#include "tests/objects/scene_fixture.h"

#include <set>

namespace qorin {
namespace {

class SOTreeTest : public SceneTest {
protected:
    // Every instance below a node, which must all lie in its box. Fills in how deep the tree goes.
    std::set<const SO*> check(const SOTree& tree, const SOTree::Node& node, int depth = 0)
    {
        deepest = std::max(deepest, depth);
        if (node.instance)
            return {node.instance};
        std::set<const SO*> all = check(tree, tree[node.first], depth + 1);
        all.merge(check(tree, tree[node.second], depth + 1));
        for (const SO* instance : all) {
            Box3 together = node.box;
            together.merge(instance->getObject()->getBox().transformed(instance->getMatrix()));
            EXPECT_EQ(together.min, node.box.min);
            EXPECT_EQ(together.max, node.box.max);
        }
        return all;
    }

    QorObject& room = addObject("Room");
    QorObject& box = addObject("Box", &addBox("Box"));
    int deepest = 0;
};

TEST_F(SOTreeTest, HoldsEveryInstanceInItsBoxes)
{
    EXPECT_TRUE(room.getSOTree().isEmpty());
    for (int i = 0; i < 100; ++i)
        room.createSO(&box)->setPosition({static_cast<float>(i % 10) * 5, static_cast<float>(i / 10) * 3, 0});
    room.createSO(nullptr);
    EXPECT_EQ(check(room.getSOTree(), room.getSOTree().root()).size(), 100u);
    EXPECT_LE(deepest, 9);

    room.getSOs().getFirst()->releaseHookAssociations();
    EXPECT_EQ(check(room.getSOTree(), room.getSOTree().root()).size(), 99u);
}

TEST_F(SOTreeTest, StaysFlatWhenAllStandAtOnePlace)
{
    for (int i = 0; i < 3000; ++i)
        room.createSO(&box);
    EXPECT_EQ(check(room.getSOTree(), room.getSOTree().root()).size(), 3000u);
    EXPECT_LE(deepest, 12);
}

} // namespace
} // namespace qorin
