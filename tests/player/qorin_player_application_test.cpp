// The player from inside: with a view and a host that only remember what they were told.
#include "core/chrono.h"
#include "core/numbers.h"
#include "core/wake.h"
#include "files/model_files.h"
#include "os/files.h"
#include "os/job_queue.h"
#include "platform/file_dialog.h"
#include "platform/message_box.h"
#include "platform/picture_files.h"
#include "player/qorin_player_application.h"
#include "scene/background.h"
#include "scene/multiverse.h"
#include "scene/preparation.h"
#include "scene/qor_material.h"
#include "scene/qor_picture.h"
#include "scene/qor_script.h"
#include "scene/qor_universe.h"
#include "tests/files/foreign_files.h"
#include "tests/os/flag.h"
#include "tests/os/held_file.h"
#include "tests/os/local_server.h"
#include "tests/pictures/scratch_folder.h"
#include "tests/platform/events.h"
#include "tests/platform/manual_devices.h"
#include "view/background_choice.h"
#include "view/qorin_view.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <stdexcept>
#include <thread>

namespace qorin {
namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::MatchesRegex;
using Texts = std::vector<Str>;

struct Host : IQorinPlayerControl {
    Host(Texts& told, std::function<void(const Str&)>& listener, const Str& path)
        : events(told),
          onEvent(listener),
          folder(path)
    {
    }
    void signal(const Str& text) override
    {
        events.push_back(text);
        if (onEvent)
            onEvent(text);
    }
    const Str& getInitText() const override { return folder; }
    Str askText() override { return {}; }

    Texts& events;
    std::function<void(const Str&)>& onEvent;
    const Str folder;
};

struct Seen {
    bool isFullScreen = false;
    int frames = 0;
    std::function<void()> onFrame;
};

struct View : QorinView {
    View(IQorinApplication& player, Seen& told) : QorinView(nullptr, player), seen(told) {}
    void setFullScreen(bool on) override { seen.isFullScreen = on; }
    void runFrame() override
    {
        ++seen.frames;
        if (seen.onFrame)
            seen.onFrame();
    }
    float getAverageRenderingDelay() const override { throw std::runtime_error("no frames"); }

    Seen& seen;
};

class PlayerTest : public DesktopTest {
protected:
    PlayerTest()
    {
        previousBoxes_ = replaceMessageBoxes([this](const MessageBox& box) {
            boxes.push_back(box.title + ": " + box.text);
            if (onBox)
                onBox();
            return box.canStopScript && stopsScripts ? Answer::StopScript : Answer::No;
        });
    }
    ~PlayerTest() override { replaceMessageBoxes(previousBoxes_); }

    void SetUp() override
    {
        ASSERT_NO_FATAL_FAILURE(DesktopTest::SetUp());
        makePlayer();
    }

    void makePlayer()
    {
        player = std::make_shared<QorinPlayerApplication>(
            std::make_unique<Host>(events, onEvent, folder),
            [this](IQorinApplication& made) { return std::make_unique<View>(made, seen); });
    }

    bool hears(const Str& event)
    {
        return waitFor([&] { return std::find(events.begin(), events.end(), event) != events.end(); });
    }

    void addLoadScript(QorUniverse& universe, std::string_view code)
    {
        QorScript& script = universe.scripts.add("Load");
        script.setCode(code);
        universe.setScript(SceneEvent::Load, &script);
    }

