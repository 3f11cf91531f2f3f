#include "platform/tooltip.h"

#include "platform/plain_text.h"

#include <QCursor>
#include <QGuiApplication>
#include <QScreen>
#include <QToolTip>

#include <algorithm>

namespace qorin {

namespace {

// From the pointer to the corner of the text, so that neither hides the other.
constexpr QPoint Distance{20, 10};

} // namespace

// Not QToolTip, which closes itself after a while and at every key. And no child of a pane in a window of
// another toolkit: Qt would name the pane to the desktop as the window that this belongs to, and complain
// that it is none.
Tooltip::Tooltip(QWidget& pane) : QLabel(pane.isWindow() ? nullptr : &pane, Qt::ToolTip)
{
    setPalette(QToolTip::palette());
    setFont(QToolTip::font());
    setFrameStyle(QFrame::Box);
    setMargin(2);
    setAlignment(Qt::AlignCenter);
    setAttribute(Qt::WA_TransparentForMouseEvents);
    setAttribute(Qt::WA_ShowWithoutActivating);
}

void Tooltip::showAtPointer(const Str& text)
{
    showPlainText(*this, text.ends_with('\n') ? text.substr(0, text.size() - 1) : text);
    adjustSize();
    const QPoint pointer = QCursor::pos();
    const QScreen* const screen = QGuiApplication::screenAt(pointer);
    const QRect place = (screen ? screen : this->screen())->geometry();
    const QPoint last = place.bottomRight() - QPoint(width(), height()) - Distance;
    move(QPoint(std::min(pointer.x(), last.x()), std::min(pointer.y(), last.y())) + Distance);
    show();
}

} // namespace qorin
