#include "core/numbers.h"
#include "platform/message_box.h"
#include "scene/multiverse.h"
#include "scene/qor_color.h"
#include "scene/qor_material.h"
#include "scene/qor_picture.h"
#include "scene/qor_universe.h"
#include "tests/pictures/scratch_folder.h"
#include "tests/platform/events.h"
#include "tests/player/user.h"
#include "tools/drag_and_drop.h"
#include "workspace/undo.h"

#include <filesystem>
#include <fstream>

namespace qorin {
namespace {

class UndoTest : public DesktopTest {
protected:
    UndoTest() : previousBoxes_(replaceMessageBoxes([](const MessageBox&) { return Answer::No; })) {}
    ~UndoTest() override { replaceMessageBoxes(previousBoxes_); }

private:
    const MessageBoxAnswerer previousBoxes_;
};

std::vector<Str> statementsIn(const std::filesystem::path& file)
{
    std::vector<Str> statements;
    std::ifstream lines(file);
    for (std::string line; std::getline(lines, line);)
        if (const auto arrow = line.find("=>"); line[0] != '#' && arrow != line.npos)
            statements.push_back(line.substr(0, line.find_last_not_of(' ', arrow - 1) + 1));
    return statements;
}

// Of two players that run the same statements, one has its scene put back from a snapshot after each of them.
// It must answer as the other one does.
TEST_F(UndoTest, GivesBackAllThatStatementsCanAsk)
{
    int answers = 0;
    for (const auto& file : std::filesystem::directory_iterator(TESTS_FOLDER "/host/statements")) {
        User plain, undone;
        for (const Str& statement : statementsIn(file)) {
            const Str answer = undone.run(statement);
            const Str expected = plain.run(statement);
            // Each change has a number of its own, and an undo is one.
            const bool isAboutChanges =
                statement.find("Version") != statement.npos || statement.ends_with("Modified");
            EXPECT_TRUE(answer == expected || isAboutChanges)
                << file.path().filename() << ": " << statement << " => " << answer << " instead of "
                << expected;
            answers += !expected.empty();

            if (!undone.camera().getObject())
                continue; // and an undo shows something again
            // What has changed goes back in the scene itself. Where that fails, there is a new one.
            for (const bool isNew : {false, true}) {
                const auto before = takeSnapshot(*undone.player);
                const QorUniverse* const changed = &undone.scene();
                undone.scene().setTooltip("Undone");
                undone.scene().objects.getFirst()->setUserData("Undone");
                pushUndo(*undone.player, before);
                QorUniMemento::isAlwaysRefused = isNew;
                undone.player->undo();
                QorUniMemento::isAlwaysRefused = false;
                ASSERT_EQ(&undone.scene() != changed, isNew) << file.path().filename() << ": " << statement;
            }
        }
    }
    EXPECT_GT(answers, 0);
}

TEST_F(UndoTest, TakesBackTwoHundredDrags)
{
    User user;
    user.showBoxes();
    user.run("Tool SetCurrent 'InstanceHorizontalRotate'");
    std::vector<Vect3> angles;
    for (int i = 0; i < 200; ++i) {
        angles.push_back(user.box().getOrientation());
        user.drag({7 + i % 5, 0});
        ASSERT_NE(user.box().getOrientation(), angles.back());
    }
    const QorUniverse* const scene = &user.scene();
    for (; !angles.empty(); angles.pop_back()) {
        user.run("Model Undo");
        ASSERT_EQ(user.box().getOrientation(), angles.back());
        ASSERT_EQ(user.camera().getCurrentSO(), &user.box());
    }
    user.run("Model Undo");
    EXPECT_EQ(&user.scene(), scene) << "what was not turned had to be made anew";
}

TEST_F(UndoTest, ForgetsDragsThatCameToNothing)
{
    User user;
    user.showBoxes();
    user.run("Tool SetCurrent 'InstanceHorizontalRotate'");
    user.drag({20, 0});
    const Vect3 turned = user.box().getOrientation();

    user.press(User::Middle);
    user.move({260, 149});
    user.pane->listener->keyPressed(key::Escape);
    user.release({260, 149});
    user.drag({0, 50}); // which does not turn it

    // Somebody who thinks better of it, whatever his tool.
    const std::size_t steps = user.player->getUndoHistory()->count();
    for (const ToolEntry& tool : allTools()) {
        user.player->getView().getInput().setActivity(tool.id);
        user.press(User::Middle);
        for (const int x : {260, 200}) {
            user.move({x, 149});
            user.player->getView().getInput().tick();
        }
        user.release(User::Middle);
        EXPECT_EQ(user.player->getUndoHistory()->count(), steps) << tool.id;
    }
    user.run("Tool SetCurrent 'InstanceHorizontalRotate'");

    // Another one that is still under way is the first thing to be taken back.
    user.press(User::Middle);
    user.move({260, 149});
    user.player->getView().getInput().tick();
    EXPECT_NE(user.box().getOrientation(), turned);
    user.run("Model Undo");
    user.release({260, 149});
    EXPECT_EQ(user.box().getOrientation(), turned);

    user.run("Model Undo");
    EXPECT_EQ(user.box().getOrientation(), Vect3());
}

// Who selects something else while a thing is moved and comes back has changed nothing.
TEST_F(UndoTest, KeepsNoStepForAnotherCurrentInstance)
{
    User user;
    user.showBoxes();
    user.run("Instance SetCurrent 0");
    const auto before = takeSnapshot(*user.player);
    user.run("Instance SetCurrent 1");
    takeSnapshot(*user.player);
    const Vect3 place = user.box().getPosition();
    user.box().setPosition(place + Vect3{1, 0, 0});
    user.box().setPosition(place);
    pushUndo(*user.player, before);
    EXPECT_FALSE(canUndo(*user.player));
}

TEST_F(UndoTest, LeavesNothingWhereAPlayingAnimationHadIt)
{
    User user;
    user.showBoxes();
    for (const char* statement : {"Animation Recording 1", "Animation CurrentFrame 90",
                                  "Instance[1] Position 0,3,90", "Animation Recording 0"})
        user.run(statement);
    const Str atRest = user.run("Instance[1] Position");
    user.run("Tool SetCurrent 'InstanceHorizontalRotate'");
    user.run("Animation Play");
    user.devices.time += 1000;
    user.player->getView().runFrame();
    EXPECT_NE(user.run("Instance[1] Position"), atRest);

    user.drag({50, 0});
    user.run("Model Undo");
    EXPECT_EQ(user.box().getOrientation(), Vect3());
    EXPECT_EQ(user.run("Instance[1] Position"), atRest);
}

// Whatever the host does with a key that the user presses meanwhile.
// Also when the thing that is dragged has gone.
TEST_F(UndoTest, TakesBackADragWithAllThatWasDoneInIt)
{
    for (const char* const command : {"View RunCommand 'CopySO'", "Instance[0] Delete"}) {
        User user;
        user.showBoxes();
        const Str count = user.run("Instance GetCount");
        user.run("Tool SetCurrent 'InstanceHorizontalRotate'");
        user.press(User::Middle);
        user.move({260, 149});
        user.player->getView().getInput().tick();
        EXPECT_NE(user.box().getOrientation(), Vect3());
        user.run(command);
        EXPECT_NE(user.run("Instance GetCount"), count);
        user.release({260, 149});

        for (int i = 0; i < 2; ++i) {
            user.run("Model Undo");
            EXPECT_EQ(user.box().getOrientation(), Vect3());
            EXPECT_EQ(user.run("Instance GetCount"), count) << command;
        }
    }
}

TEST_F(UndoTest, TakesBackWhatWasDestroyedOrDropped)
{
    User user;
    user.showBoxes();
    user.run("Material New");
    user.drop("Material[0] DragDrop");
    ASSERT_TRUE(user.box().getMaterial());

    user.run("Instance SetCurrent 0");
    user.run("SO Destroy");
    EXPECT_EQ(user.run("Instance GetCount"), "1");
    user.run("Model Undo");
    EXPECT_EQ(user.run("Instance GetCount"), "2");
    EXPECT_EQ(user.run("Instance GetCurrent"), "0");
    EXPECT_TRUE(user.box().getMaterial());
    user.run("Model Undo");
    EXPECT_FALSE(user.box().getMaterial());
}

TEST_F(UndoTest, TakesBackCommandsAndClicks)
{
    User user;
    user.showBoxes();
    user.run("WorkLight New");
    user.run("WorkLighting Multiplier 0.5");
    const auto click = [&](const char* tool) {
        user.run("Tool SetCurrent '" + Str(tool) + "'");
        user.drag({0, 0});
    };
    const auto command = [&](const char* name) {
        user.run("Instance SetCurrent 0");
        user.run("View RunCommand '" + Str(name) + "'");
    };
    const auto aim = [&](const char* tool) {
        click(tool);
        user.press({280, 149}); // on the other box
        user.release({280, 149});
    };
    const struct {
        std::function<void(const char*)> run;
        const char *name, *changed;
    } cases[] = {
        {command, "DeleteSO", "Instance GetCount"},
        {command, "CopySO", "Instance GetCount"},
        {command, "CenterSceneCmd", "Instance[1] Position"},
        {command, "RotateZSceneCmd", "Instance[1] Position"},
        {click, "WorkLightingSaturation", "WorkLighting Multiplier"},
        {click, "WorkLightOrbit", "WorkLight[0] SunDirection"},
        {click, "ParentHookCreate", "ParentHook GetCount"},
        {aim, "InstanceAimAt", "Instance[0] Orientation"},
    };
    for (const auto& c : cases) {
        const Str before = user.run(c.changed);
        c.run(c.name);
        EXPECT_NE(user.run(c.changed), before) << c.name;
        user.run("Model Undo");
        EXPECT_EQ(user.run(c.changed), before) << c.name;
    }
}

// Scripts give a thing another look while the pointer is on it, and another one while it is pressed. After an
// undo it looks as it should with the pointer where it is by then.
TEST_F(UndoTest, LeavesNothingLit)
{
    User user;
    user.showBoxes();
    for (const char* const name : {"Plain", "Lit", "Pressed"})
        user.run("Material[" + user.run("Material New") + "] Name '" + name + '\'');
    int index = 0;
    for (const auto& [event, look] : {std::pair("MouseOut", "Plain"), std::pair("MouseOver", "Lit"),
                                      std::pair("MouseDown", "Pressed"), std::pair("MouseUp", "Lit")}) {
        const Str script = intToText(index++);
        user.run("Script New");
        user.run("Script[" + script + "] Code 'Instance[0] Material ''" + look + "'''");
        user.run("Instance[0] On" + Str(event) + "Script " + script);
    }
    user.run("Instance[0] Material 'Plain'");
    user.run("Tool SetCurrent 'InstanceHorizontalRotate'");
    const auto lookAt = [&](PixelPoint pointer) {
        user.move(pointer);
        user.player->getView().getInput().tick();
        const QorMaterial* const look = user.box().getMaterial();
        return look ? look->getName() : Str();
    };
    constexpr PixelPoint Beside{10, 10};

    for (const bool isNew : {false, true})
        for (const auto& [pointer, look] : {std::pair(Beside, "Plain"), std::pair(User::Middle, "Lit")}) {
            EXPECT_EQ(lookAt(User::Middle), "Lit");
            user.press(User::Middle);
            EXPECT_EQ(user.box().getMaterial()->getName(), "Pressed");
            user.release({230, 149});
            EXPECT_NE(user.box().getOrientation(), Vect3());
            EXPECT_EQ(lookAt(pointer), look);
            if (isNew)
                user.scene().setTooltip("Undone");
            user.run("Model Undo");
            EXPECT_EQ(lookAt(pointer), look);
            EXPECT_EQ(user.box().getOrientation(), Vect3());
            EXPECT_EQ(lookAt(Beside), "Plain");
        }
}

// How somebody works with the scene, and wants its file, has nothing to do with what he moves in it.
TEST_F(UndoTest, LeavesTheSettingsOfTheHost)
{
    constexpr struct {
        const char *set, *get;
    } settings[] = {
        {"Model SetOwnerPassword 'Sesame'", "Model GetOwnerPasswordHash"},
        {"Model SetMetadata Title,'Shop'", "Model GetMetadata Title"},
        {"Model SavePictures 0", "Model SavePictures"},
        {"Model PicturesQuality 3", "Model PicturesQuality"},
        {"Animation CurrentFrame 7", "Animation CurrentFrame"},
        {"Animation Recording 1", "Animation Recording"},
        {"Material SetCurrent 0", "Material GetCurrent"},
    };
    for (const bool isNew : {false, true})
        for (const auto& setting : settings) {
            User user;
            user.showBoxes();
            user.run("Material New");
            user.run("Material New");
            user.run("Tool SetCurrent 'InstanceHorizontalRotate'");
            const Str before = user.run(setting.get);
            user.drag({20, 0});
            user.run(setting.set);
            const Str set = user.run(setting.get);
            EXPECT_NE(set, before) << setting.set;
            if (isNew)
                user.scene().setTooltip("Undone");
            user.run("Model Undo");
            EXPECT_EQ(user.run(setting.get), set);
            EXPECT_EQ(user.box().getOrientation(), Vect3()) << setting.set;
        }
}

TEST_F(UndoTest, EndsWithTheModelAndWhenTheHostWantsNone)
{
    User user;
    for (const char* end : {"Model New", "Player SetUndoEnabled 0"}) {
        user.showBoxes();
        user.run("Instance SetCurrent 0");
        user.run("SO Destroy");
        user.run(end);
        const QorUniverse* const scene = &user.scene();
        user.run("Model Undo");
        EXPECT_EQ(&user.scene(), scene) << end;
    }
}

// What is large, or somebody else's, is there again itself and not as a copy.
TEST_F(UndoTest, GoesOnWithTheSamePicturesAndModels)
{
    User user, other;
    user.showBoxes();
    QorPicture& picture = user.scene().pictures.add("Poster");
    picture.setPicture(std::make_unique<TruePicture>(PictureSize{3, 2}));
    const TruePicture* const pixels = picture.getPicture();
    const std::vector<ShapeVertex>* const vertices = &user.scene().shapes.getFirst()->getVertices();
    QorUniverse& goods =
        *user.scene().multiverse.add(std::make_unique<QorUniverse>(), "goods.qmo", 0).universe;
    QorObject& vase = goods.objects.add("Vase");
    user.scene().objects.getFirst()->createSO(&vase);
    QorMaterial &oak = other.scene().materials.add("Oak"), &elm = other.scene().materials.add("Elm");
    user.box().setMaterial(&oak);
    user.scene().objects.getFirst()->getSOs().getLast()->setMaterial(&elm);

    user.run("Instance SetCurrent 0");
    user.run("SO Destroy");
    other.scene().materials.removeNode(elm);
    user.run("Model Undo");
    EXPECT_EQ(user.scene().pictures.getFirst()->getPicture(), pixels);
    EXPECT_EQ(&user.scene().shapes.getFirst()->getVertices(), vertices);
    EXPECT_EQ(user.scene().multiverse.findByName("goods.qmo")->universe.get(), &goods);
    EXPECT_EQ(user.box().getMaterial(), &oak);
    const SO& last = *user.scene().objects.getFirst()->getSOs().getLast();
    EXPECT_EQ(last.getObject(), &vase);
    ASSERT_TRUE(last.getMaterial());
    EXPECT_EQ(last.getMaterial()->getName(), "Elm") << "a copy, since it has gone there";
}

// A scene shares such a model with its snapshots, and whoever drops it again gets the same.
TEST_F(UndoTest, LeavesModelsInsideWhatTheyHold)
{
    const ScratchFolder folder;
    User user(folder.path());
    user.showBoxes();
    const auto countPolygons = [&] { return user.run("Object GetStats PolygonCount"); };
    for (const char* statement : {"Model Save 'tea.qmo'", "Model New", "Model DropObject tea.qmo,0,0,0"})
        user.run(statement);
    const Str before = countPolygons();
    for (const char* back : {"Model Undo", "Model DropObject tea.qmo,0,0,0"}) {
        user.run("Instance SetCurrent 0");
        user.run("SO Destroy");
        user.run(back);
        EXPECT_EQ(countPolygons(), before) << back;
    }
}

// What is in there belongs to all who show it, and no undo takes it back: neither its changes, nor the user
// out of it.
TEST_F(UndoTest, StaysInsideAThingOfAnotherModel)
{
    User user;
    user.showBoxes();
    QorUniverse& goods =
        *user.scene().multiverse.add(std::make_unique<QorUniverse>(), "goods.qmo", 0).universe;
    QorObject &vase = goods.objects.add("Vase"), &shelf = goods.objects.add("Shelf");
    vase.setShape(&buildMeshShape(goods, "Vase", {UnitBox.corners(), BoxFaces}));
    for (int i = 0; i < 3; ++i)
        shelf.createSO(&vase);
    user.scene().objects.getFirst()->createSO(&shelf);
    const auto count = [&] { return user.run("Instance GetCount"); };

    for (const bool isNew : {false, true}) {
        user.run("Instance SetCurrent 0");
        user.run("View RunCommand 'CopySO'");
        EXPECT_EQ(count(), "4");
        user.run("Instance SetCurrent 2");
        user.run("View RunCommand 'SOAccess'");
        ASSERT_EQ(user.camera().getObject(), &shelf);

        user.run("Tool SetCurrent 'InstanceHorizontalRotate'");
        user.drag({0, 0});
        SO* const selected = user.camera().getCurrentSO();
        EXPECT_TRUE(selected);
        EXPECT_EQ(count(), "3");

        if (isNew)
            user.scene().setTooltip("Undone");
        user.run("Model Undo");
        EXPECT_EQ(user.camera().getObject(), &shelf);
        EXPECT_EQ(user.camera().getCurrentSO(), selected);
        EXPECT_EQ(count(), "3");
        user.run("Stage SetScene DUMMY");
        EXPECT_EQ(count(), "3");
    }
}

TEST_F(UndoTest, LeavesOtherPlayersTheirMaterials)
{
    User user, other;
    user.showBoxes();
    other.showBoxes();
    user.run("Player Name 'Shop'");
    for (const char* color : {"1,0,0", "0,1,0"}) { // both have the same name
        const Str index = user.run("Material New"), colorIndex = user.run("Color New");
        user.run("Color[" + colorIndex + "] RGB " + color);
        user.run("Material[" + index + "] DiffuseColor " + colorIndex);
    }
    other.run("Instance[1] Material Shop:1");
    other.run("Instance SetCurrent 1");
    other.run("SO Destroy"); // and this snapshot has it too

    for (int i = 0; i < 2; ++i) {
        user.run("Instance SetCurrent 0");
        user.run("SO Destroy");
        user.run("Model Undo");
        other.run("Model Undo");
        EXPECT_EQ(other.run("Instance[1] Material"), "Shop:1");
    }
}

// However a material goes: what wears it in another player's scene stays as it is, and so does what an undo
// brings back there.
TEST_F(UndoTest, LeavesCopiesOfWhatGoes)
{
    for (const bool isWorn : {true, false})
        for (const char* const end :
             {"Model Undo", "Model New", "Material[0] Delete", "Material DeleteAllUnused", ""}) {
            SCOPED_TRACE(Str(end) + (isWorn ? ", worn" : ", taken back"));
            User user;
            std::optional<User> other(std::in_place);
            user.showBoxes();
            other->showBoxes();
            other->run("Player Name 'Shop'");
            other->run("Instance SetCurrent 0");
            other->run("SO Destroy");
            other->run("Color[" + other->run("Color New") + "] RGB 1,0,0");
            other->run("Material[" + other->run("Material New") + "] DiffuseColor 0");
            other->run("Material SetCurrent null");
            user.run("Instance[0] Material Shop:0");
            for (int i = 0; i < 2; ++i) {
                user.run("Instance SetCurrent 0");
                user.run("View RunCommand 'CopySO'");
            }
            if (!isWorn)
                for (const char* const index : {"0", "1", "2"})
                    user.run("Instance[" + Str(index) + "] Material null");

            if (*end)
                other->run(end);
            else
                other.reset();
            for (int i = 0; i < 3; ++i) {
                if (i > 0)
                    user.run("Model Undo");
                const QorMaterial* const material = user.box().getMaterial();
                if (i == 0 && !isWorn)
                    continue;
                ASSERT_TRUE(material);
                EXPECT_EQ(material->getColor(QorMaterial::Diffuse)->getRGB(), Vect3({1, 0, 0}));
            }
        }
}

// All materials have the same name, and their places change.
TEST_F(UndoTest, LeavesOtherPlayersAndTheHandWhatTheyHave)
{
    User user, other;
    user.showBoxes();
    other.showBoxes();
    user.run("Player Name 'Shop'");
    user.run("Material New");
    user.run("Material New");
    other.run("Instance[0] Material Shop:1");
    EXPECT_EQ(user.run("Material[1] Delete"), "0") << "somebody shows it";
    user.run("Instance SetCurrent 0");
    user.run("SO Destroy");
    EXPECT_EQ(user.run("Material[0] Delete"), "1");
    EXPECT_EQ(other.run("Instance[0] Material"), "Shop:0");
    EXPECT_EQ(user.run("Material New"), "1");
    other.run("Instance[1] Material Shop:1");
    user.devices.buttons.insert(Button::Left);
    user.run("Material[1] DragDrop");

    user.run("Model Undo");
    EXPECT_EQ(other.run("Instance[0] Material"), "Shop:1");
    EXPECT_EQ(other.run("Instance[1] Material"), "0") << "a copy of its own: it was not there yet";
    user.player->getView().getInput().tick();
    EXPECT_FALSE(dragAndDrop().isDragging());
}

} // namespace
} // namespace qorin
