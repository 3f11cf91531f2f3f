// The pane in a widget of a Qt host, and in a window that only the X server knows. The second kind needs a
// real server and real input, so its tests run apart, as platform.x11.
#include "core/str.h"
#include "platform/message_box.h"
#include "platform/pane.h"
#include "platform/x_server.h"
#include "tests/platform/events.h"
#include "tests/platform/user.h"
#include "tests/trace_recorder.h"

#include <QApplication>
#include <QImage>
#include <QLineEdit>
#include <QMouseEvent>
#include <QScreen>
#include <QTimer>
#include <QWidget>
#include <QWindow>

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <stdexcept>
#include <vector>

namespace qorin {
namespace {

class Recorder : public PaneListener {
public:
    void buttonPressed(Button button, PixelPoint point) override { note("press", button, point); }
    void buttonReleased(Button button, PixelPoint point) override { note("release", button, point); }
    void keyPressed(int key) override { heard.push_back("key " + std::to_string(key)); }
    void keyReleased(int key) override { heard.push_back("key up " + std::to_string(key)); }

    std::vector<Str> heard;

private:
    void note(const char* what, Button button, PixelPoint point)
    {
        heard.push_back(Str(what) + (button == Button::Left ? " left " : " right ") +
                        std::to_string(point.x) + "," + std::to_string(point.y));
    }
};

class PaneInWidget : public DesktopTest {
protected:
    void SetUp() override
    {
        ASSERT_NO_FATAL_FAILURE(DesktopTest::SetUp());
        host = std::make_unique<QWidget>();
        host->resize(300, 200);
        host->show();
        pane = openPane(reinterpret_cast<void*>(host->winId()));
        ASSERT_TRUE(pane);
        pane->setVisible(true);
    }

    QWidget* widget() const { return host->findChild<QWidget*>("QorinPane"); }

    void press(Qt::MouseButton button, QPoint point) const
    {
        QMouseEvent event(QEvent::MouseButtonPress, point, widget()->mapToGlobal(point), button, button,
                          Qt::NoModifier);
        QApplication::sendEvent(widget(), &event);
    }

    void key(QEvent::Type type, int key, bool repeated = false) const
    {
        QKeyEvent event(type, key, Qt::NoModifier, QString(), repeated);
        QApplication::sendEvent(widget(), &event);
    }

    void loseFocus() const
    {
        QFocusEvent loss(QEvent::FocusOut, Qt::ActiveWindowFocusReason);
        QApplication::sendEvent(widget(), &loss);
    }

