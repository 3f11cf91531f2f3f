// A list that drops down. The controller has the choice when the user leaves it, for which the space bar will
// do.
#pragma once

#include "ui/widget_controller.h"

#include <QComboBox>

#include <vector>

namespace qorin {

class ComboBox final : public QComboBox {
public:
    ComboBox(ControllerLink controller, QWidget* parent);

    // Behind those that there are.
    void addItems(const std::vector<Str>& names);

    // -1 for nothing. What the user has chosen stays, unless the index differs from the one before.
    void setSelection(int index);

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;

private:
    const ControllerLink controller_;
    int selection_ = -1; // last set or reported
};

} // namespace qorin
