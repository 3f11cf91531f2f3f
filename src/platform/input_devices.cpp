#include "platform/input_devices.h"

#include "core/chrono.h"
#include "platform/keyboard.h"
#include "platform/press_watch.h"
#include "platform/x_server.h"

#include <QCursor>
#include <QGuiApplication>
#include <QScreen>

#include <optional>
#include <utility>

namespace qorin {

namespace {

class DesktopDevices final : public InputDevices {
public:
    PixelPoint pointer() const override
    {
        const QPoint position = QCursor::pos();
        return {position.x(), position.y()};
    }

    PixelPoint screenSize() const override
    {
        const QSize size = QGuiApplication::primaryScreen()->virtualSize();
        return {size.width(), size.height()};
    }

    bool movePointer(PixelPoint point) override
    {
        QCursor::setPos(point.x, point.y);
        return pointer() == point;
    }

    bool isDown(Button button) const override
    {
        return QGuiApplication::mouseButtons().testFlag(button == Button::Left ? Qt::LeftButton
                                                                               : Qt::RightButton);
    }

    bool isKeyDown(int key) const override
    {
        if (key == key::Escape)
            return heldKeys()[key::Escape] || isEscapeDownOnServer();
        const Qt::KeyboardModifiers modifiers = QGuiApplication::queryKeyboardModifiers();
        switch (key) {
        case key::Shift:
            return modifiers.testFlag(Qt::ShiftModifier);
        case key::Control:
            return modifiers.testFlag(Qt::ControlModifier);
        case key::Alt:
            return modifiers.testFlag(Qt::AltModifier);
        default:
            return key > 0 && key < static_cast<int>(heldKeys().size()) && heldKeys()[key];
        }
    }

    void watchPresses(bool watch) override
    {
        watch_.reset();
        if (watch)
            watch_.emplace();
    }
    std::vector<Press> takePresses() override { return watch_ ? watch_->take() : std::vector<Press>(); }

    double milliseconds() const override { return steadyMilliseconds(); }

private:
    std::optional<PressWatch> watch_;
};

InputDevices* replacement = nullptr;

} // namespace

InputDevices& inputDevices()
{
    static DesktopDevices desktop;
    return replacement ? *replacement : desktop;
}

InputDevices* replaceInputDevices(InputDevices* devices) { return std::exchange(replacement, devices); }

} // namespace qorin
