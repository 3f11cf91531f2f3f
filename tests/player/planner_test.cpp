// What a planner does with the mouse and the menu of a real player, and what he sees then.
#include "core/numbers.h"
#include "files/model_files.h"
#include "os/files.h"
#include "plano/alignment.h"
#include "plano/host_database.h"
#include "plano/placement_job.h"
#include "plano/planogram.h"
#include "platform/file_dialog.h"
#include "platform/message_box.h"
#include "platform/picture_files.h"
#include "platform/popup_menu.h"
#include "scene/lighting.h"
#include "scene/qor_color.h"
#include "scene/qor_material.h"
#include "scene/selection_box.h"
#include "tests/pictures/scratch_folder.h"
#include "tests/plano/shop.h"
#include "tests/platform/events.h"
#include "tests/player/user.h"
#include "tools/drag_and_drop.h"
#include "tools/drops.h"
#include "tools/picture_of.h"
#include "tools/tool_table.h"
#include "tools/under_pointer.h"
#include "workspace/view_settings.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <set>

namespace qorin {
namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;

constexpr float Pixel = 1.5f; // what one is worth on the shelves, in millimetres

// Stands in front of two bays of 1000 x 900, and sees them from the front.
class PlannerTest : public DesktopTest {
protected:
    void SetUp() override
    {
        ASSERT_NO_FATAL_FAILURE(DesktopTest::SetUp());
        user.emplace();
        user->pane->size = {1600, 1000};
        for (const char* const statement :
             {"Player SetPlanoEnabled 1", "Plano NewProject", "Plano SetBase 1", "Plano AddBay",
              "Plano AddBay", "Player SetUndoEnabled 1", "ToolsPreferences SnapDistance 0"})
            user->run(statement);
        user->camera().setPosition({6000, 1000, 450});
        view().fitToScene(IQorinView::FitExactly);
        choose(ToolId::PlanoSODragWorldYZ);
    }

    IQorinView& view() { return user->player->getView(); }
    QorObject& planogram() { return *user->camera().getObject(); }
    SO& bay(std::size_t number) { return *baysOf(planogram())[number]; }
    // From the base up.
    SO& shelf(std::size_t bayNumber, std::size_t number)
    {
        const WorkSOs shelves = shelvesOf(bay(bayNumber));
        return *shelves[shelves.size() - 1 - number];
    }

    SO& put(const SO& onShelf, float middle, float width = 100, float height = 100,
            std::string_view more = {})
    {
        QorUniverse& universe = user->scene();
        QorObject& product = makeProductObject(
            universe, {.texts = {.reference = "AB'C", .brand = {}, .brandLine = {}, .name = "Tea"},
                       .size = {100, width, height}});
        product.setUserData(product.getUserData() + Str(more));
        SO& item = *planogram().createSO(&makeProductColumn(product, universe, {}));
        item.setPosition({onShelf.getBox().max.x, middle, onShelf.getBox().max.z});
        EXPECT_TRUE(hookToNearest(item));
        updatePlanogram(*user->player, PlanogramUpdate::WhenChanged);
        return item;
    }

    // One on the other.
    std::array<SO*, 2> putTins(const SO& onShelf, float middle)
    {
        SO& low = put(onShelf, middle, 80, 80, ",stackable=1");
        SO& high = put(low, middle, 80, 80, ",stackable=1");
        EXPECT_EQ(high.getHookParent(), &low);
        return {&low, &high};
    }

    void choose(ToolId tool) { view().getInput().setActivity(tool); }
    void tick()
    {
        updatePlanogram(*user->player, PlanogramUpdate::WhenChanged);
        view().getInput().tick();
    }

    PixelPoint seen(const Vect3& place)
    {
        const Vect2 point = PictureOf(view(), place).place();
        return {800 + static_cast<int>(std::lround(point.x)), 500 - static_cast<int>(std::lround(point.y))};
    }
    // From the middle of an instance on, along the shelves and up, as the user sees it on its front.
    void begin(const SO& instance, Vect2 way)
    {
        const PixelPoint point = seen(instance.getBox().center());
        const Vect3 front = toScene(view().getVisuParams(), pickUnder(view(), point).value());
        user->press(point);
        user->move(last = seen(front + Vect3{0, way.x, way.y}));
        tick();
    }
    void drag(const SO& instance, Vect2 way)
    {
        begin(instance, way);
        user->release(last);
        tick();
    }
    void click(const SO& instance)
    {
        const PixelPoint point = seen(instance.getBox().center());
        user->press(point);
        user->release(point);
    }

    // A menu as the user reads it: marks behind, what cannot be chosen in brackets.
    static void read(const Menu& menu, const Str& indent, std::string_view wanted, Str& text, int& choice)
    {
        for (const MenuItem& item : menu) {
            static constexpr std::string_view Marks[] = {"", " x", " *"};
            const Str shown = item.text.empty() ? "-" : item.enabled ? item.text : '(' + item.text + ')';
            text.append(indent).append(shown).append(Marks[item.mark]).append("\n");
            if (item.enabled && !wanted.empty() && item.text.substr(0, item.text.find('\t')) == wanted)
                choice = item.id;
            read(item.submenu, indent + "  ", wanted, text, choice);
        }
    }
    Str pick(std::string_view wanted = {})
    {
        Str text;
        int choice = 0;
        const MenuChooser real = replacePopupMenus([&](const Menu& menu) {
            read(menu, "", wanted, text, choice);
            return choice;
        });
        user->player->showContextMenu();
        replacePopupMenus(real);
        EXPECT_EQ(choice > 0, !wanted.empty()) << wanted << " in\n" << text;
        tick();
        return text;
    }

    void expectSound() { EXPECT_EQ(findFault(planogram()), ""); }

    // Where everything is, by the middles of the products from left to right.
    std::vector<int> products()
    {
        std::vector<int> places;
        for (const SO* const item : productColumnsOf(planogram()))
            places.push_back(static_cast<int>(std::lround(item->getBox().center().y)));
        return places;
    }

    // A hand moves by whole pixels.
    bool areNear(const std::vector<int>& places)
    {
        const std::vector<int> now = products();
        return std::equal(now.begin(), now.end(), places.begin(), places.end(),
                          [](int a, int b) { return std::abs(a - b) <= 1; });
    }

    void dropColor(Color24 color, PixelPoint point)
    {
        dragAndDrop().startDrag(view(), PlanoColorDAD{color});
        EXPECT_TRUE(dragAndDrop().endDrag({70 + point.x, 50 + point.y}));
    }
    // Whether the host's database hears next that products have the colour, and are to be made with it.
    bool isTold(Color24 color)
    {
        const Str statement = " SET SIDE_COLOR_TOP = " + intToText(color.toColorRef()) + ' ';
        const auto isBatch = [](const Str& event) { return event.starts_with("ExecuteDB"); };
        EXPECT_TRUE(waitFor([&] { return std::ranges::any_of(user->events, isBatch); }));
        const Str batch = *std::ranges::find_if(user->events, isBatch);
        user->events.clear();
        user->run("Plano DBCommandOK");
        return batch.find(statement) != Str::npos && batch.find("'BuildProduct'") > batch.find(statement);
    }

