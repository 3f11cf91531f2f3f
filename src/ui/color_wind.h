// A colour that the user changes with a click.
#pragma once

#include "ui/widget_controller.h"

#include <QWidget>

namespace qorin {

class ColorWind final : public QWidget {
public:
    // Disabled until it has a colour. Then it shows none.
    ColorWind(ControllerLink controller, QWidget* parent);

    void setColor(Color24 color);

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;

private:
    const ControllerLink controller_;
    Color24 color_;
};

} // namespace qorin
