#include "ui/color_wind.h"

#include "platform/color_dialog.h"

#include <QMouseEvent>
#include <QPainter>

#include <utility>

namespace qorin {

ColorWind::ColorWind(ControllerLink controller, QWidget* parent)
    : QWidget(parent),
      controller_(std::move(controller))
{
    setCursor(Qt::PointingHandCursor); // which a disabled widget does not show
    setEnabled(false);
}

void ColorWind::setColor(Color24 color)
{
    color_ = color;
    setEnabled(true);
    update();
}

void ColorWind::paintEvent(QPaintEvent* /*event*/)
{
    if (isEnabled())
        QPainter(this).fillRect(rect().adjusted(1, 1, -1, -1), QColor(color_.red, color_.green, color_.blue));
}

void ColorWind::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return;
    const ControllerLink controller = controller_; // the well may be gone when the dialog closes
    if (const auto chosen = askForColor(color_, reinterpret_cast<void*>(window()->winId())))
        controller.tell(&IWidgetController::colorChosen, *chosen);
}

} // namespace qorin
