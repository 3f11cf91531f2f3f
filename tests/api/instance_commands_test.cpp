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

} // namespace
} // namespace qorin
