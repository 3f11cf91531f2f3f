#include "scene/multiverse.h"
#include "scene/qor_object.h"
#include "tests/api/fake_player.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

struct PlayerWithShelf : FakePlayer {
    PlayerWithShelf()
    {
        model->setRemoteFileName("shelf.qmo");
        universe.multiverse.add(model, "shelf.qmo", 0);
    }

    const std::shared_ptr<QorUniverse> model = std::make_shared<QorUniverse>();
    QorObject& shelf = model->objects.add("Shelf");
};

TEST(SceneCommands, CreateAnInstanceOfWhatIsInAFile)
{
    PlayerWithShelf player;
    QorObject& shop = player.universe.objects.add("Shop");
    player.getView().showObject(&shop, IQorinView::KeepViewPoint);
    const Str deprecated = " !! Deprecated function \"CreateSOFromFile\"";
    EXPECT_EQ(player.run("Scene CreateSOFromFile shelf.qmo"), "1" + deprecated);
    EXPECT_EQ(player.run("Scene CreateSOFromFile shelf.qmo"), "2" + deprecated);
    EXPECT_EQ(player.run("Scene CreateSOFromFile other.qmo"), "0" + deprecated);
    EXPECT_EQ(shop.getSOs().count(), 2u);
    EXPECT_EQ(shop.getSOs().getLast()->getObject(), &player.shelf);
}

} // namespace
} // namespace qorin
