#include "scene/multiverse.h"
#include "scene/qor_material.h"
#include "tests/api/fake_player.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

// Only the mouse selects, so no statement shows this.
TEST(InstanceCommands, DestroyTheSelectionWithTheCurrentOne)
{
    FakePlayer player;
    QorObject &floor = player.universe.objects.add("floor"), &product = player.universe.objects.add("");
    player.getView().showObject(&floor, IQorinView::KeepViewPoint);
    SO &current = *floor.createSO(&product), &selected = *floor.createSO(&product);
    SO& other = *floor.createSO(&product);
    player.getView().getVisuParams().setCurrentSO(&current);
    selected.setSelected(true);

    EXPECT_EQ(player.run("SO Destroy"), "");
    EXPECT_EQ(floor.getSOs().count(), 1u);
    EXPECT_EQ(floor.getSOs().getFirst(), &other);
    EXPECT_EQ(player.run("Instance GetCurrent"), "null");
}

// Their places there would mean others here.
TEST(InstanceCommands, AnswerNoPlacesInAModelInside)
{
    FakePlayer player;
    QorUniverse& inside =
        *player.universe.multiverse.add(std::make_unique<QorUniverse>(), "goods.qmo", 0).universe;
    QorObject &floor = player.universe.objects.add("floor"), &vase = inside.objects.add("vase");
    player.getView().showObject(&floor, IQorinView::KeepViewPoint);
    floor.createSO(&vase)->setMaterial(&inside.materials.add("glass"));
    EXPECT_EQ(player.run("Instance[0] Object"), "null");
    EXPECT_EQ(player.run("Instance[0] Material"), "null");

    player.getView().showObject(&vase, IQorinView::KeepViewPoint);
    EXPECT_EQ(player.run("Object GetCurrent"), "null");
}

} // namespace
} // namespace qorin
