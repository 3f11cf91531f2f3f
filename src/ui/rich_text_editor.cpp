#include "ui/rich_text_editor.h"

#include "platform/popup_menu.h"
#include "ui/focus_loss.h"

#include <QPointer>

#include <utility>

namespace qorin {

namespace {

// QTextEdit::toPlainText would turn blanks that must not break a line into ordinary ones.
Str textOf(const QTextDocument& document)
{
    return document.toRawText()
        .replace(QChar::ParagraphSeparator, u'\n')
        .replace(QChar::LineSeparator, u'\n')
        .toStdString();
}

} // namespace

RichTextEditor::RichTextEditor(ControllerLink controller, QWidget* parent)
    : QTextEdit(parent),
      controller_(std::move(controller))
{
    setAcceptRichText(false); // the controller gets the text alone
}

void RichTextEditor::setText(const Str& text)
{
    if (text == text_)
        return;
    text_ = text;
    setPlainText(QString::fromStdString(text));
}

void RichTextEditor::focusOutEvent(QFocusEvent* event)
{
    QTextEdit::focusOutEvent(event);
    if (!isLeftByUser(*this))
        return;
    const Str text = textOf(*document());
    text_ = text; // the controller may set another one
    controller_.tell(&IWidgetController::textCommitted, text);
}

void RichTextEditor::contextMenuEvent(QContextMenuEvent* /*event*/)
{
    enum Command { Cut = 1, Copy, Paste, SelectAll };
    Menu menu{{Copy, "Copy"}, {}, {SelectAll, "SelectAll"}};
    if (!isReadOnly()) {
        menu.insert(menu.begin(), {Cut, "Cut"});
        menu.insert(menu.begin() + 2, {Paste, "Paste", canPaste()});
    }
    const auto choose = [self = QPointer<RichTextEditor>(this)](int choice) {
        if (!self) // the event loop has run
            return;
        switch (choice) {
        case Cut:
            return self->cut();
        case Copy:
            return self->copy();
        case Paste:
            return self->paste();
        default:
            return self->selectAll();
        }
    };
    showPopupMenu(menu, reinterpret_cast<void*>(window()->winId()), choose);
}

} // namespace qorin
