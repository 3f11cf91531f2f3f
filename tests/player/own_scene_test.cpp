// Models inside the scene, which are in files of their own: what changes them, and what cannot.
#include "api/command_class.h"
#include "api/command_classes.h"
#include "files/model_files.h"
#include "platform/message_box.h"
#include "scene/multiverse.h"
#include "scene/qor_animation.h"
#include "scene/qor_light_source.h"
#include "scene/qor_material.h"
#include "tests/pictures/scratch_folder.h"
#include "tests/platform/events.h"
#include "tests/player/user.h"
#include "workspace/own_scene.h"
#include "workspace/undo.h"

#include <gmock/gmock.h>

namespace qorin {
namespace {

using testing::HasSubstr;

// A scene with a chest out of a file. Both have a lid, and materials of the same names.
struct ChestUser : User {
    explicit ChestUser(const Str& path, const char* script = "") : User(path)
    {
        showBoxes();
        const Str code = Str("Script[0] Code '") + script + '\'';
        for (const char* const statement :
             {"Color New", "Material New", "Material[0] Name 'Oak'", "Material[0] DiffuseColor 0",
              "Script New", code.c_str(), "Instance[0] Name 'Lid'", "Instance[0] OnClickScript 0",
              "Instance[0] CatchMaterial 1", "Instance[0] Material 0", "ParentHook New", "ChildHook New",
              "HotSpot New", "HotSegment New", "Object Name 'Chest'", "Model Save 'chest.qmo'"})
            run(statement);
        showBoxes();
        for (const char* const statement :
             {"Instance[0] Delete", "Instance[0] Name 'Shelf'", "Model DropObject chest.qmo,0,0,0",
              "Tool SetCurrent 'ExperienceStory'", "Model SetModified 0"})
            run(statement);
        for (int i = 0; i < 3; ++i)
            tick();
    }

    QorUniverse& chest() { return *scene().multiverse.getUniRefs().front().universe; }
    SO& lid() { return *chest().firstTopObject()->getSOs().getFirst(); }
    void enter()
    {
        run("Instance SetCurrent 1");
        run("View RunCommand 'SOAccess'");
        camera().setPosition({10, 0, 0});
    }
    void tick() { player->getView().getInput().tick(); }
    void click()
    {
        press(Middle);
        release(Middle);
    }

    Str lastChange;

    // All that its file would have.
    Str contents() { return saveModelToBase64(chest(), {}); }
};

class OwnSceneTest : public DesktopTest {
protected:
    void TearDown() override { replaceMessageBoxes({}); }