    std::unique_ptr<QWidget> host;
    std::unique_ptr<Pane> pane;
};

TEST_F(PaneInWidget, CoversTheWindowAtAnySize)
{
    const auto coversAll = [&] {
        const QImage picture = host->grab().toImage();
        const QRgb color = picture.pixel(0, 0);
        return color != QWidget().palette().window().color().rgb() &&
               picture.pixel(picture.width() - 1, picture.height() - 1) == color;
    };
    EXPECT_TRUE(coversAll());
    host->resize(500, 400);
    EXPECT_TRUE(coversAll());
    pane.reset();
    EXPECT_FALSE(coversAll());
}

TEST_F(PaneInWidget, TellsWhatTheUserDoes)
{
    Recorder recorder;
    pane->setListener(&recorder);
    press(Qt::LeftButton, {10, 20});
    press(Qt::MiddleButton, {10, 20});
    key(QEvent::KeyPress, Qt::Key_A);
    key(QEvent::KeyRelease, Qt::Key_A, true);
    EXPECT_TRUE(inputDevices().isKeyDown('A'));
    key(QEvent::KeyRelease, Qt::Key_A);
    EXPECT_FALSE(inputDevices().isKeyDown('A'));
    key(QEvent::KeyPress, Qt::Key_F5);
    key(QEvent::KeyRelease, Qt::Key_F5);
    EXPECT_EQ(recorder.heard,
              (std::vector<Str>{"press left 10,20", "key 65", "key up 65", "key 116", "key up 116"}));
}

// Without an X server, Qt alone tells what is pressed in the host's windows.
TEST_F(PaneInWidget, LeavesToOthersWhatIsPressedBesideIt)
{
    QWidget list;
    list.setGeometry(400, 0, 50, 50);
    list.show();
    Recorder recorder;
    pane->setListener(&recorder);
    auto click = [time = 0u](const QWidget& window, Qt::MouseButton button, QPoint point) mutable {
        for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
            const auto buttons = type == QEvent::MouseButtonPress ? button : Qt::NoButton;
            QMouseEvent event(type, point, window.mapToGlobal(point), button, buttons, Qt::NoModifier);
            event.setTimestamp(++time);
            QApplication::sendEvent(window.windowHandle(), &event);
        }
    };
    inputDevices().watchPresses(true);
    for (const Qt::MouseButton button : {Qt::RightButton, Qt::LeftButton}) {
        click(list, button, {5, 6});
        click(*host, button, {10, 20});
    }
    const std::vector<Press> presses = inputDevices().takePresses();
    inputDevices().watchPresses(false);
    ASSERT_EQ(presses.size(), 2u);
    EXPECT_EQ(presses[0].what, Press::RightPress);
    EXPECT_EQ(presses[1].what, Press::LeftRelease);
    for (const Press& press : presses)
        EXPECT_EQ(press.pointer, (PixelPoint{405, 6}));
    EXPECT_EQ(recorder.heard, (std::vector<Str>{"press right 10,20", "release right 10,20",
                                                "press left 10,20", "release left 10,20"}));
}

TEST_F(PaneInWidget, TellsOfTheReleaseWhoHasHeardThePress)
{
    Recorder recorder;
    pane->setListener(&recorder);
    key(QEvent::KeyRelease, Qt::Key_Escape); // which has closed a menu
    EXPECT_EQ(recorder.heard, std::vector<Str>());

    key(QEvent::KeyPress, Qt::Key_W);
    loseFocus();
    EXPECT_FALSE(inputDevices().isKeyDown('W'));
    key(QEvent::KeyRelease, Qt::Key_W);
    EXPECT_EQ(recorder.heard, (std::vector<Str>{"key 87", "key up 87"}));

    ASSERT_TRUE(waitFor([&] { return widget()->hasFocus(); }));
    key(QEvent::KeyPress, Qt::Key_W);
    pane.reset();
    EXPECT_FALSE(inputDevices().isKeyDown('W'));
}

// Fine wheels send parts of a step. A host that scrolls something hears of them, too.
TEST_F(PaneInWidget, CountsTheStepsOfTheWheel)
{
    struct Listener : PaneListener {
        void wheelTurned(int steps) override { heard.push_back(steps); }
        std::vector<int> heard;
    } listener;
    pane->setListener(&listener);
    for (const int way : {120, 60, 30, 30, -240, -60, -60}) {
        QWheelEvent event({10, 20}, widget()->mapToGlobal(QPointF(10, 20)), {}, {0, way}, Qt::NoButton,
                          Qt::NoModifier, Qt::NoScrollPhase, false);
        QApplication::sendEvent(widget(), &event);
        EXPECT_FALSE(event.isAccepted());
    }
    EXPECT_EQ(listener.heard, (std::vector<int>{1, 1, -2, -1}));
}

// A host may also do something else at the key.
TEST_F(PaneInWidget, StandsInTheTabOrderOfItsWindow)
{
    QWidget window;
    QLineEdit before(&window);
    QWidget place(&window);
    QLineEdit after(&window);
    window.show();
    pane = openPane(reinterpret_cast<void*>(place.winId()));
    pane->setVisible(true);
    Recorder recorder;
    pane->setListener(&recorder);
    window.activateWindow();
    ASSERT_TRUE(waitFor([&] { return place.findChild<QWidget*>("QorinPane")->hasFocus(); }));
    const auto press = [](Qt::Key key) {
        QKeyEvent event(QEvent::KeyPress, key, Qt::NoModifier);
        QApplication::sendEvent(QApplication::focusWidget(), &event);
        return QApplication::focusWidget();
    };
    EXPECT_EQ(press(Qt::Key_Tab), &after);
    EXPECT_EQ(press(Qt::Key_Backtab)->parentWidget(), &place);
    EXPECT_EQ(press(Qt::Key_Backtab), &before);
    EXPECT_EQ(press(Qt::Key_Tab)->parentWidget(), &place);
    EXPECT_EQ(recorder.heard, (std::vector<Str>{"key 9", "key up 9", "key 9", "key up 9"}));
}

TEST_F(PaneInWidget, KnowsWhereTheUserSeesIt)
{
    QWidget menu(host.get());
    menu.setGeometry(0, 0, 100, 50);
    menu.show();
    const auto find = [&](QPoint inWindow) {
        const QPoint point = host->mapToGlobal(inWindow);
        return pane->findPoint({point.x(), point.y()});
    };
    EXPECT_EQ(find({120, 60}), (PixelPoint{120, 60}));
    EXPECT_FALSE(find({60, 20}));
    EXPECT_FALSE(find({310, 20}));
}

TEST_F(PaneInWidget, ShowsFiguresWithoutATrace)
{
    const QImage before = host->grab().toImage();
    pane->setFigures({{Figure::Block, {10, 10}, {20, 20}, Color24::rgb(0, 0, 255)}});
    EXPECT_EQ(host->grab().toImage().pixelColor(15, 15), QColor(Qt::blue));
    pane->setFigures({{Figure::Frame, {5, 5}, {90, 70}, {}}});
    pane->setFigures({});
    EXPECT_EQ(host->grab().toImage(), before);
}

QWidget* paneOnScreen()
{
    for (QWidget* const widget : QApplication::topLevelWidgets())
        if (widget->objectName() == "QorinPane")
            return widget;
    return nullptr;
}

TEST_F(PaneInWidget, CoversTheScreenAndGoesBack)
{
    const QSize screen = host->screen()->size(), window = host->size();
    const auto size = [&] { return QSize(pane->getPlace().size.width, pane->getPlace().size.height); };
    Recorder recorder;
    pane->setListener(&recorder);
    pane->setFigures({{Figure::Block, {10, 10}, {20, 20}, Color24::rgb(0, 0, 255)}});
    pane->setFullScreen(true);
    ASSERT_TRUE(paneOnScreen());
    EXPECT_EQ(size(), screen);
    EXPECT_FALSE(widget()->isVisible());
    EXPECT_EQ(paneOnScreen()->grab().toImage().pixelColor(15, 15), QColor(Qt::blue));
    QKeyEvent press(QEvent::KeyPress, Qt::Key_A, Qt::NoModifier);
    QApplication::sendEvent(paneOnScreen(), &press);
    EXPECT_EQ(recorder.heard, std::vector<Str>{"key 65"});

    pane->setFullScreen(false);
    EXPECT_FALSE(paneOnScreen());
    EXPECT_EQ(size(), window);
    EXPECT_TRUE(widget()->isVisible());
}

TEST_F(PaneInWidget, HearsWhenTheHostClosesItsWindowBeneathAFullScreen)
{
    struct Closer : PaneListener {
        void closeAsked() override { ++asked; }
        int asked = 0;
    } closer;
    pane->setListener(&closer);
    pane->setFullScreen(true);
    host->hide();
    EXPECT_EQ(closer.asked, 1);
    host.reset();
    EXPECT_EQ(closer.asked, 2);
    pane->setFullScreen(false);
    EXPECT_FALSE(paneOnScreen());
    pane->setFullScreen(true); // there is no window to come back to
    EXPECT_FALSE(paneOnScreen());
}

TEST_F(PaneInWidget, DoesNotHideAnOpenDialog)
{
    const User user([&](QWidget& box) {
        pane->setFullScreen(true);
        EXPECT_FALSE(pane->isFullScreen());
        box.close();
    });
    showMessageBox({MessageBox::Info, "Qorin 3D", "Ready"}, nullptr);
    pane->setFullScreen(true);
    EXPECT_TRUE(pane->isFullScreen());
}

TEST_F(PaneInWidget, LetsTheHostQuitBeneathAFullScreen)
{
    pane->setFullScreen(true);
    QTimer::singleShot(0, qApp, [] { QApplication::quit(); });
    QTimer::singleShot(1000, qApp, [] { QApplication::exit(1); });
    EXPECT_EQ(QApplication::exec(), 0);

    host->show(); // it has stayed after all
    pane->setFullScreen(false);
    EXPECT_TRUE(widget()->isVisible());
}

TEST_F(PaneInWidget, SurvivesTheWindow)
{
    host.reset();
    pane->setListener(nullptr);
    pane->setFigures({});
    pane->setCursor(Cursor::Hand);
    pane.reset();
}

// What a host's callback may do while the pane is telling something.
TEST_F(PaneInWidget, MayEndInsideItsOwnEvent)
{
    class Ender : public PaneListener {
    public:
        explicit Ender(std::function<void()> end) : end_(std::move(end)) {}
        void buttonPressed(Button, PixelPoint) override { end_(); }
        void keyReleased(int) override { end_(); }

    private:
        std::function<void()> end_;
    };

    Ender endPane([&] {
        pane.reset();
        QCoreApplication::processEvents(); // a message box does this, and must not free the pane yet
    });
    pane->setListener(&endPane);
    press(Qt::LeftButton, {1, 1});
    EXPECT_TRUE(waitFor([&] { return widget() == nullptr; }));

    pane = openPane(reinterpret_cast<void*>(host->winId()));
    Ender endWindow([&] { host.reset(); });
    pane->setListener(&endWindow);
    press(Qt::LeftButton, {1, 1});
    EXPECT_FALSE(host);

    SetUp();
    pane->setListener(&endWindow);
    for (const int held : {Qt::Key_V, Qt::Key_W})
        key(QEvent::KeyPress, held);
    loseFocus();
    EXPECT_FALSE(host);
}

TEST_F(PaneInWidget, KeepsExceptionsFromTheEventLoop)
{
    class Thrower : public PaneListener {
        void buttonPressed(Button, PixelPoint) override { throw std::runtime_error("lost"); }
    } thrower;
    const TraceRecorder trace;
    pane->setListener(&thrower);
    press(Qt::LeftButton, {1, 1});
    EXPECT_EQ(trace.messages, std::vector<Str>{"An event of the pane has failed: lost"});
}

TEST_F(DesktopTest, ThereIsNoPaneInAWindowThatDoesNotExist)
{
    EXPECT_FALSE(openPane(nullptr));
    EXPECT_FALSE(openPane(reinterpret_cast<void*>(0x7fffff)));
}

// A second connection is to Qt what another toolkit is.
class ForeignWindow {
public:
    // On the screen, or in another one.
    explicit ForeignWindow(std::uint32_t parent = XCB_NONE)
    {
        const xcb_screen_t* screen = xcb_setup_roots_iterator(xcb_get_setup(connection_)).data;
        constexpr std::uint32_t Events = XCB_EVENT_MASK_BUTTON_PRESS | XCB_EVENT_MASK_BUTTON_RELEASE;
        xcb_create_window(connection_, XCB_COPY_FROM_PARENT, id, parent ? parent : screen->root, 40, 30, 300,
                          200, 0, XCB_WINDOW_CLASS_INPUT_OUTPUT, screen->root_visual, XCB_CW_EVENT_MASK,
                          &Events);
        show(true);
    }
    void show(bool isShown) const
    {
        isShown ? xcb_map_window(connection_, id) : xcb_unmap_window(connection_, id);
        std::free(xcb_get_input_focus_reply(connection_, xcb_get_input_focus(connection_), nullptr)); // syncs
    }
    // As left-handed users do. Again for the way back.
    void exchangeButtons() const
    {
        auto* const mapping =
            xcb_get_pointer_mapping_reply(connection_, xcb_get_pointer_mapping(connection_), nullptr);
        std::uint8_t* const buttons = xcb_get_pointer_mapping_map(mapping);
        std::swap(buttons[0], buttons[2]);
        std::free(xcb_set_pointer_mapping_reply(
            connection_, xcb_set_pointer_mapping(connection_, mapping->map_len, buttons), nullptr));
        std::free(mapping);
    }
    ~ForeignWindow() { xcb_disconnect(connection_); }
    ForeignWindow(const ForeignWindow&) = delete;
    ForeignWindow& operator=(const ForeignWindow&) = delete;

private:
    xcb_connection_t* const connection_ = xcb_connect(nullptr, nullptr);

public:
    const std::uint32_t id = xcb_generate_id(connection_);
};

class PaneInForeignWindow : public DesktopTest {
protected:
    void SetUp() override
    {
        ASSERT_NO_FATAL_FAILURE(DesktopTest::SetUp());
        if (QGuiApplication::platformName() != "xcb")
            GTEST_SKIP() << "needs an X server";
    }
};

// A Qt host, but only the server knows what the user sees of it.
using PaneOnScreen = PaneInForeignWindow;

TEST_F(PaneOnScreen, FollowsItsSceneInAWindowThatIsOnTopFromNowOn)
{
    QWidget window, host(&window); // the inner one is native, since the player asks for its id
    window.resize(300, 200);
    host.resize(300, 200);
    window.show();
    const auto pane = openPane(reinterpret_cast<void*>(host.winId()));
    pane->setVisible(true);
    const auto shows = [&](Color24 color) {
        pane->setBackground(color);
        return waitFor([&] {
            const QPoint place = window.mapToGlobal(QPoint(100, 100));
            return window.screen()->grabWindow(0, place.x(), place.y(), 1, 1).toImage().pixelColor(0, 0) ==
                   QColor(color.red, color.green, color.blue);
        });
    };
    EXPECT_TRUE(shows(Color24::rgb(255, 0, 0)));
    window.setWindowFlag(Qt::WindowStaysOnTopHint);
    window.show();
    EXPECT_TRUE(shows(Color24::rgb(0, 255, 0)));
    EXPECT_TRUE(shows(Color24::rgb(0, 0, 255)));
}

void letPass(int milliseconds)
{
    waitFor([deadline = QDeadlineTimer(milliseconds)] { return deadline.hasExpired(); });
}

// As a window manager does while the user holds one of its keys, for the volume or the brightness.
TEST_F(PaneOnScreen, LendsItsKeys)
{
    struct Listener : Recorder {
        void focusGained() override { hasKeys = true; }
        void focusLost() override { hasKeys = false; }
        bool hasKeys = false;
    } listener;
    QWidget host;
    host.show();
    const auto pane = openPane(reinterpret_cast<void*>(host.winId()));
    pane->setVisible(true);
    pane->setFullScreen(true);
    pane->setListener(&listener);
    ASSERT_TRUE(waitFor([&] { return listener.hasKeys; }));

    const ForeignWindow other; // no grab needs it, but it is what takes the focus at the end
    for (const bool isGrab : {true, false}) {
        auto* const connection = xcb_connect(nullptr, nullptr);
        if (isGrab)
            std::free(xcb_grab_keyboard_reply(connection,
                                              xcb_grab_keyboard(connection, false, other.id, XCB_CURRENT_TIME,
                                                                XCB_GRAB_MODE_ASYNC, XCB_GRAB_MODE_ASYNC),
                                              nullptr));
        else
            xcb_set_input_focus(connection, XCB_INPUT_FOCUS_PARENT, other.id, XCB_CURRENT_TIME);
        xcb_flush(connection);
        letPass(700); // Qt waits for 400
        EXPECT_EQ(listener.hasKeys, isGrab);
        xcb_disconnect(connection);
    }
}

TEST_F(PaneInForeignWindow, BringsClicksAndKeys)
{
    const ForeignWindow window;
    const auto pane = openPane(reinterpret_cast<void*>(std::uintptr_t{window.id}));
    ASSERT_TRUE(pane);
    Recorder recorder;
    pane->setListener(&recorder);
    pane->setVisible(true);
    const QWindow* native = QApplication::topLevelWidgets().constFirst()->windowHandle();
    ASSERT_TRUE(waitFor([&] { return native->isExposed(); }));

    EXPECT_EQ(pane->findPoint({90, 90}), (PixelPoint{50, 60})); // before any event has told
    EXPECT_FALSE(pane->findPoint({30, 90}));
    ASSERT_EQ(std::system("xdotool mousemove 90 90 click 1"), 0);
    ASSERT_TRUE(waitFor([&] { return recorder.heard.size() == 2; }));
    EXPECT_EQ(pane->getPlace().origin, (PixelPoint{40, 30}));
    ASSERT_EQ(std::system("xdotool key b"), 0);
    ASSERT_TRUE(waitFor([&] { return recorder.heard.size() == 4; }));
    EXPECT_EQ(recorder.heard,
              (std::vector<Str>{"press left 50,60", "release left 50,60", "key 66", "key up 66"}));

    for (const bool fullScreen : {true, false}) {
        recorder.heard.clear();
        pane->setFullScreen(fullScreen);
        ASSERT_TRUE(waitFor([&] { return pane->isVisible(); }));
        ASSERT_EQ(std::system("xdotool click 1 key c"), 0);
        ASSERT_TRUE(waitFor([&] { return recorder.heard.size() == 4; }));
        EXPECT_EQ(recorder.heard.front(), fullScreen ? "press left 90,90" : "press left 50,60");
    }
}

bool paneHasKeys() { return focusOnServer() == QApplication::topLevelWidgets().constFirst()->winId(); }

bool clickAt(const char* place)
{
    return std::system(("xdotool mousemove " + Str(place) + " click 1").c_str()) == 0;
}

TEST_F(PaneInForeignWindow, GivesTheKeysBackWhenTheUserPressesBesideIt)
{
    struct Listener : Recorder {
        void focusLost() override { hasLost = true; }
        bool hasLost = false;
    } listener;
    const ForeignWindow program, area(program.id); // which leaves 40 points at the left and 30 at the top
    const auto pane = openPane(reinterpret_cast<void*>(std::uintptr_t{area.id}));
    pane->setListener(&listener);
    pane->setVisible(true);
    ASSERT_TRUE(waitFor([&] { return pane->isVisible(); }));
    ASSERT_TRUE(clickAt("200 150"));
    ASSERT_TRUE(waitFor(paneHasKeys));
    {
        const ForeignWindow other; // above it
        ASSERT_TRUE(clickAt("50 40"));
        letPass(100);
        EXPECT_TRUE(paneHasKeys());
    }
    ASSERT_TRUE(clickAt("50 40"));
    EXPECT_TRUE(waitFor([&] { return listener.hasLost; }));
    EXPECT_EQ(focusOnServer(), program.id);

    listener.heard.clear();
    ASSERT_TRUE(clickAt("200 150 key b")); // the key is the host's also while the pointer is in the pane
    ASSERT_TRUE(waitFor([&] { return listener.heard.size() >= 2; }));
    EXPECT_EQ(listener.heard.front(), "press left 120,90");
}

// The window manager knows nothing of the pane, and gives the focus to the window around it.
TEST_F(PaneInForeignWindow, HasTheKeysAgainWhenTheUserComesBackFromElsewhere)
{
    const ForeignWindow elsewhere, program, area(program.id);
    const auto pane = openPane(reinterpret_cast<void*>(std::uintptr_t{area.id}));
    pane->setVisible(true);
    ASSERT_TRUE(waitFor([&] { return pane->isVisible(); }));
    const auto focus = [](std::uint32_t window) {
        xcb_connection_t* const connection = xConnection();
        xcb_set_input_focus(connection, XCB_INPUT_FOCUS_PARENT, window, XCB_CURRENT_TIME);
        xcb_flush(connection);
        letPass(100);
    };
    ASSERT_TRUE(clickAt("200 150"));
    ASSERT_TRUE(waitFor(paneHasKeys));
    focus(elsewhere.id);
    EXPECT_EQ(focusOnServer(), elsewhere.id);
    focus(program.id);
    EXPECT_TRUE(paneHasKeys());

    focus(elsewhere.id);
    ASSERT_TRUE(clickAt("50 40")); // beside the pane
    focus(program.id);
    EXPECT_EQ(focusOnServer(), program.id);

    pane->setFullScreen(true);
    ASSERT_TRUE(waitFor([&] { return pane->isVisible(); }));
    focus(elsewhere.id);
    letPass(700); // Qt waits for 400
    pane->setFullScreen(false);
    letPass(100);
    EXPECT_EQ(focusOnServer(), elsewhere.id);
}

// In the middle of a click, the server tells nobody but the window's own toolkit of it.
TEST_F(PaneInForeignWindow, HearsWhatIsPressedInOthersHoweverShort)
{
    const ForeignWindow window;
    const auto heard = [](const char* command, Press::What what) {
        inputDevices().watchPresses(true);
        std::vector<Press> presses;
        EXPECT_EQ(std::system(command), 0);
        EXPECT_TRUE(waitFor([&] { return !(presses = inputDevices().takePresses()).empty(); }));
        inputDevices().watchPresses(false);
        return presses.size() == 1 && presses[0].what == what;
    };
    EXPECT_TRUE(heard("xdotool mousemove 90 90 click 1", Press::LeftRelease));
    EXPECT_TRUE(heard("xdotool click 3", Press::RightPress));
    EXPECT_TRUE(heard("xdotool key b Escape", Press::Escape));
    window.exchangeButtons();
    EXPECT_TRUE(heard("xdotool click 3", Press::LeftRelease));
    window.exchangeButtons();
}

// Though the server tells everybody of it, and before the pane hears.
TEST_F(PaneInForeignWindow, KeepsToItsListenerWhatIsPressedInIt)
{
    Recorder recorder;
    const ForeignWindow window;
    const auto pane = openPane(reinterpret_cast<void*>(std::uintptr_t{window.id}));
    pane->setListener(&recorder);
    pane->setVisible(true);
    ASSERT_TRUE(waitFor([&] { return pane->isVisible(); }));
    inputDevices().watchPresses(true);
    ASSERT_EQ(std::system("xdotool mousemove 90 90 click 1 click 3"), 0); // for that long, the player is busy
    std::size_t heardElsewhere = 0;
    EXPECT_TRUE(waitFor([&] {
        heardElsewhere += inputDevices().takePresses().size();
        return recorder.heard.size() >= 4;
    }));
    letPass(50);
    EXPECT_EQ(heardElsewhere + inputDevices().takePresses().size(), 0u);
    inputDevices().watchPresses(false);
}

TEST_F(PaneInForeignWindow, KnowsOfAReleaseThatNobodyTells)
{
    const ForeignWindow window;
    const auto pane = openPane(reinterpret_cast<void*>(std::uintptr_t{window.id}));
    pane->setVisible(true);
    ASSERT_TRUE(waitFor([&] { return pane->isVisible(); }));
    ASSERT_EQ(std::system("xdotool mousemove 90 90 mousedown 1"), 0);
    ASSERT_TRUE(waitFor([] { return inputDevices().isDown(Button::Left); }));
    inputDevices().watchPresses(true);
    pane->setVisible(false);
    QCoreApplication::processEvents();
    ASSERT_EQ(std::system("xdotool mouseup 1"), 0);
    EXPECT_TRUE(waitFor([] { return !inputDevices().takePresses().empty(); }));
    inputDevices().watchPresses(false);
}

// A tab that the user has left hides what is in it, and only the server knows.
TEST_F(PaneInForeignWindow, RestsWhileNobodyCanSeeIt)
{
    struct Waker : PaneListener {
        // News of an earlier change may come late, and wake it too soon.
        void paneUsed() override { isAwake = isAwake || pane->isVisible(); }
        const Pane* pane = nullptr;
        bool isAwake = false;
    } waker;
    const ForeignWindow tab, window(tab.id);
    const auto pane = openPane(reinterpret_cast<void*>(std::uintptr_t{window.id}));
    waker.pane = pane.get();
    pane->setVisible(true);
    ASSERT_TRUE(waitFor([&] { return pane->isVisible(); }));
    QCoreApplication::processEvents();
    pane->setListener(&waker);

    xcb_connection_t* const connection = xConnection();
    const auto countRequests = [=] { return xcb_no_operation(connection).sequence; };
    const unsigned before = countRequests();
    for (int tick = 0; tick < 100; ++tick)
        EXPECT_TRUE(pane->isVisible());
    EXPECT_EQ(countRequests(), before + 1) << "ticks would wait for the server";

    const ForeignWindow frame; // as a window manager puts around others, at any time
    xcb_reparent_window(connection, tab.id, frame.id, 0, 0);
    for (const ForeignWindow* const hidden : {&tab, &window, &frame}) {
        hidden->show(false);
        EXPECT_TRUE(waitFor([&] { return !pane->isVisible(); }));
        waker.isAwake = false;
        hidden->show(true);
        EXPECT_TRUE(waitFor([&] { return waker.isAwake; }));
        EXPECT_TRUE(pane->isVisible());
    }
}

int countTooltips()
{
    return static_cast<int>(std::ranges::count_if(QApplication::allWidgets(), [](const QWidget* widget) {
        return widget->isVisible() && widget->windowType() == Qt::ToolTip;
    }));
}

TEST_F(PaneInWidget, TakesItsTooltipAlong)
{
    const std::function<void()> ways[] = {[&] { host->hide(); }, [&] { host->showMinimized(); },
                                          [&] { pane->setFullScreen(true); }, [&] { pane.reset(); }};
    for (const auto& go : ways) {
        host->showNormal();
        pane->setTooltip("Soap");
        EXPECT_EQ(countTooltips(), 1);
        go();
        EXPECT_TRUE(waitFor([] { return countTooltips() == 0; }));
    }
}

// Warnings would go to the host's standard error.
TEST_F(PaneInForeignWindow, ShowsTooltipsInSilence)
{
    static std::vector<Str> warnings;
    const ForeignWindow window;
    const auto pane = openPane(reinterpret_cast<void*>(std::uintptr_t{window.id}));
    pane->setVisible(true);
    const auto before = qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString& text) {
        warnings.push_back(text.toStdString());
    });
    pane->setTooltip("Soap");
    EXPECT_EQ(countTooltips(), 1);
    pane->setTooltip({});
    EXPECT_EQ(countTooltips(), 0);
    qInstallMessageHandler(before);
    EXPECT_EQ(warnings, std::vector<Str>());
}

