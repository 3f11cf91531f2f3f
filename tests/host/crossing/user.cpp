#include "tests/host/crossing/user.h"

#include <QApplication>
#include <QPointer>
#include <QTest>

namespace crossing {

namespace {

// The window hears all that the mouse does until the button comes up.
QPointer<QWindow> pressed;
Qt::MouseButton button = Qt::NoButton; // that is down
Qt::KeyboardModifiers modifiers;       // of the keys that are down. Offscreen, each event has to tell them.

Qt::KeyboardModifier modifierOf(Qt::Key key)
{
    if (key == Qt::Key_Control)
        return Qt::ControlModifier;
    return key == Qt::Key_Shift ? Qt::ShiftModifier : Qt::NoModifier;
}

QWindow* windowUnderPointer() { return QGuiApplication::topLevelAt(QCursor::pos()); }

void send(QTest::MouseAction action, QWindow* window)
{
    if (window)
        QTest::mouseEvent(action, window, button, modifiers, window->mapFromGlobal(QCursor::pos()));
}

} // namespace

void moveTo(QWidget& window, QPoint point)
{
    QCursor::setPos(window.mapToGlobal(point));
    QCoreApplication::processEvents();
}

void press(QWidget& window, Qt::MouseButton which, QPoint point)
{
    release();
    window.activateWindow();
    moveTo(window, point);
    pressed = windowUnderPointer(); // perhaps a full screen, or a menu
    button = which;
    send(QTest::MousePress, pressed);
}

void release()
{
    if (button != Qt::NoButton)
        send(QTest::MouseRelease, pressed ? pressed.get() : windowUnderPointer());
    button = Qt::NoButton;
}

void keyDown(Qt::Key key)
{
    modifiers |= modifierOf(key);
    if (QWindow* const window = QGuiApplication::focusWindow())
        QTest::simulateEvent(window, true, key, modifiers, {}, false);
}

void keyUp(Qt::Key key)
{
    modifiers &= ~Qt::KeyboardModifiers(modifierOf(key));
    if (QWindow* const window = QGuiApplication::focusWindow())
        QTest::simulateEvent(window, false, key, modifiers, {}, false);
}

QWidget* openDialog()
{
    QWidget* const menu = QApplication::activePopupWidget();
    return menu ? menu : QApplication::activeModalWidget();
}

void closeDialogs()
{
    while (QWidget* const dialog = openDialog())
        QTest::keyClick(dialog, Qt::Key_Escape);
}

} // namespace crossing