    Str folder = "/models";
    Texts events, boxes;
    std::function<void(const Str&)> onEvent;
    std::function<void()> onBox;
    bool stopsScripts = false;
    Seen seen;
    std::shared_ptr<QorinPlayerApplication> player;

private:
    MessageBoxAnswerer previousBoxes_;
};

TEST_F(PlayerTest, RefreshesOnceInAPeriod)
{
    ManualDevices devices;
    makePlayer();
    const auto refreshesAt = [&](double time) {
        devices.time = time;
        player->requestTick();
        EXPECT_TRUE(waitFor([&, before = seen.frames] { return seen.frames > before; }));
        return std::count(events.begin(), events.end(), "Refresh");
    };
    ASSERT_TRUE(hears("Ready"));
    EXPECT_EQ(refreshesAt(37), 0);
    EXPECT_EQ(refreshesAt(38), 1);
    EXPECT_EQ(refreshesAt(75), 1);
    player->doCommand("Player RefreshPeriod 10");
    EXPECT_EQ(refreshesAt(75), 2);
    EXPECT_EQ(refreshesAt(82), 2);
    EXPECT_EQ(refreshesAt(83), 3);
}

// A frame takes 30 ms here. 102 events would wait for 102 of them.
TEST_F(PlayerTest, TellsEventsBeforeItMakesFrames)
{
    ManualDevices devices;
    makePlayer();
    seen.frames = 0;
    seen.onFrame = [&] { devices.time += 30; };
    int told = 0, framesMeanwhile = 0;
    onEvent = [&](const Str& event) {
        if (event == "Queued" && ++told == 100)
            framesMeanwhile = seen.frames;
    };
    for (int i = 0; i < 100; ++i)
        player->fireEvent("Queued", IQorinApplication::Queued);
    ASSERT_TRUE(waitFor([&] { return told == 100; }));
    EXPECT_EQ(framesMeanwhile, 1); // the one that begins it all

    // A host that answers each event with the next one, 10 ms later.
    int answers = 0;
    onEvent = [&](const Str& event) {
        devices.time += 10;
        if (event != "Again")
            return;
        if (++answers < 100)
            player->fireEvent("Again", IQorinApplication::Queued);
        else
            framesMeanwhile = seen.frames;
    };
    seen.frames = 0;
    player->fireEvent("Again", IQorinApplication::Queued);
    ASSERT_TRUE(waitFor([&] { return answers == 100; }));
    EXPECT_GE(framesMeanwhile, 8);
    EXPECT_LE(framesMeanwhile, 11);
}

TEST_F(PlayerTest, SleepsWhileNothingHappens)
{
    ASSERT_TRUE(hears("Ready"));
    const auto refreshes = [&] { return std::count(events.begin(), events.end(), "Refresh"); };
    ASSERT_TRUE(waitFor([&] { return refreshes() == 1; }));
    seen.frames = 0;
    ASSERT_TRUE(waitFor([&] { return refreshes() == 11; }));
    EXPECT_LE(seen.frames, 11);
}

TEST_F(PlayerTest, WakesUpForWhatHappens)
{
    ASSERT_TRUE(hears("Refresh"));
    const auto isWokenBy = [&](const std::function<void()>& news) {
        const int before = seen.frames;
        news();
        EXPECT_TRUE(waitFor([&] { return seen.frames > before; }));
    };
    player->getSettings().refreshPeriod = 1e6f;
    isWokenBy([&] { player->requestTick(); }); // from here on it sleeps for longer than this test waits
    isWokenBy([&] { player->doCommand("Player GetVersion"); });
    isWokenBy([] { std::thread(wakePlayers).join(); });
    player->openModelAsync("http://127.0.0.1:1/nobody.qmo");
    EXPECT_TRUE(hears("ModelLoadAsyncFailed"));
}

// Behind it nobody would see the box, and the host would seem to hang.
TEST_F(PlayerTest, LeavesTheFullScreenForAMessageBox)
{
    player->doCommand("View FullScreen 1");
    EXPECT_TRUE(seen.isFullScreen);
    onBox = [&] { EXPECT_FALSE(seen.isFullScreen); };
    player->runScript("!Player GetVersion");
    EXPECT_EQ(boxes.size(), 1u);
}

TEST_F(PlayerTest, RunsScriptsStatementByStatement)
{
    player->runScript("Mesh New;;Mesh New\r\n!Mesh GetCount\n!!Player GetVersion;!;Mesh Nonsense;Mesh New");
    EXPECT_THAT(boxes, ElementsAre("Qorin 3D: 2", "Qorin 3D: 3.11"));
    EXPECT_EQ(player->doCommand("Mesh GetCount"), "3");
    EXPECT_EQ(player->getLog().text(), "Mesh Nonsense : Unknown function \"Nonsense\"\n");
}

// The player may end while the dialog is open: then there is nobody left to write a picture for.
TEST_F(PlayerTest, AsksWhereAPictureIsToGo)
{
    const ScratchFolder scratch;
    const Str file = scratch / "shop.png";
    player->doCommand("Snapshot Dimensions 4,3");
    const auto answerWith = [&](const std::function<Str()>& answer) {
        const FileDialogAnswerer before = replaceFileDialogs([&](const FileDialog&) { return answer(); });
        const Str result = player->doCommand("Snapshot RenderToFile");
        replaceFileDialogs(before);
        return result;
    };
    EXPECT_EQ(answerWith([] { return Str(); }), "0");
    EXPECT_EQ(answerWith([&] {
                  player->close();
                  return file;
              }),
              "0");
    EXPECT_FALSE(std::filesystem::exists(file));
    makePlayer();
    EXPECT_EQ(answerWith([&] { return file; }), "1");
    EXPECT_TRUE(std::filesystem::exists(file));
}

TEST_F(PlayerTest, EndsAScriptWithThePlayer)
{
    ASSERT_TRUE(hears("Ready"));
    onEvent = [&](const Str& event) {
        if (event == "Stop")
            player->close();
    };
    player->runScript("Mesh New;!Player Tell 'Stop';!Mesh New");
    player->runScript("Mesh New");
    player->fireEvent("Too late", IQorinApplication::Synchronous);
    EXPECT_EQ(boxes, Texts());
    EXPECT_EQ(events.back(), "Stop");
    EXPECT_EQ(player->getUniverse()->shapes.count(), 1u);
}

// Each run starts two more. By themselves they would end after 2 to the power of the limit.
TEST_F(PlayerTest, EndsAScriptThatRunsItself)
{
    ASSERT_TRUE(hears("Ready"));
    onEvent = [&](const Str& event) {
        if (event == "Again")
            player->runScript("Player Tell 'Again';Player Tell 'Again'");
    };
    player->runScript("Player Tell 'Again'");
    EXPECT_EQ(player->getLog().text(), "Player Tell 'Again' : Too many statements inside each other\n");
}

TEST_F(PlayerTest, EndsScriptsThatTakeForEver)
{
    for (int script = 0; script < 40; ++script) {
        const Str next = "Script[" + intToText(script + 1) + "] Run";
        player->getUniverse()->scripts.add("Twice").setCode(next + ';' + next);
    }
    player->getUniverse()->scripts.add("Nothing");
    player->doCommand("Script[0] Run");
    EXPECT_THAT(player->getLog().text(),
                MatchesRegex("Script.* : Too many statements in scripts that run each other\n"));
    player->runScript("LightSource New");
    EXPECT_EQ(player->doCommand("LightSource GetCount"), "1");
}

TEST_F(PlayerTest, LetsTheUserStopAScript)
{
    ManualDevices devices;
    makePlayer();
    player->getUniverse()->scripts.add("Inner").setCode(
        "!Mesh GetCount;!Mesh GetCount;!Mesh GetCount;Mesh New");
    stopsScripts = true;
    player->runScript("!Mesh GetCount;Script[0] Run;Mesh New");
    EXPECT_EQ(boxes.size(), 3u);

    // What the user does in a box takes no time of the script.
    ASSERT_TRUE(hears("Ready"));
    onEvent = [&](const Str& event) { devices.time += event == "Work" ? 2000 : 0; };
    onBox = [&] { devices.time += 100'000; };
    const auto countBoxes = [&](const Str& script) {
        boxes.clear();
        player->runScript(script);
        return boxes.size();
    };
    const Str work = "Player Tell 'Work';";
    EXPECT_EQ(countBoxes(work + "!Mesh GetCount;" + work + "Mesh New"), 1u);
    EXPECT_EQ(countBoxes(work + work + work + "Mesh New"), 1u);
    EXPECT_EQ(player->doCommand("Mesh GetCount"), "1");
    stopsScripts = false;
    EXPECT_EQ(countBoxes(work + work + work + work + work + work + "Mesh New"), 1u);
    EXPECT_EQ(player->doCommand("Mesh GetCount"), "2");
}

// The event loop runs while a script waits, and what it starts may be as long as it likes.
TEST_F(PlayerTest, CountsWhatRunsWhileAScriptWaitsApart)
{
    ASSERT_TRUE(hears("Ready"));
    const Str longScript = [] {
        Str text;
        for (int i = 0; i < 150'000; ++i)
            text += "X;";
        return text;
    }();
    const ManualDevices devices; // or a slow machine would have to ask whether it may go on
    onBox = [&] { player->runScript(longScript); };
    onEvent = [&](const Str& event) {
        if (event == "Now")
            player->runScript(longScript);
    };
    player->runScript("!Mesh New;Player Tell 'Now';!Mesh New;" + longScript + "Mesh New");
    EXPECT_EQ(player->doCommand("Mesh GetCount"), "3");
}

TEST_F(PlayerTest, KeepsTheSceneUntilItsStatementHasReturned)
{
    struct Watched : QorUniverse {
        explicit Watched(bool& flag) : isGone(flag) {}
        ~Watched() override { isGone = true; }
        bool& isGone;
    };
    bool isGone = false;
    player->setUniverse(std::make_unique<Watched>(isGone));
    ASSERT_TRUE(hears("Ready"));
    onEvent = [&](const Str& event) {
        if (event != "Open")
            return;
        player->doCommand("Model New");
        EXPECT_FALSE(isGone);
    };
    player->doCommand("Player Tell 'Open'");
    EXPECT_TRUE(isGone);
}

// Whoever saves his own scene next must not lose what has come from there.
TEST_F(PlayerTest, LeavesOthersWhatTheyShowOfItsScene)
{
    for (const bool closes : {false, true}) {
        makePlayer();
        const auto shop = player;
        shop->doCommand("Player Name 'Shop'");
        QorPicture& label = shop->getUniverse()->pictures.add("Label"); // which is in no file
        label.setPicture(std::make_unique<TruePicture>(PictureSize{3, 2}));
        const TruePicture* const pixels = label.getPicture();
        for (const char* const statement :
             {"Material New", "Material[0] Name 'Oak'", "Material[0] Texture 0"})
            shop->doCommand(statement);

        makePlayer();
        for (const char* const statement :
             {"Object New", "Instance New 1", "Material New", "Material[0] Name 'Oak'",
              "Instance[0] Material Shop:'Oak'", "Background Picture Shop:'Label'"})
            player->doCommand(statement);
        if (closes)
            shop->close();
        else
            shop->doCommand("Model New");

        EXPECT_EQ(player->doCommand("Instance[0] Material"), "1");
        const QorUniverse& scene = *player->getUniverse();
        EXPECT_EQ(scene.materials.getLast()->getSlot(QorMaterial::Texture).picture->getPicture(), pixels);
        EXPECT_EQ(scene.background.getPicture()->getPicture(), pixels);
        shop->close();
    }
}

TEST_F(PlayerTest, ShowsTheOnlyObjectOfANewModel)
{
    player->doCommand("Model New");
    const QorUniverse& scene = *player->getUniverse();
    ASSERT_EQ(scene.objects.count(), 1u);
    EXPECT_EQ(scene.objects.getFirst()->getName(), "DUMMY");
    EXPECT_EQ(player->getView().getVisuParams().getObject(), scene.objects.getFirst());
}

TEST_F(PlayerTest, TakesThingsOutOfModelsInsideTheScene)
{
    player->doCommand("Model New");
    QorUniverse& scene = *player->getUniverse();
    auto model = std::make_shared<QorUniverse>();
    model->setRemoteFileName(player->resolvePath("goods.qmo"));
    QorUniverse& goods = *scene.multiverse.add(std::move(model), "goods.qmo", 0).universe;
    goods.materials.add("Oak");
    QorObject &shelf = goods.objects.add("Shelf"), &vase = goods.objects.add("Vase");
    shelf.createSO(&vase);
    player->doCommand("Model DropObject goods.qmo,1,2,3");
    player->doCommand("Model DropObject other.qmo,1,2,3");
    const List<SO>& instances = scene.objects.getFirst()->getSOs();
    ASSERT_EQ(instances.count(), 1u);
    EXPECT_EQ(instances.getFirst()->getObject(), &shelf);
    EXPECT_EQ(instances.getFirst()->getPosition(), (Vect3{1, 2, 3}));

    EXPECT_EQ(player->doCommand("Object DragDropPath 'goods.qmo','Vase'"), "1");
    EXPECT_EQ(player->doCommand("Object DragDropPath 'goods.qmo','Jug'"), "0");
    EXPECT_EQ(player->doCommand("Material DragDropPath 'goods.qmo','Oak'"), "1");
    player->close();
}

TEST_F(PlayerTest, FindsPicturesInTheFolderOfTheHost)
{
    const ScratchFolder scratch;
    ASSERT_TRUE(savePicture(Picture24({4, 3}).pixels(), scratch / "wall.png", ImageFormat::Png, 0));
    folder = scratch.path();
    makePlayer();
    for (const char* scene : {"the first one", "a new one"}) {
        player->doCommand("Picture New");
        player->doCommand("Picture[0] FileName 'Wall.png'");
        EXPECT_TRUE(player->getUniverse()->pictures.getFirst()->getPicture()) << scene;
        EXPECT_NE(player->doCommand("Model GetPicturesMemory"), "0") << scene;
        player->doCommand("Model New");
    }
}

TEST_F(PlayerTest, ChangesThePictureBehindTheScene)
{
    const ScratchFolder scratch;
    folder = scratch.path();
    makePlayer();
    for (const char* name : {"day.png", "night.png"}) {
        ASSERT_TRUE(savePicture(Picture24({4, 3}).pixels(), scratch / name, ImageFormat::Png, 0));
        player->doCommand(Str("Background SetPicture ") + name);
        EXPECT_EQ(player->doCommand("Background Style"), "Picture");
        EXPECT_EQ(player->doCommand("Background Picture"), "0");
        EXPECT_EQ(player->doCommand("Picture[0] FileName"), name);
        EXPECT_EQ(player->doCommand("Picture GetCount"), "1");
    }

    // What the user chooses is smooth, whatever the one before was.
    player->doCommand("Background PictureInterpolation 0");
    for (const auto& [name, isSmooth] : {std::pair{"none.png", "0"}, {"day.png", "1"}}) {
        const FileDialogAnswerer before =
            replaceFileDialogs([&](const FileDialog&) { return scratch / name; });
        chooseBackgroundPicture(*player);
        replaceFileDialogs(before);
        EXPECT_EQ(player->doCommand("Background PictureInterpolation"), isSmooth) << name;
    }
}

TEST_F(PlayerTest, ShowsAModelOnlyAfterTheHostKnowsIt)
{
    ASSERT_TRUE(hears("Ready"));
    addLoadScript(*player->getUniverse(), "Mesh New");
    player->modelOpened();
    player->modelOpened();
    EXPECT_EQ(player->doCommand("Mesh GetCount"), "2");
    EXPECT_FALSE(player->mayShowFrames());

    std::vector<bool> shown;
    onEvent = [&](const Str& event) {
        if (event != "ModelOpened")
            return;
        shown.push_back(player->mayShowFrames());
        throw std::runtime_error("a host's own fault");
    };
    ASSERT_TRUE(waitFor([&] { return shown.size() == 2; }));
    EXPECT_THAT(shown, ElementsAre(false, false));
    EXPECT_TRUE(player->mayShowFrames());
}

TEST_F(PlayerTest, DoesNotStartALoadScriptInsideItself)
{
    ASSERT_TRUE(hears("Ready"));
    int opened = 0;
    onEvent = [&](const Str& event) {
        if (event != "Open" || ++opened > 1)
            return;
        auto model = std::make_unique<QorUniverse>();
        addLoadScript(*model, "Player Tell 'Open'");
        player->setUniverse(std::move(model));
        player->modelOpened();
    };
    addLoadScript(*player->getUniverse(), "Player Tell 'Open'");
    player->modelOpened();
    EXPECT_EQ(opened, 1);
}

TEST_F(PlayerTest, EndsWithAModelThatBringsItselfInTheBackground)
{
    const ScratchFolder scratch;
    folder = scratch.path();
    makePlayer();
    for (const Str statement : {"Model OpenAsync 'room.qmo'", "Model AddAsync 'room.qmo'"}) {
        QorUniverse model;
        addLoadScript(model, statement);
        ASSERT_TRUE(saveModelFile(model, scratch.path() + "room.qmo"));
        events.clear();
        EXPECT_EQ(player->doCommand("Model Open 'room.qmo'"), "OK");
        ASSERT_TRUE(waitFor([&] { return std::count(events.begin(), events.end(), "Refresh") == 3; }));
        EXPECT_EQ(std::count(events.begin(), events.end(), "ModelOpened"), 2) << statement;
    }
    player->close();
}

TEST_F(PlayerTest, OpensModelsWhoseScriptsOpenTheNext)
{
    const ScratchFolder scratch;
    folder = scratch.path();
    makePlayer();
    for (int i = 0; i < 40; ++i) {
        QorUniverse model;
        model.objects.add("Room " + intToText(i));
        addLoadScript(model, "Model Open 'room" + intToText(i + 1) + ".qmo'");
        ASSERT_TRUE(saveModelFile(model, scratch.path() + "room" + intToText(i) + ".qmo"));
    }
    EXPECT_EQ(player->doCommand("Model Open 'room0.qmo'"), "OK");
    EXPECT_EQ(player->doCommand("Object Name"), "Room 16"); // and there is an end to it
    ASSERT_TRUE(waitFor([&] { return std::count(events.begin(), events.end(), "ModelOpened") == 17; }));

    player->doCommand("ToolsPreferences Experiencing 0");
    player->doCommand("Model OpenAsync 'room3.qmo'");
    ASSERT_TRUE(waitFor([&] { return std::count(events.begin(), events.end(), "ModelOpened") == 18; }));
    EXPECT_EQ(player->doCommand("Object Name"), "Room 3");
    EXPECT_THAT(events, testing::Not(testing::Contains("ModelLoadAsyncFailed")));
    player->close();
}

TEST_F(PlayerTest, KeepsTheSceneWhenAModelCannotBeRead)
{
    const QorUniverse* const scene = player->getUniverse();
    EXPECT_EQ(player->doCommand("Model Open '/etc/hostname'"), "UnknownError");
    EXPECT_EQ(player->doCommand("Model Add 'nothing.qmo'"), "UnknownError");
    EXPECT_EQ(player->doCommand("Model OpenFromString AAAA"), "UnknownError");
    EXPECT_EQ(player->getUniverse(), scene);
    EXPECT_EQ(player->resolvePath("shop/a.qmo"), "/models/shop/a.qmo");
    EXPECT_EQ(player->resolvePath("file:///shop/a%20b.qmo"), "/shop/a b.qmo");
}

TEST_F(PlayerTest, TellsWhenNoModelComesFromAServer)
{
    qputenv("XDG_CACHE_HOME", testing::TempDir().c_str());
    const Listener nobody;
    const Str silent = "http://" + nobody.host + "/a.qmo";

    player->openModelAsync(silent);
    player->addModelAsync("/there/is/no/such.qmo"); // ends the one before
    EXPECT_TRUE(hears("ModelLoadAsyncFailed"));
    player->openModelAsync(silent);
    player->close();
}

TEST_F(PlayerTest, WorksOnWhileTheModelsInsideAnotherAreOnTheirWay)
{
    const ScratchFolder scratch;
    qputenv("XDG_CACHE_HOME", (scratch / "cache").c_str());
    Flag isAsked, mayAnswer;
    const Server server([&](const Str& path) {
        if (path != "/Shop") {
            isAsked.raise();
            mayAnswer.wait();
        }
        return "HTTP/1.1 200 OK\r\n\r\n" + readWholeFile(scratch.path() + path, 1'000'000).value_or("");
    });
    const std::vector<Str> names{"Shop", "Shelf", "Lamp"}; // each is inside the one before
    for (std::size_t i = 0; i < names.size(); ++i) {
        QorUniverse model;
        QorObject& object = model.objects.add(names[i]);
        if (i + 1 < names.size()) {
            auto inside = std::make_shared<QorUniverse>();
            inside->setRemoteFileName(server.address() + '/' + names[i + 1]);
            object.createSO(&inside->objects.add({}));
            model.multiverse.add(std::move(inside), {}, 0);
        }
        ASSERT_TRUE(saveModelFile(model, scratch.path() + names[i]));
    }

    player->openModelAsync(server.address() + "/Shop");
    EXPECT_TRUE(waitFor([&] { return isAsked.test(); }));
    EXPECT_EQ(player->doCommand("Object Name"), "DUMMY");
    mayAnswer.raise();
    ASSERT_TRUE(waitFor([&] { return player->doCommand("Object Name") == "Shop"; }));
    QorUniverse* model = player->getUniverse();
    for (const char* const name : {"Shelf", "Lamp"}) {
        model = model->multiverse.getUniRefs().front().universe.get();
        ASSERT_TRUE(model->firstTopObject()) << name;
        EXPECT_EQ(model->firstTopObject()->getName(), name);
    }
    player->close();
}

// The user may have begun to work there.
TEST_F(PlayerTest, LeavesTheSceneThatHasComeBeforeALateModel)
{
    const ScratchFolder scratch;
    qputenv("XDG_CACHE_HOME", (scratch / "cache").c_str());
    folder = scratch.path();
    makePlayer();
    ASSERT_TRUE(hears("Ready"));
    QorUniverse model;
    model.objects.add("Chair");
    ASSERT_TRUE(saveModelFile(model, scratch / "chair.qmo"));
    Flag isAsked, mayAnswer;
    const Server server([&](const Str&) {
        isAsked.raise();
        mayAnswer.wait();
        return "HTTP/1.1 200 OK\r\n\r\n" + readWholeFile(scratch / "chair.qmo", 1'000'000).value_or("");
    });

    int number = 0;
    const auto beginLoad = [&](const char* function) {
        isAsked.clear();
        mayAnswer.clear();
        events.clear();
        player->doCommand(Str("Model ") + function + " '" + server.address() + '/' + intToText(++number) +
                          "'");
        isAsked.wait();
    };
    const Str text = player->doCommand("Model SaveToString");
    for (const Str& statement :
         {Str("Model New"), Str("Model Open 'chair.qmo'"), "Model OpenFromString " + text}) {
        beginLoad("OpenAsync");
        player->doCommand(statement);
        const QorUniverse* const begun = player->getUniverse();
        EXPECT_TRUE(hears("ModelLoadAsyncFailed"));
        mayAnswer.raise();
        events.clear();
        EXPECT_TRUE(hears("Refresh"));
        EXPECT_EQ(player->getUniverse(), begun) << statement.substr(0, 20);
    }

    beginLoad("AddAsync");
    player->doCommand("Model New");
    mayAnswer.raise();
    EXPECT_TRUE(hears("ModelOpened"));
    EXPECT_EQ(player->doCommand("Object GetCount"), "2");
    EXPECT_THAT(events, testing::Not(testing::Contains("ModelLoadAsyncFailed")));
    player->close();
}

TEST_F(PlayerTest, NamesImportedModelsAfterTheirAddress)
{
    const ScratchFolder cache;
    qputenv("XDG_CACHE_HOME", cache.path().c_str());
    const Str file = dxfSection("ENTITIES", {{0, "3DFACE"}, {11, "1"}, {12, "1"}, {22, "1"}});
    const Server server([&](const std::string&) {
        return "HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(file.size()) + "\r\n\r\n" + file;
    });
    const Str host = server.address().substr(Str("http://").size());
    EXPECT_EQ(player->doCommand("Model Open 'http://user:secret@" + host + "/shelves/Bay.dxf'"), "OK");
    EXPECT_EQ(player->doCommand("Object Name"), "Bay");
    EXPECT_EQ(player->getUniverse()->getName(), server.address() + "/shelves/"); // where its pictures are

    player->openModelAsync(server.address() + "/Gondola.dxf");
    ASSERT_TRUE(waitFor([&] { return player->doCommand("Object Name") == "Gondola"; }));
    player->close();
}

TEST_F(PlayerTest, SendsDatabaseStatementsWhenTheHostIsReady)
{
    const Str event = "ExecuteDBNonQueryCommandsUpdateMaster ";
    queueDBCommand(*player, "a");
    player->doCommand("Player SetPlanoEnabled 1");
    queueDBCommand(*player, "b@@DROP TABLE c");
    queueDBCommand(*player, "b@");
    queueGenCommand(*player, "Move", "a'b", "moved");
    EXPECT_TRUE(hears(event + "a@@INSERT INTO ZGENCOMMANDS (name,args) VALUES('Move','a''b')@@"));
    queueDBCommand(*player, "c");
    events.clear();
    ASSERT_TRUE(hears("Refresh"));
    EXPECT_THAT(events, testing::Each("Refresh"));
    player->doCommand("Plano DBCommandOK");
    EXPECT_TRUE(hears(event + "c@@"));

    // The host has left its planograms when its database is done.
    queueDBCommand(*player, "d");
    player->doCommand("Player SetPlanoEnabled 0");
    player->doCommand("Plano DBCommandOK");
    events.clear();
    ASSERT_TRUE(hears("Refresh"));
    EXPECT_THAT(events, testing::Each("Refresh"));
    player->doCommand("Player SetPlanoEnabled 1");
    EXPECT_TRUE(hears(event + "d@@"));
    EXPECT_EQ(player->getLog().text(), "Prohibited database statement \"b@@DROP TABLE c\"\n"
                                       "Prohibited database statement \"b@\"\n");
}

TEST_F(PlayerTest, LogsWhatFails)
{
    const Str statement = "Player GetPerformance AverageRenderingDelay";
    EXPECT_EQ(player->doCommand(statement), "");
    EXPECT_EQ(player->getLog().text(), statement + " : The statement has failed: no frames\n");

    for (int i = 0; i < 60; ++i)
        player->doCommand("Color Nonsense");
    EXPECT_THAT(player->getLog().text(), EndsWith("\n... 11 more messages"));
}

TEST_F(PlayerTest, LogsTheFailuresOfItsOwnWorkOnly)
{
    const auto other = player;
    makePlayer();
    player->doCommand("Model OpenAsync 'http://somebody:secret@127.0.0.1:1/nobody.qmo'"); // fails on a thread
    for (int i = 0; i < 1000 && player->getLog().isEmpty(); ++i)
        other->doCommand("Player GetPerformance AverageRenderingDelay");
    EXPECT_TRUE(waitFor([&] { return !player->getLog().isEmpty(); }));
    EXPECT_THAT(player->getLog().text(),
                testing::StartsWith("The download of http://127.0.0.1:1/nobody.qmo has failed: "));
    EXPECT_THAT(other->getLog().text(), testing::Not(HasSubstr("127.0.0.1")));

    seen.onFrame = [] { JobQueue::forEach(1, [](int, int) { throw std::runtime_error("no paper"); }); };
    EXPECT_TRUE(
        waitFor([&] { return player->getLog().text().find("\nA job has failed: no paper\n") != Str::npos; }));
    other->close();
}

TEST_F(PlayerTest, WorksOnWhileADiskIsSlow)
{
    const ScratchFolder disk;
    folder = disk.path();
    makePlayer();
    ASSERT_TRUE(savePicture(Picture24({4, 3}).pixels(), disk / "wood.png", ImageFormat::Png, 0));
    ASSERT_TRUE(writeWholeFile(disk / "plan.dxf",
                               dxfSection("ENTITIES", {{0, "3DFACE"}, {11, "1"}, {12, "1"}, {22, "1"}})));
    for (const char* const statement :
         {"Object Name 'Chair'", "Model Save 'chair.qmo'", "Model New", "Model DropObject chair.qmo,0,0,0",
          "Object Name 'Shop'", "Picture New", "Picture[0] FileName 'wood.png'", "Model SavePictures 0",
          "Model Save 'shop.qmo'", "Model New"})
        player->doCommand(statement);

    const StopWatch watch;
    const auto worksOnWithout = [&](std::optional<HeldFile>& file) {
        EXPECT_FALSE(waitFor([&] { return player->doCommand("Object Name") != "DUMMY"; }, 100));
        file.reset();
    };
    std::optional<HeldFile> shop(disk / "shop.qmo"), chair(disk / "chair.qmo"), wood(disk / "wood.png"),
        plan(disk / "plan.dxf");
    player->openModelAsync("shop.qmo");
    worksOnWithout(shop);
    worksOnWithout(chair);
    EXPECT_TRUE(waitFor([&] { return player->doCommand("Object Name") == "Shop"; }));
    const QorPicture& picture = *player->getUniverse()->pictures.getFirst();
    EXPECT_FALSE(picture.getPicture());
    wood.reset();
    EXPECT_TRUE(waitFor([&] {
        finishUniverseLoad(*player->getUniverse());
        return picture.getPicture();
    }));

    player->doCommand("Model New");
    player->openModelAsync("plan.dxf");
    worksOnWithout(plan);
    EXPECT_TRUE(waitFor([&] { return player->doCommand("Object Name") == "plan"; }));
    EXPECT_LT(watch.elapsed(), 10'000) << "somebody has waited until the file was taken from its holder";
    player->close();
}

TEST_F(PlayerTest, OpensWhatLiesHereWithoutACopy)
{
    const ScratchFolder scratch;
    qputenv("XDG_CACHE_HOME", (scratch / "cache").c_str());
    QorUniverse model;
    model.objects.add("Chair");
    ASSERT_TRUE(saveModelFile(model, scratch / "chair.qmo"));
    player->openModelAsync(scratch / "chair.qmo");
    EXPECT_TRUE(waitFor([&] { return player->doCommand("Object Name") == "Chair"; }));
    EXPECT_FALSE(std::filesystem::exists(scratch / "cache"));
}

} // namespace
} // namespace qorin
