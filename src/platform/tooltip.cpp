#include "platform/tooltip.h"

#include <QCursor>
#include <QGuiApplication>
#include <QScreen>
#include <QToolTip>

#include <algorithm>

namespace qorin {

namespace {

// From the pointer to the corner of the text, so that neither hides the other.
constexpr QPoint Distance{20, 10};

constexpr int LongestLine = 400;

} // namespace

// Not QToolTip, which closes itself after a while and at every key.
Tooltip::Tooltip(QWidget& pane) : QLabel(&pane, Qt::ToolTip)
{
    setTextFormat(Qt::PlainText); // the texts of a model are no markup
    setPalette(QToolTip::palette());
    setFont(QToolTip::font());
    setFrameStyle(QFrame::Box);
    setMargin(2);
    setAttribute(Qt::WA_TransparentForMouseEvents);
    setAttribute(Qt::WA_ShowWithoutActivating);
}

void Tooltip::showAtPointer(const Str& text)
{
    setText(QString::fromStdString(text));
    setWordWrap(false);
    setWordWrap(sizeHint().width() > LongestLine);
    adjustSize();
    const QPoint pointer = QCursor::pos();
    const QScreen* const screen = QGuiApplication::screenAt(pointer);
    const QRect place = (screen ? screen : this->screen())->geometry();
    const QPoint last = place.bottomRight() - QPoint(width(), height()) - Distance;
    move(QPoint(std::min(pointer.x(), last.x()), std::min(pointer.y(), last.y())) + Distance);
    show();
}

} // namespace qorin
