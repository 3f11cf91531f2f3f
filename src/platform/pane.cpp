#include "platform/pane.h"

#include "core/attempt.h"
#include "core/trace.h"
#include "platform/host_window.h"
#include "platform/keyboard.h"
#include "platform/press_watch.h"
#include "platform/qt_images.h"
#include "platform/tooltip.h"
#include "platform/x_server.h"

#include <QApplication>
#include <QFocusEvent>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QPointer>
#include <QScreen>
#include <QWindow>

#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>
#include <utility>

namespace qorin {

namespace {

Qt::CursorShape shapeOf(Cursor cursor)
{
    switch (cursor) {
    case Cursor::Hand:
        return Qt::PointingHandCursor;
    case Cursor::Cross:
        return Qt::CrossCursor;
    case Cursor::Invisible:
        return Qt::BlankCursor;
    default:
        return Qt::ArrowCursor;
    }
}

bool isUse(const QEvent& event)
{
    switch (event.type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseMove:
    case QEvent::Leave:
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
    case QEvent::FocusOut:
    case QEvent::Close:
    case QEvent::Show:
    case QEvent::Resize:
        return true;
    default:
        return false;
    }
}

class PaneWidget final : public QWidget {
public:
    PaneWidget()
    {
        setObjectName("QorinPane");
        // Not WA_OpaquePaintEvent, which saves a tenth of a millisecond: Qt 6.4 would show nothing any more
        // once the host's window has been put on top of all others.
        setAttribute(Qt::WA_NoSystemBackground);
        setMouseTracking(true);
        setFocusPolicy(Qt::TabFocus); // a click brings it, too, unless a dialog of the host is open
        setCursor(Qt::ArrowCursor);   // not the host's, which may mean something else
        hide();                       // else it would be shown together with the host's window
    }

    // Qt must let go of the native window before the host's window object goes, which would take it along.
    ~PaneWidget() override { destroy(); }

    bool enter(WId hostWindow)
    {
        host_ = enterHostWindow(hostWindow, *this);
        return host_ != nullptr;
    }

    void coverScreenOf(const PaneWidget& other)
    {
        QScreen& screen = other.host_->screen();
        host_ = enterScreen(screen, *this);
        origin_ = {screen.geometry().x(), screen.geometry().y()};
    }

    // Shows from now on what the other one has shown, and has its listener.
    void takeOver(PaneWidget& other, bool isShown)
    {
        listener_ = other.listener_;
        owner_ = other.owner_;
        background_ = other.background_;
        picture_ = other.picture_;
        figures_ = other.figures_;
        setCursor(other.cursor());
        if (!isShown)
            return;
        show();
        if (!other.isFullScreen() || other.isActiveWindow()) { // else the user has gone to another window
            activateWindow();
            takeFocus();
        }
        other.hide();
    }

    void setListener(PaneListener* listener)
    {
        listener_ = listener;
        owner_ = TraceOwnership::current();
    }
    void takeFocus() { host_->focusPane(); }

    bool isSeen()
    {
        const QWidget& top = *window(); // which Qt calls visible while it is minimised
        const bool isSeen = isVisible() && !top.isMinimized() && top.windowHandle() &&
                            top.windowHandle()->isExposed() && host_->isShown();
        isResting_ = !isSeen;
        return isSeen;
    }

    void setBackground(Color24 color)
    {
        if (std::exchange(background_, color) != color)
            update();
    }

    // A window may end in the middle of a pixel. Rounding up leaves no uncovered line.
    PictureSize pixelSize() const
    {
        const auto pixels = [scale = devicePixelRatioF()](int length) {
            return std::max(1, static_cast<int>(std::ceil(length * scale)));
        };
        return {pixels(width()), pixels(height())};
    }

    void showPicture(std::shared_ptr<const Picture24> picture)
    {
        picture_ = std::move(picture);
        update();
    }

    void setFigures(std::vector<Figure> figures)
    {
        if (figures == figures_)
            return;
        figures_ = std::move(figures);
        update();
    }

    void setTooltip(const Str& text)
    {
        if (text.empty())
            return tooltip_.reset();
        if (!tooltip_)
            tooltip_ = std::make_unique<Tooltip>(*this);
        tooltip_->showAtPointer(text);
    }

    PanePlace place() const { return {origin_, pixelSize(), static_cast<float>(devicePixelRatioF())}; }

    std::optional<PixelPoint> findPoint(QPoint onScreen) const
    {
        if (QApplication::widgetAt(onScreen) != this)
            return std::nullopt;
        const QPoint point = mapFromGlobal(onScreen);
        return PixelPoint{point.x(), point.y()};
    }

