// What the user does in a text or a list counts when he leaves it.
#pragma once

#include <QApplication>

namespace qorin {

// When a control has lost the focus. A menu or a list that opens gives it back. And what is in a control that
// its owner has disabled may be meant for something else by now.
inline bool isLeftByUser(const QWidget& control)
{
    return control.isEnabled() && !QApplication::activePopupWidget();
}

} // namespace qorin
