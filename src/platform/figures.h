// Passing figures: what a tool draws over the picture while the user works with it, such as the rectangle of
// a zoom that is being dragged. A pane paints them anew with whatever it shows, so nothing of them stays
// behind.
#pragma once

#include "core/color24.h"
#include "core/str.h"
#include "platform/input_devices.h"

#include <optional>
#include <vector>

class QPainter;

namespace qorin {

struct Figure {
    enum Shape {
        Line,
        Frame, // the outline of a rectangle
        Block, // all of it
        Label, // a text beside a point, inside the picture
    };

    Shape shape = Line;
    PixelPoint from, to; // the ends, or two opposite corners; both belong to the figure

    // Lines and frames without one are black with white dashes, and can be seen on any picture.
    std::optional<Color24> color;

    Str text = {}; // of a label, which is always black on white

    bool operator==(const Figure&) const = default;
};

// The later ones lie on top.
void paintFigures(QPainter& painter, const std::vector<Figure>& figures);

} // namespace qorin