xcb_atom_t atomOf(xcb_connection_t* connection, std::string_view name)
{
    const std::unique_ptr<xcb_intern_atom_reply_t, decltype(&std::free)> reply(
        xcb_intern_atom_reply(connection, xcb_intern_atom(connection, false, name.size(), name.data()),
                              nullptr),
        &std::free);
    return reply->atom;
}

void setNumbers(xcb_connection_t* connection, std::uint32_t window, xcb_atom_t property,
                const std::vector<std::uint32_t>& numbers)
{
    xcb_change_property(connection, XCB_PROP_MODE_REPLACE, window, property, XCB_ATOM_CARDINAL, 32,
                        static_cast<std::uint32_t>(numbers.size()), numbers.data());
}

// Its toolkit keeps the mouse from its own windows, but not from this one.
TEST_F(PaneInForeignWindow, RestsWhileADialogOfTheHostWaitsForAnAnswer)
{
    struct Listener : Recorder {
        void pointerMoved(PixelPoint point) override { pointer = point; }
        PixelPoint pointer;
    } listener;
    const ForeignWindow window, dialog;
    dialog.show(false); // else it would lie above the pane
    const auto pane = openPane(reinterpret_cast<void*>(std::uintptr_t{window.id}));
    pane->setVisible(true);
    ASSERT_TRUE(waitFor([&] { return pane->isVisible(); }));
    pane->setListener(&listener);

    // What the toolkit and a window manager tell each other.
    xcb_connection_t* const connection = xConnection();
    const std::uint32_t root = xcb_setup_roots_iterator(xcb_get_setup(connection)).data->root;
    setNumbers(connection, window.id, atomOf(connection, "WM_STATE"), {1});
    setNumbers(connection, root, atomOf(connection, "_NET_CLIENT_LIST"), {window.id, dialog.id});
    setNumbers(connection, dialog.id, XCB_ATOM_WM_TRANSIENT_FOR, {window.id});
    const xcb_atom_t modal = atomOf(connection, "_NET_WM_STATE_MODAL");
    for (const bool isModal : {true, false}) {
        setNumbers(connection, dialog.id, atomOf(connection, "_NET_WM_STATE"), {isModal ? modal : 0});
        ASSERT_EQ(std::system("xdotool mousemove 90 90 click 1 mousemove 95 90"), 0);
        ASSERT_TRUE(waitFor([&] { return listener.pointer == PixelPoint{55, 60}; }));
        EXPECT_EQ(listener.heard.size(), isModal ? 0u : 2u);
        listener.pointer = {};
    }
}

