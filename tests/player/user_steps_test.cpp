// Whatever the user does, and in whatever state his player is: where the scene is another one then, one step
// of undo brings the former one back, and else there is no step. Another player, whose scene and this one
// wear each other's materials, sees nothing of all that.
#include "core/angles.h"
#include "pictures/picture24.h"
#include "platform/color_dialog.h"
#include "platform/file_dialog.h"
#include "platform/message_box.h"
#include "scene/qor_animation.h"
#include "scene/selection_box.h"
#include "tests/plano/shop.h"
#include "tests/platform/events.h"
#include "tests/player/user.h"
#include "tools/picture_of.h"

#include <sstream>

namespace qorin {
namespace {

struct Seen {
    Str file; // without the order in which things were animated, and without the frame that is shown
    std::vector<std::uint32_t> picture;
    bool operator==(const Seen&) const = default;
};

struct Action {
    Str name;
    std::function<void()> run;
    bool comesBack = false; // and so is no step
};

class UserSteps : public DesktopTest {
protected:
    UserSteps()
        : messages_(replaceMessageBoxes([](const MessageBox&) { return Answer::No; })),
          colors_(replaceColorDialogs([](Color24) { return std::optional(Color24::rgb(10, 200, 30)); })),
          files_(replaceFileDialogs([](const FileDialog&) { return "none.png"; }))
    {
    }
    ~UserSteps() override
    {
        replaceMessageBoxes(messages_);
        replaceColorDialogs(colors_);
        replaceFileDialogs(files_);
    }

    Str fileOf(User& player)
    {
        EXPECT_EQ(reader.run("Model OpenFromString " + player.run("Model SaveToString")), "OK");
        reader.run("Animation CurrentFrame 0");
        return reader.run("Model SaveToString");
    }

    Seen look(User& player)
    {
        constexpr PictureSize Size{80, 60};
        Seen seen{fileOf(player), {}};
        if (const auto picture = player.player->getView().renderPicture(Size))
            for (int y = 0; y < Size.height; ++y)
                for (int x = 0; x < Size.width; ++x) {
                    const auto pixel = picture->getPixel({x, y});
                    seen.picture.push_back(Color24::rgb(pixel.red, pixel.green, pixel.blue).toColorRef());
                }
        return seen;
    }

    void tick()
    {
        user->devices.time += 40;
        updatePlanogram(*user->player, PlanogramUpdate::WhenChanged);
        user->player->getView().getInput().tick();
        user->player->getView().runFrame();
    }

    void buildBoxes()
    {
        user->showBoxes();
        user->run("WorkLight New");
        held = &user->box();
    }

    // Two bays, with a product on a shelf of the first one.
    void buildPlanogram()
    {
        for (const char* const statement :
             {"Player SetPlanoEnabled 1", "Plano SetDevEnabled 1", "Plano NewProject", "Plano AddBay",
              "Plano AddBay", "WorkLight New", "ToolsPreferences DragDropMode Versatile"})
            user->run(statement);
        QorObject& planogram = *user->camera().getObject();
        QorObject& product = makeProductObject(user->scene(), {.texts = {}, .size = {100, 200, 200}});
        const Box3 board = shelf().getBox();
        held = planogram.createSO(&makeProductColumn(product, user->scene(), {}));
        held->setPosition({board.max.x, board.center().y, board.max.z});
        ASSERT_TRUE(hookToNearest(*held));
        user->camera().setPosition({4000, 1000, 450});
        user->player->getView().fitToScene(IQorinView::FitExactly);
        user->camera().setFieldOfView(camera_limits::ImageWidth, toRadians(55)); // as that of a clip
        user->camera().setEyesSeparation(0.0375f);
    }
    SO& shelf() { return *shelvesOf(*baysOf(*user->camera().getObject())[0])[1]; }

