// A line of text that the user edits. The controller has it when the user leaves it.
#pragma once

#include "tools/dad_receiver.h"
#include "ui/widget_controller.h"

#include <QLineEdit>

namespace qorin {

class TextEditor final : public QLineEdit, DADReceiver {
public:
    // One that begins read-only stays so.
    TextEditor(ControllerLink controller, bool isReadOnly, QWidget* parent);

    // What the user is typing stays, unless the text differs from the one before.
    void setState(const Str& text, bool readOnly);

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;

private:
    bool isAt(PixelPoint onScreen) const override;
    bool canDrop(const DragAndDropAble& payload) override;
    bool drop(const DragAndDropAble& payload) override;

    const ControllerLink controller_;
    const bool isAlwaysReadOnly_;
    Str text_; // last set or committed
};

} // namespace qorin
