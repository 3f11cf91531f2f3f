#include "platform/plain_text.h"

#include <QLabel>

namespace qorin {

void showPlainText(QLabel& label, const Str& text)
{
    constexpr int WidestLine = 400; // in pixels
    label.setTextFormat(Qt::PlainText);
    label.setText(QString::fromStdString(text));
    label.setWordWrap(false);
    label.setWordWrap(label.sizeHint().width() > WidestLine);
}

} // namespace qorin