    void build(bool isPlanogram, const std::vector<const char*>& state)
    {
        other.emplace();
        other->pane->origin = {1000, 50};
        other->showBoxes();
        user.emplace();
        isPlanogram ? buildPlanogram() : buildBoxes();
        user->scene().makeSelectionBox(); // which comes with its tool
        other->run("Player Name 'Other'");
        user->run("Player Name 'Main'");
        for (User* const player : {&*user, &*other}) {
            const Str color = player->run("Color New"), material = player->run("Material New");
            player->run("Material[" + material + "] DiffuseColor " + color);
            player->run("Material[" + material + "] Name 'Own'");
        }
        user->run("Instance[1] Material Other:'Own'");
        other->run("Instance[0] Material Main:'Own'");
        for (const char* const statement : state)
            user->run(statement);
        user->run("View SelectionStyle None");
    }

    void select(SO& instance, ToolId tool = ToolId::InstanceRotate)
    {
        user->player->getView().getInput().setActivity(tool);
        user->camera().setCurrentSO(&instance, VisuParamsX::ClearSelection);
        tick();
    }

    PixelPoint press()
    {
        const Vect2 seen = PictureOf(user->player->getView(), held->getBox().center()).place();
        const PixelPoint point{200 + static_cast<int>(seen.x), 150 - static_cast<int>(seen.y)};
        user->press(point);
        return point;
    }
    void click() { user->release(press()); }

    enum class End { There, Back, Cancelled };
    void drag(ToolId tool, End how)
    {
        select(*held, tool);
        if (tool == ToolId::InstanceAimAt) // which has to know what to aim
            click();
        const PixelPoint start = press(), end{start.x + 20, start.y - 8};
        user->move(end);
        tick();
        if (how == End::Cancelled)
            user->pane->listener->keyPressed(key::Escape);
        user->release(how == End::There  ? end
                      : how == End::Back ? start
                                         : PixelPoint{start.x + 50, start.y}); // which is no click
    }

    void addTools()
    {
        using enum ToolId;
        for (const ToolEntry& tool : allTools()) {
            const Str name = (std::ostringstream() << tool.id).str();
            const auto id = tool.id;
            actions.push_back({"a click with " + name, [=, this] {
                                   select(*held, id);
                                   click();
                               }});
            actions.push_back({"a drag with " + name, [=, this] { drag(id, End::There); }});
            if (id == PlanoFontSize) // which draws the letters anew
                continue;
            actions.push_back(
                {"a cancelled drag with " + name, [=, this] { drag(id, End::Cancelled); }, true});
            // What is steered has gone its way, and what is aimed or dropped is where the pointer is.
            if (std::ranges::count(std::array{CameraNaturalMove, CameraWalk, CameraFreeWalk, CameraFly,
                                              InstanceAimAt, InstanceDragDrop, PlanoPick},
                                   id) == 0)
                actions.push_back({"there and back with " + name, [=, this] { drag(id, End::Back); }, true});
        }
    }

    void addCommands()
    {
        for (const Str name :
             {"FitViewCmd", "InitViewPt", "Pi1ViewPt", "CenterView", "TogglePerspOrtho", "SetForwardMove",
              "CenterSceneCmd", "RotateXSceneCmd", "SanitizeScene", "CopySO", "DeleteSO", "DestroySOCmd",
              "AddHooksMinX", "CopyHook", "DeleteHook"})
            actions.push_back({name, [=, this] {
                                   select(*held);
                                   user->run("View RunCommand 'EditParentHooks'");
                                   user->run("View RunCommand '" + name + "'");
                                   tick();
                                   user->run("View RunCommand 'ClearMove'");
                               }});
        for (const Str node : {"Material", "Color", "Object"})
            actions.push_back({"a drop of " + node, [=, this] { user->drop(node + "[0] DragDrop"); }});
    }

    // But those that write files, read them, or take back what they are to do.
    void addMenu()
    {
        const std::function<void(const Menu&)> add = [&](const Menu& menu) {
            for (const MenuItem& item : menu) {
                add(item.submenu);
                if (item.id &&
                    std::ranges::none_of(std::array{"Full Screen", "Report", "Export", "Analysis", "Generate",
                                                    "Import", "List", "Undo"},
                                         [&](const char* word) { return item.text.find(word) != Str::npos; }))
                    actions.push_back({item.text, [=, this] {
                                           select(*held);
                                           user->choose(item.text);
                                       }});
            }
        };
        select(*held);
        const MenuChooser real = replacePopupMenus([&](const Menu& menu) { return add(menu), 0; });
        user->player->showContextMenu();
        replacePopupMenus(real);
    }

