// Several lines of text that the user edits. The controller has them when the user leaves them.
#pragma once

#include "ui/widget_controller.h"

#include <QTextEdit>

namespace qorin {

class RichTextEditor final : public QTextEdit {
public:
    RichTextEditor(ControllerLink controller, QWidget* parent);

    // What the user is typing stays, unless the text differs from the one before.
    void setText(const Str& text);

protected:
    void focusOutEvent(QFocusEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    const ControllerLink controller_;
    Str text_; // last set or committed
};

} // namespace qorin