// The window manager is told whose dialog it is, since Qt names a window of its own.
TEST_F(PaneInForeignWindow, StaysBeneathMessageBoxes)
{
    const ForeignWindow other, window;
    void* const hostWindow = reinterpret_cast<void*>(std::uintptr_t{window.id});
    const auto panes = {openPane(reinterpret_cast<void*>(std::uintptr_t{other.id})), openPane(hostWindow)};
    xcb_connection_t* const connection = xConnection();
    const xcb_atom_t managed = atomOf(connection, "WM_STATE"); // as a window manager marks its windows
    for (const std::uint32_t id : {other.id, window.id})
        setNumbers(connection, id, managed, {1});

    std::uint32_t owner = 0;
    const User user([&](QWidget& box) {
        const std::unique_ptr<xcb_get_property_reply_t, decltype(&std::free)> reply(
            xcb_get_property_reply(connection,
                                   xcb_get_property(connection, false, static_cast<xcb_window_t>(box.winId()),
                                                    XCB_ATOM_WM_TRANSIENT_FOR, XCB_ATOM_WINDOW, 0, 1),
                                   nullptr),
            &std::free);
        owner = *static_cast<const std::uint32_t*>(xcb_get_property_value(reply.get()));
        box.close();
    });
    showMessageBox({MessageBox::Info, "Qorin 3D", "Ready"}, hostWindow);
    EXPECT_EQ(owner, window.id);
}

} // namespace
} // namespace qorin
