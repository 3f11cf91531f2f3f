#include "platform/figures.h"

#include <QPainter>

#include <algorithm>

namespace qorin {

namespace {

QRect areaOf(const Figure& figure)
{
    const auto [left, right] = std::minmax(figure.from.x, figure.to.x);
    const auto [top, bottom] = std::minmax(figure.from.y, figure.to.y);
    return QRect(QPoint(left, top), QPoint(right, bottom));
}

void paintLabel(QPainter& painter, const Figure& figure)
{
    const QString text = QString::fromStdString(figure.text);
    QRect area = painter.fontMetrics().boundingRect(text).adjusted(-4, -2, 4, 2);
    area.moveBottomLeft({figure.from.x + 10, figure.from.y - 10}); // the pointer covers what is below
    const QRect picture = painter.window();
    area.moveRight(std::min(area.right(), picture.right()));
    area.moveTopLeft({std::max(area.left(), picture.left()), std::max(area.top(), picture.top())});
    painter.fillRect(area, Qt::white);
    painter.setPen(Qt::black);
    painter.drawText(area, Qt::AlignCenter, text);
}

void paint(QPainter& painter, const Figure& figure, const QPen& pen)
{
    painter.setPen(pen);
    switch (figure.shape) {
    case Figure::Line:
        painter.drawLine(figure.from.x, figure.from.y, figure.to.x, figure.to.y);
        break;
    case Figure::Frame:
        painter.drawRect(areaOf(figure).adjusted(0, 0, -1, -1)); // the pen adds a pixel
        painter.drawPoint(figure.from.x, figure.from.y);         // Qt leaves out a frame of one pixel
        break;
    case Figure::Block:
        painter.fillRect(areaOf(figure), pen.color());
        break;
    case Figure::Label:
        paintLabel(painter, figure);
        break;
    }
}

} // namespace

void paintFigures(QPainter& painter, const std::vector<Figure>& figures)
{
    for (const Figure& figure : figures) {
        if (const auto& color = figure.color) {
            paint(painter, figure, QColor(color->red, color->green, color->blue));
        } else {
            paint(painter, figure, QColor(Qt::black));
            paint(painter, figure, QPen(Qt::white, 1, Qt::DashLine));
        }
    }
}

} // namespace qorin