    static float middleOf(const SO& item) { return item.getBox().center().y; }

    void waitForTicks(int count)
    {
        for (; count > 0; --count) {
            const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(5);
            waitFor([&] { return std::chrono::steady_clock::now() > end; });
        }
    }

    PixelPoint last;
    std::optional<User> user;
};

TEST_F(PlannerTest, DragsSeveralProductsWhoseNeighboursMakeRoom)
{
    SO &a = put(shelf(0, 1), 300), &b = put(shelf(0, 1), 420);
    put(shelf(0, 1), 600);
    const std::vector<int> before = products();
    click(a);
    user->devices.keys.insert(key::Control);
    click(b);
    EXPECT_TRUE(a.isSelected() && b.isSelected());
    user->devices.keys.clear();

    begin(a, {200, 0});
    EXPECT_NEAR(a.getBox().center().y, 500, Pixel);
    EXPECT_NEAR(b.getBox().center().y, 620, Pixel);
    EXPECT_NE(products(), before);
    user->pane->listener->keyPressed(key::Escape);
    EXPECT_EQ(products(), before);
    expectSound();
    user->release(last);

    drag(a, {200, 0});
    EXPECT_NEAR(a.getBox().center().y, 500, Pixel);
    EXPECT_NEAR(b.getBox().center().y, 620, Pixel);
    expectSound();
    user->player->undo();
    EXPECT_EQ(products(), before);

    SO& again = *productColumnsOf(planogram()).front();
    const float base = shelf(0, 0).getBox().max.z;
    drag(again, {100, base - again.getBox().min.z});
    EXPECT_NEAR(again.getBox().min.z, base, 0.1f);
    expectSound();
}

TEST_F(PlannerTest, SnapsOnlyWhereTheHandHasSlipped)
{
    user->run("ToolsPreferences SnapDistance 200");
    SO &a = put(shelf(0, 1), 300), &b = put(shelf(0, 1), 406);
    put(shelf(0, 1), 700);
    drag(b, {144, 0});
    EXPECT_NEAR(b.getBox().center().y, 550, Pixel) << "who leaves a gap wants one";
    drag(b, {44, 0});
    EXPECT_NEAR(b.getBox().center().y, 600, 0.1f);

    drag(b, {-174, 0});
    a.setSelected(true);
    b.setSelected(true);
    const float apart = b.getBox().center().y - a.getBox().center().y;
    drag(b, {168, 0});
    EXPECT_NEAR(b.getBox().center().y, 600, 0.1f);
    EXPECT_NEAR(b.getBox().center().y - a.getBox().center().y, apart, 0.1f);

    user->run("ToolsPreferences SnapMoves 0");
    drag(b, {-30, 0});
    drag(b, {24, 0});
    EXPECT_NEAR(b.getBox().center().y, 594, 2 * Pixel);
    expectSound();
}

// Who stands on a pile stands over it, and no pile grows through the next board.
TEST_F(PlannerTest, TinsStandOnTinsOrOnTheBoard)
{
    putTins(shelf(0, 1), 300);
    const auto right = putTins(shelf(0, 1), 384);
    const std::vector<int> before = products();
    const float board = shelf(0, 1).getBox().max.z;
    drag(*right[0], {0, 102});
    EXPECT_TRUE(areNear(before));
    EXPECT_NEAR(right[0]->getBox().min.z, board, 0.1f);
    expectSound();

    drag(*right[0], {-84, 170});
    EXPECT_TRUE(areNear(before)) << "four are higher than the next board";
    expectSound();

    const SO& single = put(shelf(0, 1), 600, 80, 80, ",stackable=1");
    drag(*right[1], {600 + 30 - 384, 0});
    EXPECT_EQ(right[1]->getHookParent(), &single);
    expectSound();
}

TEST_F(PlannerTest, TakesBackWhatFindsNoRoom)
{
    SO& newcomer = put(shelf(0, 0), 500);
    // Nobody is pushed over the step to the next bay.
    shelf(1, 1).setPosition(shelf(1, 1).getPosition() + Vect3{0, 0, 40});
    for (int i = 0; i < 10; ++i)
        put(shelf(0, 1), 50 + 100 * static_cast<float>(i));
    const std::vector<int> before = products();
    drag(newcomer, {15, shelf(0, 1).getBox().max.z - newcomer.getBox().min.z});
    EXPECT_EQ(products(), before);
    EXPECT_EQ(newcomer.getHookParent(), &shelf(0, 0));
    expectSound();
}

TEST_F(PlannerTest, MakesRoomForWhatBecomesLarger)
{
    SO &item = put(shelf(0, 1), 300), &neighbour = put(shelf(0, 1), 410);
    const PixelPoint point = seen({item.getBox().max.x, 300, item.getBox().center().z});
    choose(ToolId::InstanceSizing);
    const auto resize = [&](int way) {
        user->press(point);
        user->release({point.x + way, point.y});
    };
    resize(100);
    EXPECT_NEAR(item.getBox().size().y, 100 * std::exp(0.5f), 0.1f);
    EXPECT_NEAR(neighbour.getBox().min.y, item.getBox().max.y, 0.1f);
    expectSound();
    const Box3 box = item.getBox();
    resize(600); // wider than both shelves
    EXPECT_EQ(item.getBox().size(), box.size());
    expectSound();
}

TEST_F(PlannerTest, TakesBackTheSizeOfAllThatStandsOnAnItem)
{
    const auto [low, high] = putTins(shelf(0, 1), 300);
    const std::size_t steps = user->player->getUndoHistory()->count();
    choose(ToolId::InstanceSizing);
    const PixelPoint point = seen(low->getBox().center());
    user->press(point);
    for (const int way : {20, 60}) {
        user->move({point.x + way, point.y});
        tick();
        EXPECT_GT(low->getSize(), 1.05f);
        EXPECT_NEAR(high->getBox().size().y, 80, 0.1f);
    }
    user->pane->listener->keyPressed(key::Escape);
    EXPECT_EQ(low->getSize(), 1);
    EXPECT_EQ(high->getSize(), 1);
    EXPECT_EQ(user->player->getUndoHistory()->count(), steps);
    expectSound();
}

// The next step of the drag used to put the neighbours back into what had come to their places.
TEST_F(PlannerTest, GoesOnWithADragAroundWhatComesMeanwhile)
{
    put(shelf(0, 1), 300);
    put(shelf(0, 1), 900);
    put(shelf(0, 2), 500);
    const std::vector<int> before = products();
    const struct {
        const char* name;
        std::function<void()> act;
        bool isDropped = false;
    } ends[] = {
        {"Escape", [&] { user->pane->listener->keyPressed(key::Escape); }},
        {"an undo", [&] { user->player->undo(); }},
        {"the release", [] {}, true},
    };
    for (const auto& end : ends) {
        SCOPED_TRACE(end.name);
        const auto item = [&] { return productColumnsOf(planogram()).front(); };
        begin(*item(), {640, 0});
        ASSERT_LT(products()[1], 900) << "somebody makes room";
        const Box3 board = shelf(0, 1).getBox();
        const Str column = user->run("Object['" + item()->getObject()->getName() + "'] Copy");
        for (const Str& statement :
             {"Instance New " + column,
              "Instance Position " + floatToText(board.max.x) + ",940," + floatToText(board.max.z),
              Str("Plano SetProdCount 0")})
            user->run(statement);
        tick();
        EXPECT_EQ(products().size(), 4u);
        EXPECT_EQ(user->run("Instance GetCurrent") == "null", false);
        end.act();
        user->release(last);
        tick();
        expectSound();
        EXPECT_EQ(products().size(), 4u) << "who has come stays";
        EXPECT_EQ(products().front() == before.front(), !end.isDropped);
        user->player->undo();
        tick();
        EXPECT_EQ(products(), before);
        expectSound();
    }
}

// A host that moves something else by a statement means that.
TEST_F(PlannerTest, TakesBackOnlyWhatTheDragHasMoved)
{
    SO &item = put(shelf(0, 1), 300), &neighbour = put(shelf(0, 1), 500), &other = put(shelf(0, 2), 500);
    begin(item, {180, 0});
    EXPECT_GT(neighbour.getBox().center().y, 510);
    other.setPosition(other.getPosition() + Vect3{0, 200, 0});
    tick();
    user->pane->listener->keyPressed(key::Escape);
    user->release(last);
    EXPECT_THAT(products(), ElementsAre(300, 500, 700));

    choose(ToolId::PlanoMoveShelfWorldZ);
    SO& board = shelf(0, 2);
    const float height = board.getPosition().z;
    begin(board, {0, 20});
    other.setPosition(other.getPosition() + Vect3{0, 100, 0});
    user->move({last.x, last.y - 5});
    tick();
    EXPECT_GT(board.getPosition().z, height + 15);
    user->pane->listener->keyPressed(key::Escape);
    user->release(last);
    EXPECT_EQ(board.getPosition().z, height);
    EXPECT_THAT(products(), ElementsAre(300, 500, 800));
}

// Which changes nothing that one can see by then.
TEST_F(PlannerTest, TakesBackAStatementThatMovesAShelfToWhereHeHoldsIt)
{
    const SO& board = shelf(0, 1);
    const float height = board.getPosition().z;
    choose(ToolId::PlanoMoveShelfWorldZ);
    begin(board, {0, 900});
    const float end = board.getPosition().z;
    ASSERT_GT(end, height);
    const std::size_t steps = user->player->getUndoHistory()->count();
    user->run("Plano SetShelfDist 500");
    user->pane->listener->keyPressed(key::Escape);
    user->release(last);
    EXPECT_EQ(board.getPosition().z, end);
    EXPECT_EQ(user->player->getUndoHistory()->count(), steps + 1);
    user->player->undo();
    EXPECT_EQ(shelf(0, 1).getPosition().z, height);
}

TEST_F(PlannerTest, GetsBestSellersOnlyWhileHisHandIsFree)
{
    const ProductBox box{.texts = {.reference = {}, .brand = {}, .brandLine = {}, .name = "New"},
                         .size = {100, 100, 100}};
    const auto isPlacing = [&] {
        return user->player->getDatabase().dialogues.isUnderWay(DBDialogues::Placement);
    };
    const auto count = [&] { return products().size(); };
    put(shelf(0, 1), 300);
    startPlacement(*user->player, ProductBoxes(25, box));
    ASSERT_TRUE(waitFor([&] { return count() > 1; }));
    const std::size_t some = count();
    const auto item = [&] {
        const WorkSOs row = hookedItemsOf(shelf(0, 1));
        return *std::ranges::find_if(row, [](SO* one) { return itemNameInside(*one->getObject()) == "Tea"; });
    };
    begin(*item(), {100, 0});
    waitForTicks(5);
    EXPECT_EQ(count(), some);
    user->release(last);
    const float place = middleOf(*item());
    EXPECT_NEAR(place, 400, Pixel);
    EXPECT_TRUE(waitFor([&] { return !isPlacing(); }));
    EXPECT_EQ(count(), 26u);
    expectSound();

    user->player->undo();
    EXPECT_EQ(count(), some);
    EXPECT_NEAR(middleOf(*item()), place, 0.1f) << "the drag was another step";
    user->player->undo();
    EXPECT_EQ(count(), some);
    EXPECT_NEAR(middleOf(*item()), 300, 0.1f);
    user->player->undo();
    EXPECT_EQ(count(), 1u);
}

TEST_F(PlannerTest, LeavesCopiesWithControl)
{
    SO& item = put(shelf(0, 1), 300);
    const unsigned objects = user->scene().objects.count();
    user->devices.keys.insert(key::Control);
    const PixelPoint point = seen(item.getBox().center());
    user->press(point);
    user->move({point.x + 19, point.y});
    tick();
    EXPECT_EQ(products().size(), 1u);
    user->release(point);

    begin(item, {300, 0});
    EXPECT_EQ(products().size(), 2u);
    user->pane->listener->keyPressed(key::Escape);
    user->release(last);
    EXPECT_EQ(products().size(), 1u);
    EXPECT_EQ(user->scene().objects.count(), objects);

    drag(item, {300, 0});
    ASSERT_EQ(products().size(), 2u);
    const WorkSOs columns = productColumnsOf(planogram());
    EXPECT_EQ(products().front(), 300);
    EXPECT_NE(columns.front()->getObject(), columns.back()->getObject());
    EXPECT_EQ(columns.front()->getHookParent(), &shelf(0, 1));
    expectSound();
}

TEST_F(PlannerTest, LeavesCopiesOnTheBayWhereTheyHang)
{
    SO& front = bay(1);
    front.getObject()->setUserDataValue("free", "1");
    front.setPosition({600, 900, front.getPosition().z}); // overlaps the other one, seen from there
    SO& item = put(shelf(0, 1), 600);
    setProductColumnMount(*item.getObject(), Mount::OnPegs);
    ASSERT_TRUE(hookTo(item, front));
    const Vect3 place = item.getBox().center();

    user->devices.keys.insert(key::Control);
    drag(item, {200, 0});
    const WorkSOs columns = productColumnsOf(planogram());
    ASSERT_EQ(columns.size(), 2u);
    const SO& copy = *columns[columns.front() == &item];
    EXPECT_EQ(copy.getHookParent(), &front);
    EXPECT_TRUE(vectorsNear(copy.getBox().center(), place, 0.1f));
    expectSound();
}

TEST_F(PlannerTest, SeesWhatCanBeDragged)
{
    const SO& item = put(shelf(0, 1), 300);
    user->move(seen(item.getBox().center()));
    tick();
    EXPECT_EQ(user->pane->cursor, Cursor::Hand);
    EXPECT_EQ(user->pane->tooltip, "Tea");
    user->move(seen(shelf(0, 0).getBox().center()));
    tick();
    EXPECT_EQ(user->pane->cursor, Cursor::Arrow);
    EXPECT_EQ(user->pane->tooltip, "");
    choose(ToolId::PlanoMoveBay);
    tick();
    EXPECT_EQ(user->pane->cursor, Cursor::Hand);
}

// With all that stands on them, and never into the next one.
TEST_F(PlannerTest, MovesShelvesAsFarAsThereIsRoom)
{
    const SO& item = put(shelf(0, 1), 300, 100, 150);
    SO& board = shelf(0, 1);
    choose(ToolId::PlanoMoveShelfWorldZ);
    const float above = shelf(0, 2).getBox().min.z;
    drag(item, {0, 20});
    EXPECT_NEAR(board.getBox().min.z, 320, Pixel);
    drag(item, {0, 500});
    EXPECT_NEAR(item.getBox().max.z, above, 0.1f);
    drag(item, {0, -900});
    EXPECT_NEAR(board.getBox().min.z, shelf(0, 0).getBox().max.z, 0.1f);
    SO& highest = shelf(0, 3);
    drag(highest, {0, 900});
    EXPECT_NEAR(highest.getBox().max.z, bay(0).getBox().max.z, 0.1f);
    expectSound();
    user->player->undo();
    EXPECT_LT(shelf(0, 3).getBox().max.z, bay(0).getBox().max.z - 100);
}

TEST_F(PlannerTest, StatementsMoveShelvesAsFarAsTheMouse)
{
    SO& board = shelf(0, 1);
    const SO &above = shelf(0, 2), &below = shelf(0, 0);
    const SO& item = put(board, 300, 100, 150);
    user->camera().setCurrentSO(&board);
    user->run("Plano SetShelfDist 70");
    EXPECT_NEAR(item.getBox().max.z, above.getBox().min.z, 0.1f);
    user->run("Plano SetShelfDist 1");
    EXPECT_NEAR(board.getBox().min.z, below.getBox().max.z, 0.1f);
    expectSound();

    put(below, 1500, 100, 500); // through the board above it, which is allowed
    user->camera().setCurrentSO(&shelf(1, 1));
    user->run("Plano SetShelfThickness 4");
    EXPECT_EQ(user->run("Plano GetShelfThickness"), "4.00 cm");
}

TEST_F(PlannerTest, MovesBaysInTheirRowAndOutOfIt)
{
    user->run("Plano AddBay");
    view().fitToScene(IQorinView::FitExactly);
    SO &first = bay(0), &second = bay(1), &third = bay(2);
    const SO& item = put(shelf(0, 1), 300);
    const float width = second.getBox().center().y - first.getBox().center().y;
    choose(ToolId::PlanoMoveBay);
    drag(item, {1.2f * width, 0}); // a product means its bay
    EXPECT_EQ(baysOf(planogram()), (WorkSOs{&second, &first, &third}));
    EXPECT_NEAR(first.getBox().center().y, 1.5f * width, 0.1f);
    expectSound();

    choose(ToolId::PlanoPlaneMoveBay);
    user->camera().setOrientation({0, 0.6f, 0});
    user->camera().setPosition({6000, 1500, 5000});
    view().fitToScene(IQorinView::FitExactly);
    const auto dragInPlane = [&](const SO& bay, Vect3 way) {
        const Vect3 middle = bay.getObject()->getBox().center() * bay.getMatrix();
        user->press(seen({bay.getBox().max.x, middle.y, middle.z}));
        user->release(seen(middle + way));
    };
    dragInPlane(first, {1500, 0, 0});
    EXPECT_GT(first.getPosition().x, 1000);
    EXPECT_NEAR(third.getBox().center().y, 1.5f * width, 0.1f) << "the others close up";
    EXPECT_EQ(first.getObject()->getUserDataValue("free"), "1");
    const Vect3 place = first.getPosition();
    dragInPlane(first, {-place.x, third.getPosition().y - place.y, 0});
    EXPECT_EQ(first.getPosition(), place) << "a bay does not stand in another one";
    user->press(seen(first.getBox().center()));
    user->release({800, 9000});
    EXPECT_EQ(first.getPosition(), place) << "nobody would find it behind the eye";

    // Held above the height of the eye.
    user->camera().setOrientation({});
    user->camera().setPosition({8000, place.y, 600});
    const PixelPoint top = seen({first.getBox().max.x, first.getBox().center().y, 800});
    user->press(top);
    user->release({top.x, top.y + 20});
    EXPECT_GT(first.getPosition().x, place.x + 50);
    EXPECT_LT(first.getPosition().x, place.x + 1500);
    expectSound();
}

TEST_F(PlannerTest, DropsNewProductsWhereTheyFit)
{
    const unsigned objects = user->scene().objects.count();
    const auto drop = [&](PixelPoint point) {
        user->devices.buttons.insert(Button::Left);
        user->run("Plano AddGenericProduct");
        user->move(point);
        tick();
        user->devices.releaseElsewhere();
        tick();
    };
    drop({3, 3});
    EXPECT_EQ(user->scene().objects.count(), objects);

    const Box3 board = shelf(0, 1).getBox();
    drop(seen({board.min.x, board.max.y, board.max.z + 50}));
    EXPECT_EQ(products().size(), 1u) << "between the backs of two bays";
    user->player->undo();

    const Vect3 place{board.max.x, 500, board.max.z + 30};
    for (int i = 0; i < 3; ++i)
        drop(seen(place));
    EXPECT_EQ(products().size(), 3u);
    EXPECT_TRUE(user->camera().getCurrentSO());
    expectSound();
    for (int i = 0; i < 3; ++i)
        user->player->undo();
    EXPECT_EQ(user->scene().objects.count(), objects);

    user->devices.keys.insert(key::Shift);
    drop(seen(place));
    user->devices.keys.clear();
    ASSERT_EQ(products().size(), 1u);
    EXPECT_EQ(getMount(*productColumnsOf(planogram()).front()->getObject()), Mount::OnPegs);
}

TEST_F(PlannerTest, NamesAProductThatHeHasJustDropped)
{
    const Box3 board = shelf(0, 1).getBox();
    const std::vector<Str> names{"Tea", "Cocoa", "Soap"};
    for (std::size_t i = 0; i < names.size(); ++i) {
        user->run("Plano AddGenericProduct");
        // On the edge, where the pointer stays on the shelf.
        const PixelPoint point = seen({board.max.x, 200 + 250 * float(i), board.center().z});
        user->press(point);
        user->release(point);
        tick();
        EXPECT_EQ(user->run("Plano GetGenericProduct"), "1");
        user->run("Plano SetProdName " + names[i]);
        user->run("Plano SetProdWidth 15");
        EXPECT_EQ(user->run("Plano GetProdName"), names[i]);
        EXPECT_EQ(user->run("Plano GetProdWidth"), "15.00 cm");
    }
    EXPECT_EQ(products().size(), 3u);
    expectSound();
    for (std::size_t left : {3, 3, 2, 2, 2, 1, 1, 1, 0}) { // a width, a name, a drop
        user->player->undo();
        EXPECT_EQ(products().size(), left);
    }
}

TEST_F(PlannerTest, DeletesSeveralProducts)
{
    SO &a = put(shelf(0, 1), 200), &b = put(shelf(0, 1), 400);
    put(shelf(0, 1), 600);
    EXPECT_THAT(pick(), HasSubstr("(Delete\tDelete)"));
    user->run("Model SetModified 0");
    click(a);
    user->devices.keys.insert(key::Control);
    click(b);
    user->devices.keys.clear();
    EXPECT_EQ(user->run("Model GetModified"), "0");
    pick("Delete");
    EXPECT_TRUE(areNear({600}));
    pick("Undo");
    EXPECT_TRUE(areNear({200, 400, 600}));
}

// The host may wait for the end of what it has heard to begin.
TEST_F(PlannerTest, EndsEachClickOnSomething)
{
    const SO& item = put(shelf(0, 1), 300);
    const Box3 board = shelf(0, 1).getBox();
    const PixelPoint onItem = seen(item.getBox().center()),
                     onShelf = seen({board.max.x, 700, board.center().z}),
                     onBack = seen({board.min.x, 700, board.max.z + 100});
    ASSERT_TRUE(waitFor([&] { return std::ranges::count(user->events, "Ready") > 0; })); // all else waits
    using enum ToolId;
    for (const ToolId tool : {InstanceSizing, InstanceRotate, InstanceDragDrop, PlanoMoveShelfWorldZ,
                              PlanoMoveBay, PlanoPlaneMoveBay, PlanoRotateBay})
        for (const PixelPoint point : {onItem, onShelf, onBack}) {
            choose(tool);
            user->events.clear();
            user->press(point);
            user->release(point);
            EXPECT_THAT(user->events, ElementsAre("ToolClickStarting", "ToolClickFinished")) << tool;
        }
}

TEST_F(PlannerTest, ColorsAProductAndTellsTheDatabase)
{
    const SO& item = put(shelf(0, 1), 300);
    const PixelPoint point = seen(item.getBox().center());
    const auto isBatch = [](const Str& event) { return event.starts_with("ExecuteDB"); };
    QorObject& product = *productInside(*item.getObject());
    for (const bool isModel : {false, true}) {
        if (isModel) { // of a catalogue, which has materials
            product.setUserData("type=tool,reference=AB'C");
            QorMaterial& paint = user->scene().materials.add("Paint");
            paint.setColor(QorMaterial::Diffuse, &user->scene().colors.add("Paint"));
            product.getSOs().getFirst()->setMaterial(&paint);
        }
        user->events.clear();
        EXPECT_TRUE(drop(view(), PlanoColorDAD{Color24::rgb(0x30, 0x20, 0x10)}, point, DropMode::Drop));
        ASSERT_TRUE(waitFor([&] { return std::any_of(user->events.begin(), user->events.end(), isBatch); }));
        const Str table = isModel ? "PROP" : "PRODUCT";
        EXPECT_THAT(*std::find_if(user->events.begin(), user->events.end(), isBatch),
                    testing::EndsWith("UPDATE " + table +
                                      " SET SIDE_COLOR_TOP = 1056816 WHERE REFERENCE = 'AB''C'@@INSERT INTO "
                                      "ZGENCOMMANDS (name,args) VALUES('BuildProduct','AB''C')@@"));
        user->run("Plano DBCommandOK");
    }
    EXPECT_EQ(Color24::fromFloats(user->scene().colors.findName("Paint")->getRGB()),
              Color24::rgb(0x30, 0x20, 0x10));
    EXPECT_FALSE(drop(view(), PlanoColorDAD{}, {3, 3}, DropMode::Check));
}

TEST_F(PlannerTest, TellsTheDatabaseWhichColorsComeBack)
{
    const PixelPoint point = seen(put(shelf(0, 1), 300).getBox().center());
    const auto shown = [&] {
        return getProductColor(*productInside(*productColumnsOf(planogram()).front()->getObject()));
    };
    const Color24 first = shown(), second = Color24::rgb(1, 2, 3), third = Color24::rgb(4, 5, 6);
    for (const Color24 color : {second, third}) {
        dropColor(color, point);
        EXPECT_TRUE(isTold(color));
    }
    for (const Color24 color : {second, first}) {
        user->player->undo();
        EXPECT_EQ(shown(), color);
        EXPECT_TRUE(isTold(color));
    }
}

TEST_F(PlannerTest, ColorsModelsInsideAndTakesThatBack)
{
    const Vect3 before{0.1f, 0.2f, 0.3f};
    const auto model = std::make_shared<QorUniverse>();
    QorObject& product =
        makeProductObject(*model, {.texts = {.reference = "A", .brand = {}, .brandLine = {}, .name = "Tea"},
                                   .size = {99, 99, 99}});
    product.setUserData("type=product,reference=A");
    QorMaterial& paint = model->materials.add("Paint");
    QorColor& color = model->colors.add("Paint");
    color.setRGB(before);
    paint.setColor(QorMaterial::Diffuse, &color);
    product.getSOs().getFirst()->setMaterial(&paint);
    user->scene().multiverse.add(model, "tea.qmo", 0);
    SO& item = *planogram().createSO(&makeProductColumn(product, user->scene(), {}));
    item.setPosition({shelf(0, 1).getBox().max.x, 300, shelf(0, 1).getBox().max.z});
    ASSERT_TRUE(hookToNearest(item));
    tick();

    const std::uint32_t shown = user->scene().getChangeId();
    const PixelPoint point = seen(item.getBox().center());
    dropColor({}, point);
    EXPECT_TRUE(isTold({}));
    EXPECT_NE(color.getRGB(), before);
    EXPECT_NE(user->scene().getChangeId(), shown) << "the pane would go on showing the old colour";
    user->player->undo();
    EXPECT_EQ(color.getRGB(), before);
    EXPECT_TRUE(isTold(Color24::fromFloats(before)));
    EXPECT_EQ(productColumnsOf(planogram()).size(), 1u);

    product.setUserData("type=product"); // of which no database makes a new model
    EXPECT_FALSE(drop(view(), PlanoColorDAD{}, point, DropMode::Drop));
    EXPECT_EQ(color.getRGB(), before);
}

TEST_F(PlannerTest, AlignsAndSpacesWhatIsSelected)
{
    SO &a = put(shelf(0, 1), 200), &b = put(shelf(0, 2), 500, 60);
    put(shelf(0, 1), 900);
    a.setSelected(true);
    b.setSelected(true);
    EXPECT_THAT(pick(), HasSubstr("Align Left\nAlign Right\nAlign Top\nAlign Bottom\n(Space Horizontally)"));
    pick("Align Right");
    EXPECT_NEAR(a.getBox().max.y, 530, 0.1f);
    EXPECT_NEAR(b.getBox().max.y, 530, 0.1f);
    expectSound();
    pick("Undo");

    for (SO* const item : productColumnsOf(planogram()))
        item->setSelected(true);
    pick("Space Horizontally");
    EXPECT_THAT(products(), ElementsAre(200, 550, 900));
    pick("Align Left"); // two of them stand on one shelf
    EXPECT_THAT(products(), ElementsAre(180, 200, 300));
    expectSound();
}

TEST_F(PlannerTest, NeedNotSaveWhatWasRefused)
{
    for (const float place : {400.0f, 1200.0f})
        put(shelf(0, 1), place, 800);
    const SO& item = put(shelf(0, 1), 1800, 300);
    put(shelf(1, 2), 1500, 500);
    const auto isModifiedBy = [&](const SO& part, std::string_view statement) {
        user->camera().setCurrentSO(const_cast<SO*>(&part), VisuParamsX::ClearSelection);
        tick();
        user->run("Model SetModified 0");
        const std::size_t steps = user->player->getUndoHistory()->count();
        user->run(statement);
        const bool isModified = user->scene().isModified();
        EXPECT_EQ(user->player->getUndoHistory()->count(), steps + (isModified ? 1 : 0)) << statement;
        return isModified;
    };
    EXPECT_FALSE(isModifiedBy(item, "Plano SetProdWidth 50"));
    EXPECT_FALSE(isModifiedBy(shelf(1, 2), "Plano SetShelfWidth 40"));
    EXPECT_TRUE(isModifiedBy(item, "Plano SetProdWidth 35"));
}

TEST_F(PlannerTest, LeavesNothingBehindWhereAProductHasNoRoomToGrow)
{
    SO& item = put(shelf(0, 1), 300, 500);
    for (const float place : {800.0f, 1300.0f, 1750.0f})
        put(shelf(0, 1), place, place > 1500 ? 400 : 500);
    QorObject& product = *productInside(*item.getObject());
    SO& other = *planogram().createSO(&makeProductColumn(product, user->scene(), {}));
    other.setPosition({shelf(0, 2).getBox().max.x, 300, shelf(0, 2).getBox().max.z});
    ASSERT_TRUE(hookToNearest(other));
    tick();
    click(item);
    tick();
    const auto look = [&] {
        const QorUniverse& scene = user->scene();
        return std::tuple(scene.objects.count(), scene.materials.count(), scene.colors.count(),
                          productInside(*item.getObject()), item.getBox().size().y, products());
    };
    const auto before = look();
    const std::size_t steps = user->player->getUndoHistory()->count();
    EXPECT_NE(user->run("Plano SetProdWidth 90"), "OK");
    tick();
    EXPECT_EQ(look(), before);
    EXPECT_EQ(user->player->getUndoHistory()->count(), steps);
    expectSound();
}

// As the guide says. The copy of its column was made for it, and goes along.
TEST_F(PlannerTest, KeepsNoStepForAFacingWithoutRoom)
{
    for (const int bayNumber : {0, 1})
        for (const int number : {0, 1, 2, 3})
            put(shelf(static_cast<std::size_t>(bayNumber), static_cast<std::size_t>(number)),
                500 + 1000 * static_cast<float>(bayNumber), 995);
    const SO& item = *productColumnsOf(planogram()).front();
    const std::size_t steps = user->player->getUndoHistory()->count();
    user->run("Instance New " + user->run("Object['" + item.getObject()->getName() + "'] Copy"));
    EXPECT_EQ(user->player->getUndoHistory()->count(), steps + 1);
    user->run("Instance Position 350,490,100");
    user->run("Plano SetProdCount 0");
    EXPECT_EQ(user->run("Instance GetCurrent"), "null");
    EXPECT_EQ(user->player->getUndoHistory()->count(), steps);
    EXPECT_EQ(products().size(), 8u);
}

TEST_F(PlannerTest, NeedNotSaveADragThatHasChangedNothing)
{
    const SO& item = put(shelf(0, 1), 300);
    const auto isModifiedBy = [&](Vect2 way, bool isCancelled) {
        user->run("Model SetModified 0");
        begin(item, way);
        if (isCancelled)
            user->pane->listener->keyPressed(key::Escape);
        user->release(last);
        tick();
        return user->run("Model GetModified");
    };
    EXPECT_EQ(isModifiedBy({200, 0}, true), "0");
    EXPECT_EQ(isModifiedBy({200, 0}, false), "1");
    user->run("Model SetModified 1");
    begin(item, {200, 0});
    user->pane->listener->keyPressed(key::Escape);
    user->release(last);
    EXPECT_EQ(user->run("Model GetModified"), "1");
    for (const float place : {900.0f, 1900.0f}) // nobody has room on the shelf above
        put(shelf(place < 1000 ? 0 : 1, 2), place - 400, 990);
    tick();
    EXPECT_EQ(isModifiedBy({0, shelf(0, 2).getBox().max.z - item.getBox().min.z}, false), "0");
}

TEST_F(PlannerTest, MakesOnlyItemsLargerOrSmaller)
{
    const std::array<SO*, 2> tins = putTins(shelf(0, 1), 300);
    SO& item = put(*tins[1], 300, 80, 80, ",stackable=1"); // higher than its place
    ASSERT_EQ(item.getHookParent(), tins[1]);
    const auto grow = [&](const SO& instance, int pixels) {
        const PixelPoint point = seen(instance.getBox().center());
        user->press(point);
        user->move({point.x + pixels, point.y});
        user->release({point.x + pixels, point.y});
        return instance.getSize();
    };
    choose(ToolId::InstanceSizing);
    EXPECT_EQ(grow(bay(1), 50), 1);
    EXPECT_EQ(grow(shelf(1, 2), 50), 1);
    EXPECT_EQ(grow(item, 20), 1);
    EXPECT_LT(grow(item, -20), 1);
}

TEST_F(PlannerTest, HangsProductsOnPegsAndBack)
{
    const SO& item = put(shelf(0, 3), 300);
    click(item);
    EXPECT_THAT(pick("Hanging on Pegs"), HasSubstr("  Hanging on Pegs\n  Resting on Shelves *\n"));
    EXPECT_EQ(item.getHookParent(), &bay(0));
    EXPECT_THAT(pick("Resting on Shelves"), HasSubstr("  Hanging on Pegs *\n"));
    EXPECT_EQ(item.getHookParent()->getObject()->getUserDataValue("type"), "shelf");
    expectSound();
}

TEST_F(PlannerTest, ChangesNothingWhereProductsHangSoAlready)
{
    const auto [low, high] = putTins(shelf(0, 1), 300);
    click(*low);
    const std::size_t steps = user->player->getUndoHistory()->count();
    pick("Resting on Shelves");
    EXPECT_EQ(user->player->getUndoHistory()->count(), steps);
    EXPECT_EQ(high->getHookParent(), low);
}

TEST_F(PlannerTest, SeesAPhotographBehindTheBay)
{
    user->run("Plano NewProject");
    user->run("Plano AddBay");
    const Box3 back = bay(0).getBox();
    SelectionBox& box = user->scene().makeSelectionBox();
    const Vect3 corners[] = {{back.min.x, back.min.y, back.min.z},
                             {back.min.x, back.max.y, back.min.z},
                             {back.min.x, back.max.y, back.max.z},
                             {back.min.x, back.min.y, back.max.z}};
    choose(ToolId::PlanoMoveBay);
    click(bay(0));
    tick();
    EXPECT_FALSE(user->pane->figures.empty());
    const float lens = user->camera().getFocalLength();
    for (const Vect3 way : {Vect3{0.3f, 0.1f, 0}, Vect3{}}) {
        user->camera().setOrientation(way);
        view().fitToScene(IQorinView::FitExactly);
        std::vector<Vect2> places;
        for (int i = 0; i < 4; ++i) {
            const Vect2 place = PictureOf(view(), corners[i]).place();
            places.push_back({std::round(place.x), std::round(place.y)}); // as a hand does
            box.setCorner(i, {places.back().x / 1600 + 0.5f, places.back().y / 1000 + 0.5f}, false);
        }
        user->camera().setPosition({9000, 0, 0});
        user->camera().setOrientation({});
        pick("Perspective Match");
        for (std::size_t i = 0; i < 4; ++i) {
            const Vect2 place = PictureOf(view(), corners[i]).place();
            EXPECT_NEAR(place.x, places[i].x, 4);
            EXPECT_NEAR(place.y, places[i].y, 4);
        }
        // Seen from straight ahead, the bay looks alike through any other.
        EXPECT_NEAR(user->camera().getFocalLength(), lens, 1);
    }

    // No bay looks quite like the box that is there before he moves its corners. One of them is met.
    for (int i = 0; i < 4; ++i)
        box.setCorner(i, SelectionBox(user->scene()).getCorner(i), false);
    pick("Perspective Match");
    const Vect2 first = PictureOf(view(), corners[0]).place();
    EXPECT_NEAR(first.x, -0.3f * 1600, 1);
    EXPECT_NEAR(first.y, -0.3f * 1000, 1);

    bay(0).setOrientation({0.5f, 0, 0});
    EXPECT_THAT(pick(), HasSubstr("(Perspective Match)"));
}

TEST_F(PlannerTest, ChangesTheSizeOfLetters)
{
    choose(ToolId::PlanoFontSize);
    user->press({100, 100});
    user->release({200, 100});
    EXPECT_NEAR(view().getSettings().fontScale, std::exp(0.75f), 1e-4f);
    user->press({100, 100});
    user->release({900, 100});
    EXPECT_EQ(view().getSettings().fontScale, 5);
    user->press({100, 100});
    user->release({100, 100});
    EXPECT_EQ(view().getSettings().fontScale, 1);
}

TEST_F(PlannerTest, PicksColorsFromModelsInEvenLight)
{
    const Str model = saveModelToBase64(user->scene());
    for (const ToolId tool : {ToolId::PlanoSODragWorldYZ, ToolId::PlanoPick}) {
        choose(tool);
        EXPECT_EQ(user->run("Model OpenFromString " + model), "OK");
        const WorkLighting& light = user->scene().workLighting;
        EXPECT_EQ(light.getLights().isEmpty(), tool == ToolId::PlanoPick);
        EXPECT_EQ(light.getAmbientIntensity() == 1, tool == ToolId::PlanoPick);
    }
}

TEST_F(PlannerTest, MakesAClipAndLosesNothingByIt)
{
    const ScratchFolder folder;
    user->run("Plano SetDevEnabled 1");
    PlanoPrefs& prefs = user->player->getPlanogram()->prefs;
    prefs.set(&PlanoValues::defaultFolder, folder.path());
    prefs.setPicDims({8, 6});
    for (const auto& [key, position, isRecording] :
         {std::tuple{"Mid Key", "2000,1000,450", "1"}, std::tuple{"End Key", "3000,1000,450", "0"}}) {
        pick(key);
        user->run(Str("Camera Position ") + position);
        choose(ToolId::CameraOrbit);
        EXPECT_EQ(user->run("Animation Recording"), isRecording) << key;
    }
    EXPECT_EQ(user->run("Animation LastFrame 2"), "200");
    user->run("Camera Position 5000,900,450");
    user->run("Camera FieldOfView 40");
    user->run("Model SetModified 0");

    const auto ask = [&] {
        Str answers;
        for (const char* const property : {"Camera Position", "Camera FieldOfView", "Camera EyesSeparation",
                                           "Snapshot Dimensions", "Animation Recording", "Model GetModified"})
            answers += Str(property) + ' ' + user->run(property) + '\n';
        return answers;
    };
    const Str before = ask();
    const MessageBoxAnswerer boxes = replaceMessageBoxes([](const MessageBox&) { return Answer::Yes; });
    for (const char* const entry : {"Preview Clip", "Generate Clip"}) {
        pick(entry);
        view().runFrame();
        EXPECT_EQ(user->run("Camera FieldOfView"), "55") << entry;
        pick(entry); // begins anew
        while (view().getRunningCommand()) {
            user->devices.time += 50;
            view().runFrame();
        }
        EXPECT_EQ(ask(), before) << entry;
    }
    EXPECT_EQ(loadPicture(folder / "pic0003.jpg")->getSize(), (PictureSize{8, 6}));

    // Who has seen enough, or would rather look around, changes no frame by that.
    user->run("Animation Recording 1");
    const Str recording = ask();
    for (const char* const entry : {"Preview Clip", "Generate Clip"}) {
        pick(entry);
        view().runFrame();
        user->drag({100, 50});
        user->pane->listener->keyPressed(key::Escape);
        EXPECT_FALSE(view().getRunningCommand());
        user->run("Camera FitViewToScene");
        EXPECT_EQ(user->run("Animation Recording 1"), "0");
        EXPECT_EQ(ask(), recording) << entry;
    }
    replaceMessageBoxes(boxes);
}

// The others line up beside a bay, and would be in its way if that went back with the end of the recording.
TEST_F(PlannerTest, KeepsBaysApartAfterAClip)
{
    SO &first = bay(0), &second = bay(1);
    const float height = shelf(0, 1).getPosition().z;
    user->run("Animation Recording 1");
    choose(ToolId::PlanoMoveShelfWorldZ);
    drag(shelf(0, 1), {0, 20});
    choose(ToolId::PlanoMoveBay);
    drag(first, {1200, 0});
    EXPECT_NE(shelf(1, 1).getPosition().z, height);
    user->run("Animation Recording 0");
    EXPECT_EQ(shelf(1, 1).getPosition().z, height);
    EXPECT_EQ(baysOf(planogram()), (WorkSOs{&second, &first}));
    expectSound();
    EXPECT_FALSE(computeBayBox(first).overlaps(computeBayBox(second), 1));
}

TEST_F(PlannerTest, LeavesNothingOfAnOlderClipBehindItsEnd)
{
    const ScratchFolder folder;
    user->run("Plano SetDevEnabled 1");
    PlanoPrefs& prefs = user->player->getPlanogram()->prefs;
    prefs.setPicDims({8, 6});
    Str told;
    Answer answer = Answer::No;
    const MessageBoxAnswerer boxes = replaceMessageBoxes([&](const MessageBox& box) {
        told = box.text;
        return answer;
    });
    const auto generate = [&](int lastFrame) {
        told.clear();
        user->run("Animation LastFrame " + intToText(lastFrame));
        pick("Generate Clip");
        while (view().getRunningCommand())
            view().runFrame();
        std::set<Str> names;
        for (const auto& file : std::filesystem::directory_iterator(folder.path()))
            names.insert(file.path().filename());
        return names;
    };
    prefs.set(&PlanoValues::defaultFolder, folder / "gone");
    generate(4);
    EXPECT_THAT(told, HasSubstr("no folder"));

    prefs.set(&PlanoValues::defaultFolder, folder.path());
    const std::set<Str> former = generate(4);
    EXPECT_EQ(told, "");
    EXPECT_THAT(former,
                ElementsAre("pic0001.jpg", "pic0002.jpg", "pic0003.jpg", "pic0004.jpg", "pic0005.jpg"));
    writeWholeFile(folder / "pic0006.jpg", "of a camera");
    generate(2);
    EXPECT_THAT(told, EndsWith("\npic0001.jpg\npic0002.jpg\npic0003.jpg\npic0004.jpg\npic0005.jpg"));
    EXPECT_TRUE(loadPicture(folder / "pic0005.jpg"));
    answer = Answer::Yes;
    EXPECT_THAT(generate(2), ElementsAre("pic0001.jpg", "pic0002.jpg", "pic0003.jpg", "pic0006.jpg"));
    replaceMessageBoxes(boxes);
}

TEST_F(PlannerTest, ReadsReports)
{
    Str heard;
    const FileDialogAnswerer files = replaceFileDialogs([&](const FileDialog& dialog) {
        heard += dialog.title + " ." + dialog.kinds[0].extensions + '\n';
        return Str();
    });
    const MessageBoxAnswerer boxes = replaceMessageBoxes([&](const MessageBox& box) {
        heard += box.title + box.text + '\n';
        return Answer::No;
    });
    put(shelf(0, 1), 300);
    user->run("Plano SetDevEnabled 1");
    pick("New Generation Report");
    pick("Debug Info");
    replaceFileDialogs(files);
    replaceMessageBoxes(boxes);
    EXPECT_EQ(heard, "Save As .html\nAB'C\n");
}

TEST_F(PlannerTest, HasAMenuForAllOfIt)
{
    user->run("Plano NewProject");
    choose(ToolId::CameraOrbit);
    EXPECT_EQ(pick(), R"(Full Screen (Press Esc to exit)
High Visual Quality
Schematic View	V
Orthographic View	H
Stereo Vision
-
Task
  Create Bays	1
  Edit Shelves	2
  Product Catalog	3 *
  Shelf Tool Catalog	4
  Individual SKU Properties	5
  Export Data	6
  Assortment Analysis	7
  Profitability Study	8
Tool
  Edit Item	I
  Resize Item
  Edit Shelf	S
  Edit Bay	B
  Lighting Intensity
  Lighting Direction
  -
  Orbit	O *
  Pan	P
  Zoom	Z
  Field of View	F
  Walk	W
  (Stereo Effect Strength	E)
  Font Size
  -
  Define Bounding Box
-
(Delete	Delete)
Add Bay
(Add Generic Product	G)
(Undo	Ctrl-Z)
(Rotate Product Left	<-)
(Rotate Product Right	->)
(Fit Bay Width)
(Use for New Bays)
-
(View All)
(Fit to View)
(Perspective Match)
-
Set Background Color
Set Background Picture
-
(Product(s) Behavior)
  Hanging on Pegs
  Resting on Shelves
(Align Left)
(Align Right)
(Align Top)
(Align Bottom)
(Space Horizontally)
(Space Vertically)
-
(New Generation Report)
Assigned Products Report
EOL Products List
(Batch Export)
Assortment Analysis
)");
    pick("Add Bay");
    pick("Orthographic View");
    pick("Stereo Vision");
    pick("Edit Bay");
    click(bay(0));
    user->run("Plano SetDevEnabled 1");
    user->run("Plano SetDBAdminEnabled 1");
    user->run("Plano SetProjectsMode 1");
    user->devices.keys.insert(key::Control);
    const Str full = pick();
    EXPECT_TRUE(full.starts_with("Qorin 3D Player v3.11  ( 64-bit ")) << full;
    for (const char* const line :
         {"\n-\nFull Screen", "Orthographic View\tH x\nStereo Vision x\n", "\n(Task)\n", "  Edit Database\n",
          "  Edit Bay\tB *\n  Move Bay\n  Rotate Bay\n", "  (Field of View\tF)\n  (Walk\tW)\n",
          "  Stereo Effect Strength\tE\n  View Width\n", "  -\n  Pick Color\n", "\nDelete\tDelete\n",
          "\nAdd Generic Product\tG\nUndo\tCtrl-Z\n", "\nUse for New Bays\n-\nView All\nFit to View\n(Persp",
          "\n-\nStart Key\nMid Key\nEnd Key\nPreview Clip\n(Generate Clip)\n-\nImport DB Tests\nDebug "
          "Info\n"})
        EXPECT_THAT(full, HasSubstr(line));
    user->devices.keys.clear();
    pick("Delete");
    EXPECT_TRUE(baysOf(planogram()).empty());
    pick("Undo");
    EXPECT_EQ(baysOf(planogram()).size(), 1u);
}

// A planner turns and fills his own, and all others stay as their file has them.
TEST_F(PlannerTest, ChangesNoColumnOfAnotherModel)
{
    const auto model = std::make_shared<QorUniverse>();
    QorObject& product =
        makeProductObject(*model, {.texts = {.reference = "A", .brand = {}, .brandLine = {}, .name = "Tea"},
                                   .size = {99, 99, 99}});
    QorObject& column = makeProductColumn(product, *model, {});
    user->scene().multiverse.add(model, "tea.qmo", 0);
    const Vect3 place{shelf(0, 1).getBox().max.x, 300, shelf(0, 1).getBox().max.z};
    for (const bool isDropped : {true, false}) {
        if (isDropped) {
            ASSERT_TRUE(drop(view(), PlanoItemDAD(&column), seen(place), DropMode::Drop));
        } else {
            SO& item = *planogram().createSO(&column);
            item.setPosition(place + Vect3{0, 300, 0});
            ASSERT_TRUE(hookToNearest(item));
        }
        SO& item = *planogram().getSOs().getLast();
        tick();
        click(item);
        const Str before = column.getUserData();
        for (const char* const statement :
             {"Plano RotateProductLeft", "Plano SetProdCount 2", "Plano SetProdName Cocoa"})
            user->run(statement);
        EXPECT_EQ(column.getUserData(), before);
        EXPECT_EQ(user->run("Plano GetProdName"), isDropped ? "Cocoa" : "Tea");
        EXPECT_EQ(user->run("Plano GetProdCount"), isDropped ? "2" : "-");
    }
}

} // namespace
} // namespace qorin