    int boxes = 0; // that have told the user something
    std::function<void()> onBox;
    const ScratchFolder folder;
    const MessageBoxAnswerer answerer = replaceMessageBoxes([this](const MessageBox&) {
        ++boxes;
        if (onBox)
            onBox();
        return Answer::No;
    });
};

// What shows something else, or asks the user for a file.
bool leaves(const CommandClass& commands, std::string_view word)
{
    const Str& name = commands.getWord();
    return name == "Player" || name == "Snapshot" || (name == "Model" && !word.starts_with("Drop")) ||
           (name == "Object" && (word == "SetCurrent" || word == "Select")) || word == "SetScene";
}

// Runs every word of the language with values that suit most, and answers how often the shown model changes.
int countChanges(ChestUser& user)
{
    int changes = 0;
    const std::shared_ptr<QorUniverse> shown = user.camera().getObject()->getUniverse()->shared_from_this();
    for (const CommandClass* const commands : commandClasses())
        for (const CommandWord& command : commands->getCommands()) {
            const std::string_view word = command.entry.getWord();
            if (leaves(*commands, word))
                continue;
            for (const char* const arguments : {"", " 1", " 0", " 2,3,4", " 'x'", " null", " X", " 200,149"})
                for (const char* const element : {"", "[0]"}) {
                    const Str statement =
                        (commands->getWord() + element + ' ').append(word).append(arguments);
                    const std::uint32_t before = shown->getChangeId();
                    user.run(statement);
                    if (shown->getChangeId() == before)
                        continue;
                    ++changes;
                    user.lastChange = statement;
                }
        }
    return changes;
}

TEST_F(OwnSceneTest, NoStatementChangesAModelInside)
{
    ChestUser user(folder.path());
    user.enter();
    ASSERT_EQ(user.camera().getObject()->getUniverse(), &user.chest());
    EXPECT_EQ(user.run("Instance['Lid'] CatchMaterial"), "1");
    EXPECT_EQ(user.run("Instance New 0"), "null");
    EXPECT_EQ(countChanges(user), 0) << user.lastChange;
    EXPECT_EQ(user.camera().getObject()->getUniverse(), &user.chest());

    ChestUser alone(folder.path());
    alone.run("Model Open 'chest.qmo'");
    EXPECT_GT(countChanges(alone), 100) << "the statements would change nothing anywhere";
}

// The user is told: by a box where a key or a button has done nothing, and beside the pointer.
TEST_F(OwnSceneTest, NoToolAndNoCommandChangesAModelInside)
{
    ChestUser user(folder.path());
    user.enter();
    const auto contents = [&] {
        user.camera().setCurrentSO(nullptr, VisuParamsX::ClearSelection);
        return user.contents();
    };
    user.chest().animation.setRecording(true); // as it was when its file was saved
    const Str before = contents();
    for (const ToolEntry& tool : allTools()) {
        user.player->getView().getInput().setActivity(tool.id);
        user.camera().setPosition({10, 0, 0});
        user.events.clear();
        for (const int key : {key::Shift, key::Control}) {
            user.devices.keys = {key};
            user.click();
            user.drag({40, 30});
            user.click();
        }
        user.devices.keys.clear();
        user.tick();
        EXPECT_TRUE(contents() == before) << tool.name << tool.formerName;
        EXPECT_EQ(user.pane->tooltip == NotOwn, tool.changesShown()) << tool.name << tool.formerName;
    }
    user.run("Player SetUndoEnabled 0");
    user.run("Player SetUndoEnabled 1");
    for (const char* const command : {"CenterSceneCmd", "RotateXSceneCmd", "SanitizeScene", "CopySO",
                                      "DeleteSO", "DestroySOCmd", "AddHooksMinX", "CopyHook", "DeleteHook"}) {
        boxes = 0;
        user.run("View RunCommand 'EditParentHooks'");
        user.run("Instance SetCurrent 0");
        user.run(Str("View RunCommand '") + command + '\'');
        EXPECT_EQ(boxes, 1) << command;
        EXPECT_TRUE(contents() == before) << command;
    }
    EXPECT_FALSE(canUndo(*user.player)) << "a step that does nothing";
}

TEST_F(OwnSceneTest, ADropGoesToWhatTheSceneHas)
{
    ChestUser user(folder.path());
    const std::uint32_t before = user.chest().getChangeId();
    user.run("Material New");
    user.run("Material[0] Name 'Red'");
    user.run("Material New"); // another one for inside
    EXPECT_EQ(user.run("Material['Red'] Drop 200,149"), "1");
    EXPECT_EQ(user.run("Instance[1] Material"), "0");
    EXPECT_EQ(user.chest().getChangeId(), before);

    user.enter();
    for (const char* const statement : {"Material['Red'] Drop 200,149", "Object[0] Drop 200,149"})
        EXPECT_EQ(user.run(statement), "0") << statement;
    user.drop("Material['Red'] DragDrop");
    EXPECT_EQ(user.chest().getChangeId(), before);
}

TEST_F(OwnSceneTest, ALampOfAnotherModelKeepsItsColor)
{
    User user(folder.path());
    user.showBoxes();
    for (const char* const statement :
         {"LightSource New", "Object New", "Object[2] Name 'Lamp'", "Object['Lamp'] Light 0",
          "Object SetCurrent 'Lamp'", "Instance New 'Box'", "Object Save 'lamp.qmo'", "Model New",
          "Model DropObject lamp.qmo,0,0,0", "View LightsVisible 1", "Color New", "Color[0] RGB 1,0,0"})
        user.run(statement);
    user.camera().setPosition({10, 0, 0});
    EXPECT_EQ(user.run("Color[0] Drop 200,149"), "0");
    EXPECT_FALSE(user.scene().multiverse.getUniRefs().front().universe->lightSources.getFirst()->getColor());
    EXPECT_EQ(user.run("Background Color"), "null");
}

// The whole scene, and not what the view happens to show of another one. A lid that stands open is no part of
// it.
TEST_F(OwnSceneTest, FilesHaveTheSceneAndNoModelInside)
{
    ChestUser user(folder.path(), "Instance[''Lid''] Size 3");
    user.click();
    ASSERT_EQ(user.lid().getSize(), 3);
    user.enter();
    user.run("Player SetPlanoEnabled 1");
    const Str text = user.run("Model SaveToString");
    EXPECT_EQ(user.run("Model OpenFromString " + text), "OK");
    EXPECT_EQ(user.run("Instance[0] Name"), "Shelf");
    EXPECT_EQ(user.lid().getSize(), 1);
}

// The scene around has a lid, too, which the user has selected, and a material of the same name.
TEST_F(OwnSceneTest, ScriptsOfAModelInsideAreAboutThatModel)
{
    const struct {
        const char *script, *report;
        bool changesChest;
    } cases[] = {
        {"Instance[''Lid''] Orientation 90,0,0", "", true},
        {"Instance[0] Position 0,1,0", "", true},
        {"Instance SetCurrent 0; Instance Size 2", "", true},
        {"Material[''Oak''] Roughness 7; Color[0] RGB 1,0,0", "", true},
        {"Object SetCurrent ''Box''; Object Scale 2", "", true},
        {"Instance New ''Box''; Instance Position 1,2,3", "", true},
        {"Script[0] Run; Script[1] Run", "Too many statements", false},
        {"Instance[''Shelf''] Delete", "", false},
        {"Instance[''Shelf''] Position 1,1,1", "No current element", false},
        {"Instance Delete; SO SetPosition 1,1,1; SO Destroy", "cannot change what is around it", false},
        {"View RunCommand ''DeleteSO''", "cannot change what is around it", false},
        {"Material Drop 200,149; Color[0] Drop 1,1", "cannot change what is around it", false},
        {"Model New", "cannot change what is around it", false},
        {"Model Undo", "cannot change what is around it", false},
        {"Model Save ''chest.qmo''", "cannot change what is around it", false},
        {"Plano AddBay", "cannot change what is around it", false},
        {"Object Save ''chest.qmo''; Snapshot RenderToPath ''chest.qmo''", "cannot change what is around it",
         false},
        {"Camera FieldOfView 50; Tool SetCurrent ''CameraOrbit''", "", false},
    };
    for (const auto& c : cases) {
        ChestUser user(folder.path(), c.script);
        user.run("Player SetPlanoEnabled 1");
        user.run("Instance SetCurrent 0");
        const std::uint32_t chest = user.chest().getChangeId();
        const Str scene = user.run("Model SaveToString");
        user.click();
        EXPECT_EQ(user.chest().getChangeId() != chest, c.changesChest) << c.script;
        EXPECT_TRUE(user.run("Model SaveToString") == scene) << c.script;
        EXPECT_EQ(user.run("Model IsModified"), "0") << c.script;
        EXPECT_FALSE(canUndo(*user.player)) << c.script;
        EXPECT_THAT(user.player->getLog().text(), testing::HasSubstr(c.report)) << c.script;
    }
}

// How the user works is his own affair, and that of the host.
TEST_F(OwnSceneTest, ScriptsOfAModelInsideLeaveAllSettings)
{
    const Str former = "Player SetUndoEnabled 0; Player SetPlanoEnabled 0; UI SetSnapDistance 7;"
                       "Snapshot SetQuality 7; Player SetRefreshPeriod 77; Background SetColor 0,0,1;";
    Str script = former;
    std::vector<Str> questions;
    for (const CommandClass* const commands : commandClasses())
        for (const char* const name :
             {"Player", "ToolsPreferences", "Snapshot", "3DSImporter", "DXFImporter", "Plano"})
            if (commands->getWord() == name)
                for (const CommandWord& command : commands->getCommands())
                    if (command.take && !command.entry.isDeprecated)
                        questions.push_back(Str(name) + ' ' + Str(command.entry.getWord()));
    for (const Str& question : questions)
        for (const char* const value : {" 0", " 1", " ''x''"})
            script += question + value + ';';
    ChestUser user(folder.path(), script.c_str());
    user.run("Player SetPlanoEnabled 1");
    user.run("Instance[0] Position 0,0,1");
    user.run("Player SetUndoEnabled 0");
    user.run("Player SetUndoEnabled 1");
    changeWithUndo(*user.player, [&] { user.run("Instance[0] Position 0,0,2"); });
    const auto answers = [&] {
        Str all;
        for (const Str& question : questions)
            all += question + ' ' + user.run(question) + '\n';
        return all + user.run("Plano GetUserPreferences");
    };
    const Str before = answers();
    const Vect3 background = user.player->getView().getSettings().background;
    user.click();
    EXPECT_EQ(answers(), before);
    EXPECT_EQ(user.player->getView().getSettings().background, background);
    EXPECT_TRUE(canUndo(*user.player));
}

TEST_F(OwnSceneTest, ADoorOutOfAFileOpensTheNextScene)
{
    User author(folder.path());
    author.showBoxes();
    for (const char* const statement : {"Object Name 'Next'", "Script New", "Script[0] Code 'Color New'",
                                        "Model OnLoadScript 0", "Model Save 'next.qmo'"})
        author.run(statement);
    ChestUser user(folder.path(), "Model Open ''next.qmo''; Instance[0] Delete");
    user.click();
    EXPECT_EQ(user.run("Object Name"), "Next");
    EXPECT_EQ(user.run("Instance GetCount"), "2") << "what follows is still about the door";
    EXPECT_EQ(user.run("Model IsModified"), "1") << "the load script counts as it always does";
    author.run("Model Open 'next.qmo'");
    EXPECT_EQ(author.run("Model IsModified"), "1");
}

TEST_F(OwnSceneTest, TheUserSeesWhatSuchAScriptChanges)
{
    ChestUser user(folder.path(), "Color[0] RGB 1,0,0");
    IQorinView& view = user.player->getView();
    user.run("Renderer Antialiasing Off");
    const auto see = [&] {
        view.runFrame();
        return view.getShownColor(User::Middle)->toColorRef();
    };
    const int before = see();
    user.click();
    EXPECT_NE(see(), before);
}

TEST_F(OwnSceneTest, AHostThatGoesOnDuringSuchAScriptChangesTheScene)
{
    ChestUser user(folder.path(), "!Player GetVersion; Instance[''Lid''] Size 3");
    onBox = [&] { user.run("Instance['Shelf'] Size 2"); };
    user.click();
    EXPECT_EQ(user.run("Instance['Shelf'] Size"), "2");
    EXPECT_EQ(user.lid().getSize(), 3);
    EXPECT_EQ(user.run("Model IsModified"), "1");
}

} // namespace
} // namespace qorin
