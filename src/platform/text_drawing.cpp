#include "platform/text_drawing.h"

#include "platform/qt_images.h"

#include <QFont>
#include <QGuiApplication>
#include <QPainter>
#include <QTextLayout>

#include <algorithm>

namespace qorin {

namespace {

constexpr double InchesPerMillimetre = 1 / 25.4;
constexpr double PointsPerInch = 72;
constexpr int DotsPerMetre = 3780;  // 96 dots an inch
constexpr float LargestFont = 1000; // in millimetres

// The lines of the text that fit, but always one.
QString shorten(const QString& text, const QPainter& painter, const QSize& size)
{
    const QFontMetrics metrics = painter.fontMetrics();
    const auto most = std::max(1, size.height() / std::max(1, metrics.lineSpacing()));
    QTextLayout layout(QString(text).replace('\n', QChar::LineSeparator), painter.font(), painter.device());
    QStringList lines;
    layout.beginLayout();
    for (QTextLine line; lines.size() < most && (line = layout.createLine()).isValid();) {
        line.setLineWidth(size.width());
        const bool isLast = lines.size() + 1 == most;
        const QString rest = text.mid(line.textStart(), isLast ? -1 : line.textLength());
        lines += metrics.elidedText(rest.simplified(), Qt::ElideRight, size.width());
    }
    layout.endLayout();
    return lines.join('\n');
}

} // namespace

bool drawTextCentered(Picture24& picture, const Str& text, Pixel24 color, const Str& family,
                      float millimetres)
{
    if (!qGuiApp)
        return false;
    if (!(millimetres > 0))
        return true;
    const PixelView pixels = picture.pixels();
    QImage image(pixels.row(pixels.height - 1), pixels.width, pixels.height, -pixels.stride,
                 QImage::Format_RGB32);
    image.setDotsPerMeterX(DotsPerMetre);
    image.setDotsPerMeterY(DotsPerMetre);

    QFont font(QString::fromStdString(family));
    font.setPointSizeF(std::min(millimetres, LargestFont) * InchesPerMillimetre * PointsPerInch);
    QPainter painter;
    if (!painter.begin(&image))
        return false;
    painter.setFont(font);
    painter.setPen(QColor(color.red, color.green, color.blue));
    painter.drawText(image.rect(), Qt::AlignCenter | Qt::TextWordWrap | Qt::TextDontClip,
                     shorten(QString::fromStdString(text), painter, image.size()));
    return painter.end();
}

} // namespace qorin
