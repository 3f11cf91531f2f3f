#include "ui/text_editor.h"

#include "ui/focus_loss.h"

#include <QApplication>
#include <QPointer>

#include <utility>

namespace qorin {

TextEditor::TextEditor(ControllerLink controller, bool isReadOnly, QWidget* parent)
    : QLineEdit(parent),
      controller_(std::move(controller)),
      isAlwaysReadOnly_(isReadOnly)
{
    setReadOnly(isReadOnly);
}

void TextEditor::setState(const Str& text, bool readOnly)
{
    if (text != text_) {
        text_ = text;
        setText(QString::fromStdString(text));
        setCursorPosition(0); // so that a long text shows its beginning
    }
    setReadOnly(readOnly || isAlwaysReadOnly_);
}

void TextEditor::keyPressEvent(QKeyEvent* event)
{
    const QPointer<TextEditor> self(this); // the controller may end the form, and show a dialog meanwhile
    if (!controller_.tell(&IWidgetController::onKeyDown, *event) && self)
        QLineEdit::keyPressEvent(event);
}

void TextEditor::focusOutEvent(QFocusEvent* event)
{
    QLineEdit::focusOutEvent(event);
    if (isReadOnly() || !isLeftByUser(*this))
        return;
    const Str text = this->text().toStdString();
    text_ = text; // the controller may set another one
    controller_.tell(&IWidgetController::textCommitted, text);
}

bool TextEditor::isAt(PixelPoint onScreen) const
{
    return QApplication::widgetAt(onScreen.x, onScreen.y) == this;
}

bool TextEditor::canDrop(const DragAndDropAble& payload)
{
    return controller_.tell(&IWidgetController::canDrop, payload);
}

bool TextEditor::drop(const DragAndDropAble& payload)
{
    return controller_.tell(&IWidgetController::drop, payload);
}

} // namespace qorin
