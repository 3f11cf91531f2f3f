// What a host hears, and what it may do while it hears it.
#include "tests/host/player_host.h"

#include <QKeyEvent>
#include <QRegularExpression>
#include <malloc.h>

#include <algorithm>
#include <memory>
#include <thread>

namespace {

using qorin::waitFor;
using Events = std::vector<std::string>;

class Host : public HostTest {
protected:
    void SetUp() override { window->show(); }

    bool hears(const std::string& event)
    {
        return waitFor([&] {
            return std::find(window->events.begin(), window->events.end(), event) != window->events.end();
        });
    }

    bool hearsRefreshes(int count)
    {
        return waitFor([&, last = window->refreshes + count] { return window->refreshes >= last; });
    }

    // Runs a function inside the callback of one event.
    void during(const std::string& event, std::function<void()> function)
    {
        window->onEvent = [=, this, done = false](const std::string& heard) mutable {
            if (heard == event && !std::exchange(done, true))
                function();
        };
    }

    // As long as another player takes to do what this one should not do.
    static void letOthersWork()
    {
        PlayerWindow other;
        EXPECT_TRUE(waitFor([&] { return other.refreshes >= 2; }));
    }

    std::unique_ptr<PlayerWindow> window = std::make_unique<PlayerWindow>();
};

// Before the event loop runs there is nobody to hear, so all of it waits.
TEST_F(Host, HearsEverythingOnceInOrder)
{
    Events expected = {"WarmUp", "Ready"};
    for (int i = 0; i < 100; ++i) {
        expected.push_back("Event " + std::to_string(i));
        EXPECT_EQ(window->run("Player Tell '" + expected.back() + "'"), "1");
    }
    EXPECT_EQ(window->events, Events());
    ASSERT_TRUE(hears(expected.back()));
    ASSERT_TRUE(hearsRefreshes(2));
    EXPECT_EQ(window->events, expected);
}

TEST_F(Host, IsAnsweredInsideAnEvent)
{
    during("Ready", [&] {
        EXPECT_EQ(window->run("Script New"), "0");
        EXPECT_EQ(window->run("Player Tell 'Now'"), "1");
        EXPECT_EQ(window->events.back(), "Now"); // at once, and not in its turn
    });
    ASSERT_TRUE(hears("Now"));
    EXPECT_EQ(window->run("Script GetCount"), "1");
}

// Nothing but the animation keeps the player awake.
TEST_F(Host, HearsTheEndOfAnAnimation)
{
    ASSERT_TRUE(hears("Ready"));
    for (const char* statement :
         {"Object New", "Instance New 1", "Animation Recording 1", "Animation CurrentFrame 6",
          "Instance[0] Position 1,0,0", "Player RefreshPeriod 1000000"})
        window->run(statement);
    EXPECT_EQ(window->run("Animation Play"), "1");
    EXPECT_TRUE(hears("AnimationFinished"));
    EXPECT_EQ(window->run("Animation GetPlaying"), "0");
}

// A dialog that the host shows from its callback. The player goes on, but tells nothing that has to wait.
TEST_F(Host, MayRunItsLoopInsideAnEvent)
{
    window->run("Player Tell 'Later'");
    during("Ready", [&] {
        letOthersWork();
        EXPECT_EQ(window->events.back(), "Ready");
        EXPECT_EQ(window->refreshes, 0);
    });
    EXPECT_TRUE(hears("Later"));
    EXPECT_TRUE(hearsRefreshes(2));
}

TEST_F(Host, MayDestroyThePlayerInsideItsEvents)
{
    const auto expectSilence = [&] {
        const Events heard = window->events;
        letOthersWork();
        EXPECT_EQ(window->events, heard);
        EXPECT_EQ(window->run("Player GetVersion"), "");
        EXPECT_TRUE(window->findChildren<QWidget*>().isEmpty());
    };
    const auto destroy = [&] {
        DestroyQorinPlayer(window->player);
        EXPECT_EQ(window->run("Player GetVersion"), "");
    };

    window->run("Player Tell 'Later'");
    during("Ready", destroy);
    ASSERT_TRUE(hears("Ready"));
    expectSilence();

    // Inside an event inside a statement.
    window = std::make_unique<PlayerWindow>();
    ASSERT_TRUE(hears("Ready"));
    during("Now", destroy);
    window->run("Player Tell 'Now'");
    expectSilence();

    // Inside a key's event, which goes on in Qt.
    window = std::make_unique<PlayerWindow>();
    ASSERT_TRUE(hears("Ready"));
    during("KeyDown 65", destroy);
    QKeyEvent key(QEvent::KeyPress, Qt::Key_A, Qt::NoModifier);
    QApplication::sendEvent(window->findChild<QWidget*>(), &key);
    EXPECT_EQ(window->events.back(), "KeyDown 65");
    expectSilence();
}

TEST_F(Host, ReachesNobodyWithAnOldHandle)
{
    void* const old = window->player;
    DestroyQorinPlayer(old);
    PlayerWindow other;
    EXPECT_EQ(window->run("Player GetVersion"), "");
    DestroyQorinPlayer(old);
    EXPECT_EQ(other.run("Player GetVersion"), "3.11");
}

TEST_F(Host, ReachesNobodyFromAnotherThread)
{
    PlayerWindow window;
    window.run("Player Name 'Shop'");
    traceLines();
    std::thread([&] {
        EXPECT_EQ(window.run("Player Name 'Other'"), "");
        DestroyQorinPlayer(window.player);
    }).join();
    EXPECT_EQ(traceLinesWith("not the thread"), 2u);
    EXPECT_EQ(window.run("Player Name"), "Shop");
}

TEST_F(Host, HasPlayersThatKnowNothingOfEachOther)
{
    const int number = std::stoi(window->run("Player GetUID"));
    PlayerWindow other;
    EXPECT_EQ(other.run("Player GetUID"), std::to_string(number + 1));
    EXPECT_EQ(window->run("Player GetCount"), "2");
    window->run("Script New");
    EXPECT_EQ(other.run("Script GetCount"), "0");

    // One goes in the other's event, which then is no player any more, though its functions still run.
    other.onEvent = [&](const std::string& event) {
        if (event == "Ready") {
            DestroyQorinPlayer(other.player);
            EXPECT_EQ(window->run("Player GetCount"), "1");
        }
    };
    ASSERT_TRUE(hears("Ready"));
    EXPECT_TRUE(hearsRefreshes(2));
    EXPECT_EQ(other.events, (Events{"WarmUp", "Ready"}));
}

TEST_F(Host, SeesThePaneWhenItWants)
{
    const auto* pane = window->findChild<QWidget*>();
    ASSERT_TRUE(pane);
    EXPECT_FALSE(pane->isVisible());
    ASSERT_TRUE(hears("Ready"));
    EXPECT_TRUE(pane->isVisible());
    window->resize(517, 311);
    EXPECT_TRUE(waitFor([&] { return pane->size() == window->size(); }));

    window = std::make_unique<PlayerWindow>();
    window->show();
    window->run("Player Visible 0");
    ASSERT_TRUE(hears("Ready"));
    EXPECT_FALSE(window->findChild<QWidget*>()->isVisible());
    window->run("Player Visible 1");
    EXPECT_TRUE(window->findChild<QWidget*>()->isVisible());
}

TEST_F(Host, SeesTheBackgroundOfTheScene)
{
    const auto shows = [&](QColor color) {
        return waitFor([&] { return window->grab().toImage().pixelColor(9, 9) == color; });
    };
    EXPECT_TRUE(shows(Qt::white));
    window->run("Player RefreshDisplay 0");
    window->run("Background SetColor 1,0,0");
    EXPECT_TRUE(hearsRefreshes(2));
    EXPECT_TRUE(shows(Qt::white));
    window->run("Player RefreshDisplay 1");
    EXPECT_TRUE(shows(Qt::red));
}

TEST_F(Host, SendsStatementsUpToALimit)
{
    const std::string statement = "Script GetCount ";
    const std::string longest = statement + std::string(499'999 - statement.size(), 'x');
    EXPECT_EQ(window->run(longest), "0");
    EXPECT_EQ(window->run(longest + 'x'), "");
    window->run("Plano DBQueryCommandOK " + longest); // the answer of a database
    EXPECT_EQ(window->run("Model OpenFromString " + longest), "UnknownError");
    EXPECT_EQ(traceLinesWith("too long"), 1u);
}

// Each event makes the next one.
TEST_F(Host, MayForgetToStop)
{
    ASSERT_TRUE(hears("Ready"));
    window->onEvent = [&](const std::string& event) {
        if (event == "Again")
            window->run("Player Tell 'Again'");
    };
    window->run("Player Tell 'Again'");
    EXPECT_EQ(traceLinesWith("inside each other"), 1u);
    EXPECT_EQ(window->run("Player GetVersion"), "3.11");
}

TEST_F(Host, SpeaksUtf8AndOlderText)
{
    ASSERT_TRUE(hears("Ready"));
    for (const char* name : {"Gr\xC3\xBCn", "Gr\xFCn"}) {
        window->run(std::string("Player Tell '") + name + "'");
        EXPECT_EQ(window->events.back(), "Gr\xC3\xBCn");
    }
}

TEST_F(Host, ReadsInTheTraceWhatHappened)
{
    window->run("Player Name 'Shop'");
    ASSERT_TRUE(hears("Ready"));
    traceLines();
    window->run("Mesh New");
    window->run("Player Tell 'Hello'");
    window->run("Player SetPassword 'open sesame'");
    window->run("Script New");
    window->run("Script[0] Code 'Model SetOwnerPassword ''sesame'''");
    EXPECT_EQ(window->run("Script[0] Code"), "Model SetOwnerPassword 'sesame'");
    window->run("'SetPassword(sesame)'");
    EXPECT_EQ(window->run("Picture New"), "0");
    window->run("Picture[0] FileName 'http://anna:sesame@localhost/a.png'");
    EXPECT_EQ(window->run("Picture[0] FileName"), "http://anna:sesame@localhost/a.png");

    QString lines;
    for (const std::string& line : traceLines())
        lines += QString::fromStdString(line + '\n');
    const std::string trace = lines.remove(QRegularExpression(" (t|dt|tExec)=\\S+( ms)?")).toStdString();
    EXPECT_EQ(trace.find("sesame"), trace.npos) << trace;
    EXPECT_TRUE(trace.starts_with("Shop 2 IN ver=3.11 cmd=\"Mesh New\"\n"
                                  "Shop 2 OUT Model Changed res=\"0\"\n"
                                  "Shop 3 IN ver=3.11 cmd=\"Player Tell 'Hello'\"\n"
                                  "Shop Synchronous Event Hello\n"
                                  "Shop 3 OUT res=\"1\"\n"))
        << trace;
}

// Scripts are cut at ";" and line breaks, passwords are not.
TEST_F(Host, KeepsPasswordsWholeAndToItself)
{
    const auto quoted = [](const std::string& text) {
        return '\'' + QString::fromStdString(text).replace("'", "''").toStdString() + '\'';
    };
    const auto hashAfter = [&](const std::string& script) {
        window->run("Script[0] Code " + quoted(script));
        window->run("Script[0] Run");
        return window->run("Model GetOwnerPasswordHash");
    };
    window->run("Script New");
    for (const std::string password : {"open;sesame", "open\r\nsesame", "it's;Mesh New;'sesame"}) {
        const std::string statement = "Model SetOwnerPassword " + quoted(password);
        window->run("Model SetOwnerPassword ''");
        const std::string hash = hashAfter("Color New;" + statement + ";Color New");
        EXPECT_EQ(hash.size(), 96u);
        window->run(statement); // which changes nothing when it is the same password
        EXPECT_EQ(window->run("Model GetOwnerPasswordHash"), hash) << password;
        EXPECT_EQ(hashAfter("Script New;Script[1] Code " + quoted("Color New;" + statement)), hash);
        // Where nobody can tell how far it goes, it is refused.
        EXPECT_EQ(hashAfter("Model SetOwnerPassword 'open;sesame;Mesh New"), hash);
        EXPECT_EQ(hashAfter("Model SetOwnerPassword open;sesame;Mesh New"), hash);
    }
    EXPECT_EQ(hashAfter("Model SetOwnerPassword mellon;Color New").size(), 96u); // as older hosts write it
    EXPECT_EQ(window->run("Color GetCount"), "8");                               // with the background's
    EXPECT_EQ(window->run("Mesh GetCount"), "0");
    EXPECT_EQ(traceLinesWith("sesame"), 0u);
}

TEST_F(Host, ReadsInTheTraceWhyThereIsNoPlayer)
{
    EXPECT_FALSE(CreateQorinPlayer(reinterpret_cast<void*>(0x7fffff), nullptr, nullptr, nullptr));
    EXPECT_EQ(traceLinesWith("No window has the id 0x7fffff"), 1u);
}

// A host may live inside one callback for days.
TEST_F(Host, LeavesNothingBehindInsideAnEvent)
{
    const auto work = [&](int times) {
        for (int i = 0; i < times; i += 5) {
            window->run("Color New");
            window->run("Color[1] Name 'A name that is too long to stand in the text itself'");
            window->run("Color[1] Copy");
            window->run("Color Nonsense");
            window->run("Color DeleteAllUnused");
        }
    };
    during("Ready", [&] {
        work(1000);
        const std::size_t before = mallinfo2().uordblks;
        work(10'000);
        EXPECT_LT(mallinfo2().uordblks, before + 10'000);
        EXPECT_EQ(window->run("Color GetCount"), "1"); // the background's
    });
    ASSERT_TRUE(hears("Ready"));
}

} // namespace
