// Every tool, and every way in which a drag can end: what must hold whatever the tool does.
#include "plano/planogram.h"
#include "tests/plano/shop.h"
#include "tests/platform/events.h"
#include "tests/player/user.h"
#include "tools/drag_and_drop.h"
#include "tools/picture_of.h"
#include "workspace/undo.h"

#include <algorithm>

namespace qorin {
namespace {

// In front of two bays, with a product on the lower shelf of the first one.
class EndsOfDrags : public DesktopTest {
protected:
    void SetUp() override
    {
        ASSERT_NO_FATAL_FAILURE(DesktopTest::SetUp());
        user.emplace();
        ASSERT_TRUE(waitFor([&] { return std::ranges::count(user->events, "Ready") > 0; }));
        build();
    }

    void build()
    {
        for (const char* statement :
             {"Model New", "Player SetPlanoEnabled 1", "Plano NewProject", "Plano AddBay", "Plano AddBay",
              "WorkLight New", "ToolsPreferences DragDropMode Versatile"})
            user->run(statement);
        QorObject& product = makeProductObject(user->scene(), {.texts = {}, .size = {100, 200, 200}});
        const Box3 board = shelvesOf(*baysOf(shown())[0])[1]->getBox();
        SO& column = *shown().createSO(&makeProductColumn(product, user->scene(), {}));
        column.setPosition({board.max.x, board.center().y, board.max.z});
        ASSERT_TRUE(hookToNearest(column));
        tick();
    }

    IQorinView& view() { return user->player->getView(); }
    QorObject& shown() { return *user->camera().getObject(); }
    // An undo may have put another one in its place.
    SO& item() { return *productColumnsOf(*user->scene().firstTopObject()).front(); }
    void tick()
    {
        updatePlanogram(*user->player, PlanogramUpdate::WhenChanged);
        view().getInput().tick();
        view().runFrame();
    }

    PixelPoint pressFor(ToolId tool)
    {
        if (tool == ToolId::PlanoEditSelBox)
            return {80, 240}; // a corner of the box
        const Vect2 seen = PictureOf(view(), item().getBox().center()).place();
        return {200 + static_cast<int>(seen.x), 150 - static_cast<int>(seen.y)};
    }

    // What a press would select is selected, since that is no step of undo.
    void prepare(const ToolEntry& tool)
    {
        user->pane->size = {400, 300};
        user->pane->isSeen = true;
        user->camera().resetToDefault();
        user->camera().setPerspective(tool.projection != ToolEntry::ParallelOnly);
        user->camera().setPosition({4000, 1000, 450});
        view().fitToScene(IQorinView::FitExactly);
        view().getInput().releaseActivity();
        view().getInput().setActivity(tool.id);
        user->camera().setCurrentSO(&item(), VisuParamsX::ClearSelection);
        tick();
    }

    void drag(const ToolEntry& tool)
    {
        const PixelPoint press = pressFor(tool.id);
        if (tool.id == ToolId::InstanceAimAt) { // which has to know what to aim
            user->press(press);
            user->release(press);
        }
        user->events.clear();
        user->press(press);
        last = {press.x + 20, press.y - 8};
        user->move(last);
        user->devices.time += 40;
        tick();
    }

    std::optional<User> user;
    PixelPoint last;
};

TEST_F(EndsOfDrags, LeaveNothingBehind)
{
    const struct {
        const char* what;
        std::function<void()> act;
        bool isBack = false; // all is as it was
    } ends[] = {
        {"the release", [&] { user->release(last); }},
        {"Escape", [&] { user->pane->listener->keyPressed(key::Escape); }, true},
        {"an undo", [&] { user->player->undo(); }, true},
        {"no tool", [&] { view().getInput().releaseActivity(); }},
        {"a release that nobody hears", [&] { user->devices.releaseElsewhere(); }},
        {"a hidden window", [&] { user->pane->isSeen = false; }},
        {"a tiny window",
         [&] {
             user->pane->size = {3, 2};
         }},
        {"no window",
         [&] {
             user->pane->size = {1, 1};
             user->pane->isSeen = false;
         }},
        {"the full screen", [&] { view().setFullScreen(!view().isFullScreen()); }},
        {"another model",
         [&] {
             build();
             user->release(last);
         }},
    };
    int drags = 0;
    for (const ToolEntry& tool : allTools())
        for (const auto& end : ends) {
            SCOPED_TRACE((std::ostringstream() << tool.id << ", ended by " << end.what).str());
            prepare(tool);
            const auto before = takeSnapshot(*user->player);
            const Vect3 place = item().getAbsolutePosition(), start = user->camera().getPosition();
            drag(tool);
            if (view().isDragging() || !end.isBack) // else it means something else
                end.act();
            tick();

            if (!user->events.empty()) {
                ++drags;
                const std::vector<Str> whole{"ToolActionStarting", "ToolActionFinished"};
                EXPECT_EQ(user->events, end.isBack ? std::vector{whole.front()} : whole);
            }
            EXPECT_FALSE(view().isDragging());
            EXPECT_FALSE(dragAndDrop().isDragging());
            EXPECT_LT(length(item().getAbsolutePosition() - place), 500); // and 20 pixels are 100

            const auto after = takeSnapshot(*user->player);
            const Vect3 eye = user->camera().getPosition();
            EXPECT_TRUE(eye == start || !end.isBack);
            user->move({10, 10});
            user->release({10, 10});
            tick();
            EXPECT_FALSE(after->isOutdated(user->scene()));
            EXPECT_EQ(user->camera().getPosition(), eye);

            const bool isSetting = tool.id == ToolId::PlanoFontSize; // by which the products are written anew
            if (!isSetting && before->isOutdated(user->scene())) {
                EXPECT_FALSE(end.isBack);
                user->player->undo();
                EXPECT_FALSE(before->isOutdated(user->scene())) << "and one step takes it back";
            }
        }
    EXPECT_GT(drags, 400);
}

} // namespace
} // namespace qorin
