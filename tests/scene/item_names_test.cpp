#include "scene/item_names.h"
#include "tests/scene/scene_fixture.h"

namespace qorin {
namespace {

class ItemNamesTest : public SceneTest {
protected:
    Str holders(const Str& name, const QorUniverse& of)
    {
        Str names;
        for (const auto& [holder, count] : of.itemNames.getHolders(name))
            names += holder->getName();
        return names;
    }
    Str holders(const Str& name) { return holders(name, universe); }

    QorObject &a = addObject("a"), &b = addObject("b"), &c = addObject("c");
};

TEST_F(ItemNamesTest, FollowWhatObjectsHold)
{
    SO &first = *c.createSO(nullptr), &second = *c.createSO(nullptr);
    HotSpot& spot = b.newHotSpot();
    first.setName("door");
    second.setName("door");
    spot.setName("door");
    EXPECT_EQ(holders("door"), "bc");
    EXPECT_EQ(holders(""), "");

    first.setName("window");
    EXPECT_EQ(holders("door"), "bc");
    EXPECT_EQ(holders("window"), "c");
    second.releaseHookAssociations();
    EXPECT_EQ(holders("door"), "b");
    b.removePoint(spot);
    EXPECT_EQ(holders("door"), "");
}

TEST_F(ItemNamesTest, MoveAndGoWithTheirObjects)
{
    a.createSO(nullptr)->setName("door");
    b.newChildHook().setName("door");
    c.newChildHook().setName("door");
    // A copy has no names.
    universe.objects.add("d", &a);
    {
        QorUniverse other;
        other.mergeFrom(universe);
        EXPECT_EQ(holders("door"), "");
        EXPECT_EQ(holders("door", other), "abc");
        other.objects.removeNode(b);
        EXPECT_EQ(holders("door", other), "ac");
    }
}

} // namespace
} // namespace qorin