    // The second time, all is so already.
    void addPlanoStatements()
    {
        for (const Str statement :
             {"SetShelfWidth 80", "SetShelfDepth 40", "SetShelfThickness 3", "SetShelfFrontMargin 1",
              "SetShelfInclination 5", "SetShelfMaxFacings 5", "SetTransparentShelf 1", "SetShelfDist 100",
              "PickShelfColor", "SetProdName Tea", "SetProdWidth 12", "SetProdCount 1", "PickProdColor"})
            for (const bool isThere : {false, true})
                actions.push_back({statement, [=, this] {
                                       select(statement.find("Shelf") == Str::npos ? *held : shelf());
                                       user->run("Plano " + statement);
                                       if (isThere) {
                                           tick();
                                           const std::size_t steps = countSteps();
                                           user->run("Plano " + statement);
                                           EXPECT_EQ(countSteps(), steps) << "once more";
                                       }
                                   }});
    }

    std::size_t countSteps() { return user->player->getUndoHistory()->count(); }

    void expectOneStepOrNone(const Action& action)
    {
        user->player->getView().getInput().setActivity(ToolId::ExperienceStory);
        tick();
        const VisuParamsAttributes camera = user->camera();
        const bool isRecording = user->scene().animation.isRecording(),
                   isPlaying = user->player->getView().getRunningCommand();
        const Seen before = look(*user), beside = look(*other);
        const std::size_t steps = countSteps();
        action.run();
        tick();
        const bool isChanged = fileOf(*user) != before.file;
        EXPECT_EQ(countSteps(), steps + (isChanged ? 1 : 0));
        EXPECT_FALSE(isChanged && action.comesBack);
        if (isChanged) {
            user->player->undo();
            if (!isRecording) // else what has become keys goes back, but no more of the camera than that
                static_cast<VisuParamsAttributes&>(user->camera()) = camera;
            user->camera().setPerspective(camera.hasPerspective());
            tick();
            const Seen after = look(*user);
            EXPECT_TRUE(after.file == before.file);
            EXPECT_TRUE(after.picture == before.picture || isPlaying); // which ends with an undo
        }
        EXPECT_TRUE(look(*other) == beside) << "another player";
    }

    User reader;
    std::optional<User> other, user; // who was made last has the mouse
    NodeWatch<SO> held;
    std::vector<Action> actions;

private:
    const MessageBoxAnswerer messages_;
    const ColorDialogAnswerer colors_;
    const FileDialogAnswerer files_;
};

const std::vector<const char*> Recording{"Animation Recording 1", "Animation CurrentFrame 50"},
    WithKeys{"Animation Recording 1", "Animation CurrentFrame 50", "Instance[0] Position 0,1,2",
             "Camera Position 12,1,0", "Animation CurrentFrame 20"},
    Playing{"Animation Recording 1", "Animation CurrentFrame 50", "Instance[1] Position 0,3,2",
            "Animation Recording 0", "Animation Play"};

TEST_F(UserSteps, LeadBackToTheFormerScene)
{
    addTools();
    addCommands();
    for (const auto& state : {{}, Recording, WithKeys, Playing})
        for (const Action& action : actions) {
            SCOPED_TRACE(action.name + (state.empty() ? Str() : Str(", ") + state.back()));
            build(false, state);
            expectOneStepOrNone(action);
        }
}

// They take long, and run side by side.
const std::vector<const char*> PlannerStates[]{{}, {"Plano ToggleSchematicView"}, Recording};
class PlannerSteps : public UserSteps, public testing::WithParamInterface<std::size_t> {};

TEST_P(PlannerSteps, LeadBackToTheFormerPlanogram)
{
    build(true, {});
    addTools();
    addMenu();
    addPlanoStatements();
    for (const Action& action : actions) {
        SCOPED_TRACE(action.name);
        build(true, PlannerStates[GetParam()]);
        expectOneStepOrNone(action);
    }
}

INSTANTIATE_TEST_SUITE_P(Each, PlannerSteps, testing::Range(std::size_t{0}, std::size(PlannerStates)));

} // namespace
} // namespace qorin
