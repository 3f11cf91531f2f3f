#include "core/str.h"
#include "platform/figures.h"
#include "tests/platform/events.h"

#include <QImage>
#include <QPainter>
#include <gtest/gtest.h>

namespace qorin {
namespace {

// Eight by five pixels on grey: '.' is untouched, 'R' is red, 'b' is black, 'w' is white.
Str drawn(const std::vector<Figure>& figures)
{
    QImage image(8, 5, QImage::Format_RGB32);
    image.fill(Qt::gray);
    QPainter painter(&image);
    paintFigures(painter, figures);
    painter.end();

    Str text;
    for (int y = 0; y < image.height(); ++y, text += '\n')
        for (int x = 0; x < image.width(); ++x) {
            const QColor color = image.pixelColor(x, y);
            text += color == Qt::red     ? 'R'
                    : color == Qt::black ? 'b'
                    : color == Qt::white ? 'w'
                    : color == Qt::gray  ? '.'
                                         : '?';
        }
    return text;
}

TEST(Figures, CoverExactlyTheirPixelsInAnyDirection)
{
    const Color24 red = Color24::rgb(255, 0, 0);
    const struct {
        Figure figure;
        const char* picture;
    } cases[] = {
        {{Figure::Line, {1, 1}, {6, 1}, red}, "........\n.RRRRRR.\n........\n........\n........\n"},
        {{Figure::Line, {2, 3}, {2, 3}, red}, "........\n........\n........\n..R.....\n........\n"},
        {{Figure::Frame, {5, 4}, {1, 1}, red}, "........\n.RRRRR..\n.R...R..\n.R...R..\n.RRRRR..\n"},
        {{Figure::Frame, {1, 1}, {1, 3}, red}, "........\n.R......\n.R......\n.R......\n........\n"},
        {{Figure::Frame, {4, 2}, {4, 2}, red}, "........\n........\n....R...\n........\n........\n"},
        {{Figure::Block, {6, 0}, {4, 2}, red}, "....RRR.\n....RRR.\n....RRR.\n........\n........\n"},
    };
    for (const auto& [figure, picture] : cases)
        EXPECT_EQ(drawn({figure}), picture);
}

TEST(Figures, ShowLightAndDarkWithoutAColor)
{
    const Str line = drawn({{Figure::Line, {0, 2}, {7, 2}, {}}}).substr(18, 8);
    EXPECT_NE(line.find('b'), line.npos);
    EXPECT_NE(line.find('w'), line.npos);
    EXPECT_EQ(line.find('.'), line.npos);
}

class LabelsTest : public DesktopTest {};

TEST_F(LabelsTest, StayInsideThePicture)
{
    QImage image(100, 60, QImage::Format_RGB32);
    for (const PixelPoint point : {PixelPoint{20, 50}, {99, 50}, {0, 0}, {99, 0}}) {
        image.fill(Qt::gray);
        QPainter painter(&image);
        paintFigures(painter, {{Figure::Label, point, point, {}, "3.000 mm"}});
        const QSize size = painter.fontMetrics().boundingRect("3.000 mm").size() + QSize(8, 4);
        painter.end();
        QRect label;
        bool isWritten = false;
        for (int y = 0; y < image.height(); ++y)
            for (int x = 0; x < image.width(); ++x) {
                label |= image.pixelColor(x, y) == Qt::white ? QRect(x, y, 1, 1) : QRect();
                isWritten |= image.pixelColor(x, y) == Qt::black;
            }
        EXPECT_TRUE(isWritten);
        EXPECT_EQ(label.size(), size) << point.x << ' ' << point.y;
    }
}

} // namespace
} // namespace qorin