    // The owner is done with it. Inside one of its own events, which Qt goes on with afterwards, the widget
    // only disappears, and is deleted later.
    void retire()
    {
        listener_ = nullptr;
        clearFocus(); // and with it the keys that are held
        retired_ = true;
        if (eventsUnderWay_ == 0)
            delete this;
        else
            hide();
    }

protected:
    bool event(QEvent* event) override
    {
        const QPointer<PaneWidget> self(this); // a Qt host may delete its window, and this with it
        const auto owner = owner_;
        const TraceOwnership ownership(owner.get());
        bool handled = true;
        ++eventsUnderWay_;
        attempt("An event of the pane", [&] {
            handled = QWidget::event(event);
            if (self && listener_ && (isUse(*event) || (event->type() == QEvent::Paint && isOutdated())))
                listener_->paneUsed();
        });
        if (self && --eventsUnderWay_ == 0 && retired_)
            callFromLoop(*this, [this] { delete this; });
        return handled;
    }

    void paintEvent(QPaintEvent* /*event*/) override
    {
        QPainter painter(this);
        if (!picture_ || picture_->getSize() != pixelSize())
            painter.fillRect(rect(), QColor(background_.red, background_.green, background_.blue));
        if (picture_) {
            QImage image = toQImage(picture_->pixels());
            image.setDevicePixelRatio(devicePixelRatioF());
            painter.drawImage(QPoint(), image);
        }
        paintFigures(painter, figures_);
    }

    void mousePressEvent(QMouseEvent* event) override
    {
        const auto button = buttonOf(*event);
        isBlocked_ = host_->isBlocked();
        if (!button || isBlocked_)
            return;
        host_->focusPane();
        PressWatch::leaveToPane(*event);
        if (listener_)
            listener_->buttonPressed(*button, pointOf(*event));
    }

    void mouseReleaseEvent(QMouseEvent* event) override
    {
        const auto button = buttonOf(*event);
        if (!button || isBlocked_)
            return;
        PressWatch::leaveToPane(*event);
        if (listener_)
            listener_->buttonReleased(*button, pointOf(*event));
    }

    void mouseMoveEvent(QMouseEvent* event) override
    {
        if (listener_)
            listener_->pointerMoved(pointOf(*event));
    }

    // Goes on to a Qt host, which may have something to scroll.
    void wheelEvent(QWheelEvent* event) override
    {
        event->ignore();
        wheelWay_ += event->angleDelta().y(); // fine wheels send parts of a step
        const int steps = wheelWay_ / QWheelEvent::DefaultDeltasPerStep;
        wheelWay_ %= QWheelEvent::DefaultDeltasPerStep;
        if (steps && listener_ && !host_->isBlocked())
            listener_->wheelTurned(steps);
    }

    void keyPressEvent(QKeyEvent* event) override
    {
        const int key = keyNumber(*event);
        if (key == 0)
            return QWidget::keyPressEvent(event);
        const QPointer<PaneWidget> self(this);
        heldKeys().set(key);
        if (listener_)
            listener_->keyPressed(key);
        if (self && hasFocus())
            followTab(*event);
    }

    void keyReleaseEvent(QKeyEvent* event) override
    {
        const int key = keyNumber(*event);
        if (key == 0)
            return QWidget::keyReleaseEvent(event);
        if (!event->isAutoRepeat()) // or the key is still down
            release(key);
    }

    // Qt would go on to the next widget before the host has heard of the key: see followTab.
    bool focusNextPrevChild(bool /*next*/) override { return false; }

    void focusInEvent(QFocusEvent* /*event*/) override
    {
        if (listener_)
            listener_->focusGained();
    }

    void focusOutEvent(QFocusEvent* event) override
    {
        const QPointer<PaneWidget> self(this);
        for (std::size_t key = 0; self && key < heldKeys().size(); ++key) // they come up elsewhere
            release(static_cast<int>(key));
        if (self && listener_ && isVisible() && event->reason() != Qt::PopupFocusReason)
            listener_->focusLost();
    }

    void closeEvent(QCloseEvent* event) override
    {
        // A host could not quit while one of the windows stays. Where the user has closed a full screen, the
        // listener goes back into the host's window.
        event->setAccepted(isFullScreen());
        if (listener_)
            listener_->closeAsked();
    }

    // The tooltip is a window of its own, which Qt would leave where it is.
    void hideEvent(QHideEvent* /*event*/) override { tooltip_.reset(); }

    void leaveEvent(QEvent* /*event*/) override
    {
        if (listener_)
            listener_->pointerLeft();
    }

private:
    void followTab(const QKeyEvent& event)
    {
        const bool isBack = event.key() == Qt::Key_Backtab;
        if ((isBack || event.key() == Qt::Key_Tab) &&
            !(event.modifiers() & (Qt::ControlModifier | Qt::AltModifier)))
            QWidget::focusNextPrevChild(!isBack);
    }

    // For keys only that went down here: a menu or a dialog closes at a press, and the release comes here.
    void release(int key)
    {
        if (!heldKeys()[key])
            return;
        heldKeys().reset(key);
        if (listener_)
            listener_->keyReleased(key);
    }

