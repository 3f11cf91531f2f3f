#include "ui/combo_box.h"

#include "ui/focus_loss.h"

#include <QKeyEvent>

#include <utility>

namespace qorin {

ComboBox::ComboBox(ControllerLink controller, QWidget* parent)
    : QComboBox(parent),
      controller_(std::move(controller))
{
}

void ComboBox::addItems(const std::vector<Str>& names)
{
    const int selected = currentIndex(); // Qt selects the first item that an empty list gets
    for (const Str& name : names)
        addItem(QString::fromStdString(name));
    setCurrentIndex(selected);
}

void ComboBox::setSelection(int index)
{
    if (std::exchange(selection_, index) != index)
        setCurrentIndex(index);
}

void ComboBox::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Space)
        clearFocus();
    else
        QComboBox::keyPressEvent(event);
}

void ComboBox::focusOutEvent(QFocusEvent* event)
{
    QComboBox::focusOutEvent(event);
    if (!isLeftByUser(*this))
        return;
    selection_ = currentIndex();
    controller_.tell(&IWidgetController::selectionChanged, selection_);
}

} // namespace qorin
