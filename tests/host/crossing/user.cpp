#include "tests/host/crossing/user.h"

#include <QApplication>
#include <QPointer>
#include <QTest>

namespace crossing {

namespace {

// The window hears all that the mouse does until the button comes up.
QPointer<QWindow> pressed;
Qt::MouseButton button = Qt::NoButton; // that is down

QWindow* windowUnderPointer() { return QGuiApplication::topLevelAt(QCursor::pos()); }

void send(QTest::MouseAction action, QWindow* window)
{
    if (window)
        QTest::mouseEvent(action, window, button, {}, window->mapFromGlobal(QCursor::pos()));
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
    if (QWindow* const window = QGuiApplication::focusWindow())
        QTest::keyPress(window, key);
}

void keyUp(Qt::Key key)
{
    if (QWindow* const window = QGuiApplication::focusWindow())
        QTest::keyRelease(window, key);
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
