// Somebody who does something with the next message box or menu, as soon as it is open: while it is, the test
// itself waits for the answer.
#pragma once

#include "platform/one_shot_timer.h"

#include <QApplication>
#include <QKeyEvent>
#include <QWidget>

#include <functional>
#include <utility>

namespace qorin {

inline QWidget* openDialog()
{
    QWidget* menu = QApplication::activePopupWidget();
    return menu ? menu : QApplication::activeModalWidget();
}

class User {
public:
    explicit User(std::function<void(QWidget&)> action)
        : action_(std::move(action)),
          timer_([this] { look(); })
    {
        timer_.start(1);
    }

private:
    void look()
    {
        if (QWidget* dialog = openDialog())
            action_(*dialog);
        else
            timer_.start(1);
    }

    const std::function<void(QWidget&)> action_;
    OneShotTimer timer_;
};

inline void pressInDialog(Qt::Key key)
{
    for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease})
        if (QWidget* dialog = openDialog()) {
            QKeyEvent event(type, key, Qt::NoModifier);
            QApplication::sendEvent(dialog, &event);
        }
}

} // namespace qorin
