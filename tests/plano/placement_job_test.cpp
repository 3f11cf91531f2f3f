#include "files/model_files.h"
#include "plano/placement_job.h"
#include "plano/planogram.h"
#include "platform/message_box.h"
#include "tests/pictures/scratch_folder.h"
#include "tests/plano/shop.h"
#include "tests/platform/events.h"
#include "tests/player/user.h"
#include "workspace/model_opening.h"
#include "workspace/undo.h"

#include <gmock/gmock.h>

namespace qorin {
namespace {

using testing::ElementsAre;

// A host with a database, and a player with one bay of a metre.
class PlacementTest : public DesktopTest {
protected:
    PlacementTest()
        : boxes_(replaceMessageBoxes([this](const MessageBox& box) {
              warnings.push_back(box.text);
              return Answer::No;
          }))
    {
    }
    ~PlacementTest() override { replaceMessageBoxes(boxes_); }

    void SetUp() override
    {
        ASSERT_NO_FATAL_FAILURE(DesktopTest::SetUp());
        user.emplace(folder.path());
        for (const char* statement : {"Player SetPlanoEnabled 1", "Plano NewProject", "Plano AddBay"})
            user->run(statement);
    }

    static ProductBox product(const char* reference, float width, bool fromDatabase = false)
    {
        return {.texts = {.reference = reference, .brand = "Acme", .brandLine = {}, .name = reference},
                .size = {100, width, 150},
                .fromDatabase = fromDatabase};
    }

    void place(const ProductBoxes& products) { startPlacement(*user->player, products); }
    bool isPlacing() { return user->player->getDatabase().dialogues.isUnderWay(DBDialogues::Placement); }
    void placeAll(const ProductBoxes& products)
    {
        place(products);
        EXPECT_TRUE(waitFor([&] { return !isPlacing(); }));
    }

    // What the host's database is asked next, from its condition on.
    Str hearQuestion()
    {
        const Str event = "ExecuteDBQueryCommand SELECT ";
        Str question;
        EXPECT_TRUE(waitFor([&] {
            for (const Str& heard : user->events)
                if (heard.starts_with(event))
                    question = heard.substr(event.size());
            return !question.empty();
        }));
        user->events.clear();
        return question;
    }

    QorObject& planogram() { return *user->camera().getObject(); }

    // "name left" for each product, shelf by shelf from the highest.
    std::vector<Str> seeShelves()
    {
        std::vector<Str> seen;
        for (const SO* const bay : baysOf(planogram()))
            for (const SO* const shelf : shelvesOf(*bay)) {
                Str row;
                for (SO* const item : hookedItemsOf(*shelf))
                    row += itemNameInside(*item->getObject()) + ' ' +
                           intToText(std::lround(item->getBox().min.y)) + ' ';
                seen.push_back(row);
            }
        EXPECT_EQ(findFault(planogram()), "");
        return seen;
    }

