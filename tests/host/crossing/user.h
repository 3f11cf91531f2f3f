// The hands of a user on the mouse and the keyboard. Qt gives his events to whom they belong, as from a
// desktop.
#pragma once

#include <QPoint>
#include <QWidget>

namespace crossing {

// Points are in the window.
void press(QWidget& window, Qt::MouseButton button, QPoint point);
void moveTo(QWidget& window, QPoint point);
// Whatever buttons are down.
void release();
// The left one stays down where it is.
void clickRight(QWidget& window, QPoint point);

void keyDown(Qt::Key key);
void keyUp(Qt::Key key);

// A message box, another dialog or a menu; null when there is none.
QWidget* openDialog();
void closeDialogs();

// An entry of the open menu, or a button of the message box. Nothing happens where it is missing or grey.
void choose(const QString& text);
// Answers a dialog that asks for a file, or for a folder.
void type(const QString& name);

} // namespace crossing
