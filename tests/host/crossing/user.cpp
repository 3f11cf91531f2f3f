#include "tests/host/crossing/user.h"

#include <QAbstractButton>
#include <QApplication>
#include <QFileDialog>
#include <QLineEdit>
#include <QMenu>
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

// In the menu itself, or else in one of those inside. Behind a tab, an entry has its key.
QAction* findEntry(const QMenu& menu, const QString& text)
{
    for (QAction* const entry : menu.actions())
        if (!entry->menu() && entry->isEnabled() && entry->text().section('\t', 0, 0) == text)
            return entry;
    for (const QAction* const entry : menu.actions())
        if (QAction* const inside = entry->menu() ? findEntry(*entry->menu(), text) : nullptr)
            return inside;
    return nullptr;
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

void clickRight(QWidget& window, QPoint point)
{
    moveTo(window, point);
    for (const QTest::MouseAction action : {QTest::MousePress, QTest::MouseRelease})
        if (QWindow* const under = windowUnderPointer())
            QTest::mouseEvent(action, under, Qt::RightButton, {}, under->mapFromGlobal(QCursor::pos()));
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

void choose(const QString& text)
{
    if (auto* const menu = qobject_cast<QMenu*>(QApplication::activePopupWidget())) {
        const QPointer<QAction> entry = findEntry(*menu, text);
        menu->close();
        if (entry)
            entry->trigger();
    } else if (const QWidget* const box = QApplication::activeModalWidget())
        for (QAbstractButton* const button : box->findChildren<QAbstractButton*>())
            if (button->text().remove('&') == text)
                return button->click();
}

void type(const QString& name)
{
    auto* const dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
    if (auto* const line = dialog ? dialog->findChild<QLineEdit*>("fileNameEdit") : nullptr) {
        line->setText(name);
        QMetaObject::invokeMethod(dialog, "accept");
    }
}

} // namespace crossing