    // Whoever keeps the picture up to date has stopped when nobody saw it.
    bool isOutdated()
    {
        return std::exchange(isResting_, false) || (picture_ && picture_->getSize() != pixelSize());
    }

    // Only events know where the pane is on the screen when its window belongs to another toolkit.
    PixelPoint pointOf(const QMouseEvent& event)
    {
        const QPoint point = event.position().toPoint(),
                     origin = (event.globalPosition() - event.position()).toPoint();
        origin_ = {origin.x(), origin.y()};
        return {point.x(), point.y()};
    }

    std::unique_ptr<HostWindow> host_;
    PaneListener* listener_ = nullptr;
    std::shared_ptr<TraceOwner> owner_; // of what the listener does
    PixelPoint origin_;
    Color24 background_;
    std::shared_ptr<const Picture24> picture_;
    std::vector<Figure> figures_;
    std::unique_ptr<Tooltip> tooltip_; // while there is one
    bool isResting_ = false;
    bool isBlocked_ = false; // since the last press
    int wheelWay_ = 0;       // of the step that has begun
    int eventsUnderWay_ = 0;
    bool retired_ = false;
};

class DesktopPane final : public Pane {
public:
    explicit DesktopPane(PaneWidget* widget) : widget_(widget) {}

    ~DesktopPane() override
    {
        forEach([](PaneWidget& widget) { widget.retire(); });
    }

    void setListener(PaneListener* listener) override
    {
        forEach([=](PaneWidget& widget) { widget.setListener(listener); });
    }

    void setVisible(bool visible) override
    {
        if (!widget_)
            return;
        isShown_ = visible;
        widget_->setVisible(visible);
        // Inside the host's window only: whether that has the keys is up to the user.
        if (visible)
            widget_->setFocus();
    }

    bool isVisible() const override { return widget_ && widget_->isSeen(); }

    void setFullScreen(bool fullScreen) override
    {
        if (fullScreen == isFullScreen_ || !widget_)
            return;
        if (fullScreen && QApplication::activeModalWidget()) // would lie behind it, and alone has input
            return;
        isFullScreen_ = fullScreen;
        if (fullScreen) {
            waiting_ = std::exchange(widget_, new PaneWidget);
            widget_->coverScreenOf(*waiting_);
            widget_->takeOver(*waiting_, isShown_);
            QObject::connect(waiting_, &QObject::destroyed, widget_, &QWidget::close);
        } else {
            PaneWidget* const left = std::exchange(widget_, std::exchange(waiting_, nullptr));
            if (widget_)
                widget_->takeOver(*left, isShown_);
            left->retire();
        }
    }

    bool isFullScreen() const override { return isFullScreen_; }

    void setFocus() override
    {
        if (widget_)
            widget_->takeFocus();
    }

    PanePlace getPlace() const override { return widget_ ? widget_->place() : PanePlace{{}, {1, 1}, 1}; }

    std::optional<PixelPoint> findPoint(PixelPoint onScreen) const override
    {
        return widget_ ? widget_->findPoint({onScreen.x, onScreen.y}) : std::nullopt;
    }

    void showPicture(std::shared_ptr<const Picture24> picture) override
    {
        if (widget_)
            widget_->showPicture(std::move(picture));
    }

    void paintNow() override
    {
        if (!widget_)
            return;
        widget_->repaint();
        flushToServer();
    }

    void setBackground(Color24 color) override
    {
        if (widget_)
            widget_->setBackground(color);
    }

    void setFigures(std::vector<Figure> figures) override
    {
        if (widget_)
            widget_->setFigures(std::move(figures));
    }

    void setCursor(Cursor cursor) override
    {
        if (widget_)
            widget_->setCursor(shapeOf(cursor));
    }

    void setTooltip(const Str& text) override
    {
        if (widget_)
            widget_->setTooltip(text);
    }

private:
    void forEach(const std::function<void(PaneWidget&)>& act)
    {
        for (const QPointer<PaneWidget>& widget : {widget_, waiting_})
            if (widget)
                act(*widget);
    }

    // A Qt host's window takes its pane with it.
    QPointer<PaneWidget> widget_;
    QPointer<PaneWidget> waiting_; // hidden in the host's window, while the other one covers a screen
    bool isShown_ = false, isFullScreen_ = false;
};

} // namespace

std::unique_ptr<Pane> openPane(void* hostWindow)
{
    auto widget = std::make_unique<PaneWidget>();
    const auto id = reinterpret_cast<WId>(hostWindow);
    if (!widget->enter(id)) {
        traceMessage("No window has the id 0x" + QString::number(id, 16).toStdString() +
                     ", or it has not reached the X server yet");
        return nullptr;
    }
    return std::make_unique<DesktopPane>(widget.release());
}

} // namespace qorin
