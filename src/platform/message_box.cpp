#include "platform/message_box.h"

#include <QMessageBox>

#include <utility>

namespace qorin {

namespace {
MessageBoxAnswerer replacement;
}

void showInfoBox(std::string_view title, std::string_view text)
{
    if (const MessageBoxAnswerer answerer = replacement) { // may replace itself
        answerer({MessageBox::Info, Str(title), Str(text)});
        return;
    }
    QMessageBox box(QMessageBox::Information, QString::fromUtf8(title), QString::fromUtf8(text));
    box.setTextFormat(Qt::PlainText);
    box.exec();
}

MessageBoxAnswerer replaceMessageBoxes(MessageBoxAnswerer answerer)
{
    return std::exchange(replacement, std::move(answerer));
}

} // namespace qorin
