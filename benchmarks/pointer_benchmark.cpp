// How long somebody waits who turns a shop of 2,000 products with the mouse: from a step of the pointer until
// the window shows it. Beside it, the frame alone.
#include "platform/desktop.h"
#include "platform/input_devices.h"
#include "platform/pane.h"
#include "player/qorin_player_application.h"
#include "shelves.h"
#include "tools/tool_table.h"
#include "view/qorin_view.h"

#include <QApplication>
#include <QMouseEvent>
#include <QWidget>
#include <benchmark/benchmark.h>

namespace qorin {
namespace {

struct Host : IQorinPlayerControl {
    void signal(const Str&) override {}
    const Str& getInitText() const override { return folder; }
    Str askText() override { return {}; }

    const Str folder;
};

// Holds the left button down.
class Mouse final : public InputDevices {
public:
    Mouse() { replaceInputDevices(this); }
    ~Mouse() override { replaceInputDevices(nullptr); }

    PixelPoint pointer() const override { return position; }
    PixelPoint screenSize() const override { return {1920, 1080}; }
    bool movePointer(PixelPoint) override { return false; }
    bool isDown(Button button) const override { return button == Button::Left; }
    void watchPresses(bool) override {}
    std::vector<Press> takePresses() override { return {}; }
    bool isKeyDown(int) const override { return false; }
    double milliseconds() const override { return real_.milliseconds(); }

    PixelPoint position{900, 500};

private:
    InputDevices& real_ = inputDevices();
};

class Visitor : public QObject {
public:
    Visitor()
    {
        window_.resize(1920, 1080);
        window_.show();
        player_ = std::make_shared<QorinPlayerApplication>(
            std::make_unique<Host>(), [&](IQorinApplication& player) {
                return std::make_unique<QorinView>(openPane(reinterpret_cast<void*>(window_.winId())),
                                                   player);
            });
        player_->getUniverse()->mergeFrom(shelves_.universe);
        IQorinView& view = player_->getView();
        view.showObject(shelves_.scene, IQorinView::KeepViewPoint);
        static_cast<VisuParamsAttributes&>(view.getVisuParams()) = shelves_.cameraOf(0);
        view.getInput().setActivity(ToolId::CameraOrbit);

        pane_ = window_.findChild<QWidget*>("QorinPane");
        pane_->installEventFilter(this);
        waitForFrame();
        tell(QEvent::MouseButtonPress);
        turn();
    }
    ~Visitor() override { player_->close(); }

    // A step of the pointer, until it is seen.
    void turn()
    {
        mouse_.position.x += step_;
        step_ = -step_;
        tell(QEvent::MouseMove);
        waitForFrame();
    }

    void drawFrame()
    {
        VisuParamsX& camera = player_->getView().getVisuParams();
        camera.setOrientation(camera.getOrientation() + Vect3{step_ > 0 ? 0.01f : -0.01f, 0, 0});
        step_ = -step_;
        player_->getView().runFrame();
    }

private:
    void tell(QEvent::Type type)
    {
        const QPointF point(mouse_.position.x, mouse_.position.y);
        QMouseEvent event(type, point, pane_->mapToGlobal(point), Qt::LeftButton, Qt::LeftButton,
                          Qt::NoModifier);
        QApplication::sendEvent(pane_, &event);
    }

    void waitForFrame()
    {
        const int before = player_->getView().getFrameCount();
        while (paintedFrames_ <= before)
            QApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }

    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() == QEvent::Paint)
            paintedFrames_ = player_->getView().getFrameCount();
        return false;
    }

    Mouse mouse_;
    Shelves shelves_{Shelves::Shop};
    QWidget window_;
    std::shared_ptr<QorinPlayerApplication> player_;
    QWidget* pane_;
    int paintedFrames_ = 0, step_ = 20;
};

void turnShop(benchmark::State& state, void (Visitor::*step)())
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    if (!joinDesktop())
        return state.SkipWithError("there is no desktop");
    Visitor visitor;
    for (auto _ : state)
        (visitor.*step)();
}
BENCHMARK_CAPTURE(turnShop, PointerToWindow, &Visitor::turn)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(turnShop, FrameAlone, &Visitor::drawFrame)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace
} // namespace qorin