    const ScratchFolder folder;
    std::vector<Str> warnings;
    std::optional<User> user;

private:
    const MessageBoxAnswerer boxes_;
};

TEST_F(PlacementTest, FillsTheShelvesFromTheHighest)
{
    placeAll({product("a", 400), product("b", 500), product("c", 200), product("d", 785)});
    EXPECT_THAT(seeShelves(), ElementsAre("a 5 b 405 ", "c 5 d 205 ", "", ""));
    placeAll({product("e", 80), product("f", 80)});
    EXPECT_THAT(seeShelves(), ElementsAre("a 5 b 405 e 905 ", "c 5 d 205 ", "f 5 ", "")) << "those go on";
    EXPECT_THAT(warnings, ElementsAre());
}

TEST_F(PlacementTest, KeepsTallProductsFromTheShelfAbove)
{
    user->run("Plano AddBay");
    ProductBox tall = product("tall", 300);
    tall.size.z = 250;
    placeAll({product("a", 785), tall, product("b", 300), tall});
    EXPECT_THAT(seeShelves(), ElementsAre("a 5 ", "b 5 ", "", "", "tall 1005 tall 1305 ", "", "", ""));
    placeAll({tall, tall});
    seeShelves();
    EXPECT_EQ(productColumnsOf(planogram()).size(), 6u) << "the last one has no such place, but is there";
}

TEST_F(PlacementTest, FillsBaysThatAreTurned)
{
    user->run("Plano AddBay");
    float angle = 0;
    for (SO* const bay : baysOf(planogram())) {
        bay->getObject()->setUserDataValue("free", "1");
        bay->setOrientation({angle += 1, 0, 0});
        bay->setPosition({3000, 5000 * angle, 0});
    }
    ProductBoxes products;
    for (char name = 'a'; name <= 'x'; ++name)
        products.push_back(product(Str(1, name).c_str(), 200));
    placeAll(products);
    std::vector<Str> rows;
    for (const SO* const bay : baysOf(planogram()))
        for (const SO* const shelf : shelvesOf(*bay)) {
            rows.emplace_back();
            for (const SO* const item : hookedItemsOf(*shelf))
                rows.back() += itemNameInside(*item->getObject());
        }
    EXPECT_THAT(rows, ElementsAre("abcd", "efgh", "ijkl", "mnop", "qrst", "uvwx", "", ""));
    EXPECT_EQ(findFault(planogram()), "");
    EXPECT_THAT(warnings, ElementsAre());
}

TEST_F(PlacementTest, TellsHowManyFoundNoPlace)
{
    const Str names = "abcdefghij";
    ProductBoxes products{product("endless", 5000)};
    for (const char name : names)
        products.push_back(product(Str(1, name).c_str(), 480));
    placeAll(products);
    EXPECT_THAT(seeShelves(), ElementsAre("a 5 b 485 ", "c 5 d 485 ", "e 5 f 485 ", "g 5 h 485 "));

    for (SO* const shelf : shelvesOf(*baysOf(planogram()).front()))
        shelf->getObject()->setUserDataValue("MaxFacings", "2");
    placeAll({product("k", 10)});
    EXPECT_THAT(warnings, ElementsAre("3 products not placed", "1 product not placed"));
}

TEST_F(PlacementTest, AsksTheHostForModels)
{
    QorUniverse library;
    makeProductObject(library, product("Tea", 200));
    ASSERT_TRUE(saveModelFile(library, folder / "tea.qmo"));

    place({product("T'1", 100, true), product("4001", 100, true), product("plain", 100),
           product("unknown", 100, true), product("@@DROP", 100, true)});
    user->run("Plano DBQueryCommandOK T'1=early.qmo"); // nobody has asked yet
    const Str models = "REFERENCE + '=' + 'zlibrary/zProducts/' + BRAND + '/' + PRODUCTLINE + '/' + "
                       "REFERENCE + '.qmo' AS FileName FROM PRODUCT WHERE REFERENCE = 'T''1' OR REFERENCE = ";
    EXPECT_EQ(hearQuestion(), models + "'4001' OR REFERENCE = 'unknown'");
    user->run("Plano DBQueryCommandOK T'1=tea.qmo");
    EXPECT_EQ(hearQuestion(),
              "EAN + '=' + PRODUCT_REFERENCE AS mapping FROM ALIAS WHERE EAN = '4001' OR EAN = "
              "'unknown'");
    user->run("Plano DBQueryCommandOK 4001=T2,,=, unknown=,nonsense");
    EXPECT_EQ(hearQuestion(), models + "'T2' OR REFERENCE = 'unknown'");
    user->run("Plano DBQueryCommandOK t'1=tea.qmo, T2=tea.qmo,T2=other.qmo,unknown=missing.qmo");
    EXPECT_TRUE(waitFor([&] { return !isPlacing(); }));
    EXPECT_THAT(seeShelves(), ElementsAre("Tea 5 Tea 205 plain 405 unknown 505 @@DROP 605 ", "", "", ""));
}

TEST_F(PlacementTest, LeavesModelsWholeThatStandOnNoShelf)
{
    QorUniverse library;
    library.objects.add("Poster").createSO(&makeProductObject(library, product("Tea", 200)));
    ASSERT_TRUE(saveModelFile(library, folder / "poster.qmo"));
    place({product("1", 100, true)});
    hearQuestion();
    user->run("Plano DBQueryCommandOK 1=poster.qmo");
    EXPECT_TRUE(waitFor([&] { return !isPlacing(); }));
    const QorObject* const left = getModelInside(*user->player, "poster.qmo")->firstTopObject();
    ASSERT_TRUE(left);
    EXPECT_EQ(left->getName(), "Poster");
    EXPECT_EQ(left->getSOs().count(), 1u);
}

TEST_F(PlacementTest, GoesOnWhileBaysAndShelvesGo)
{
    user->run("Plano AddBay");
    ProductBoxes products;
    for (int i = 0; i < 100; ++i)
        products.push_back(product("p", 100));
    place(products);
    const auto count = [&] { return productColumnsOf(planogram()).size(); };
    ASSERT_TRUE(waitFor([&] { return count() >= 12; }));
    ASSERT_TRUE(isPlacing());
    const WorkSOs bays = baysOf(planogram());
    destroySOTree(*shelvesOf(*bays[0])[1]); // on which it is
    destroySOTree(*shelvesOf(*bays[1])[0]);
    EXPECT_TRUE(waitFor([&] { return !isPlacing(); }));
    EXPECT_EQ(findFault(planogram()), "");
    EXPECT_EQ(count(), 54u) << "nine on each of six shelves";
}

TEST_F(PlacementTest, EndsWithEscape)
{
    const auto count = [&] { return productColumnsOf(planogram()).size(); };
    place(ProductBoxes(50, product("Tea", 5)));
    ASSERT_TRUE(waitFor([&] { return count() > 0; }));
    user->pane->listener->keyPressed(key::Escape);
    EXPECT_FALSE(isPlacing());
    EXPECT_LT(count(), 50u);
    EXPECT_THAT(warnings, ElementsAre());
}

TEST_F(PlacementTest, EndsWithItsPlanogram)
{
    const ProductBoxes products(30, product("p", 100));
    const auto count = [&] { return productColumnsOf(planogram()).size(); };
    user->run("Model Save 'empty.qmo'");
    for (const char* const statement : {"Model Undo", "Model Open 'empty.qmo'"}) {
        beginUndoStep(*user->player);
        place(products);
        ASSERT_TRUE(waitFor([&] { return count() >= 5; }));
        user->run(statement);
        EXPECT_TRUE(waitFor([&] { return !isPlacing(); }));
        EXPECT_EQ(count(), 0u) << statement;
    }
    EXPECT_THAT(warnings, ElementsAre());
}

} // namespace
} // namespace qorin
