// Where inside its pixels the renderer takes its samples: a small grid of positions that repeats itself.
#pragma once

#include "core/vect_math.h"

#include <vector>

namespace qorin {

// One position for each cell, measured in cells from the corner of the pattern: 2 x 2 cells span 0 to 2.
class SamplePattern {
public:
    SamplePattern(int width, int height);

    int width() const { return width_; }
    int height() const { return height_; }

    void setOffset(int column, int row, Vect2 offset) { cells_[index(column, row)] = offset; }

    // The position of any cell of the pattern repeated without end, to the right and downwards.
    Vect2 position(int column, int row) const;

    // The same positions as one pattern, so many times as wide and as high.
    SamplePattern repeated(int columns, int rows) const;

    // Moves every position by this part of its way to a random point of its own cell.
    void jitter(float fraction);

private:
    std::size_t index(int column, int row) const
    {
        return static_cast<std::size_t>(row) * static_cast<std::size_t>(width_) +
               static_cast<std::size_t>(column);
    }

    int width_, height_;
    std::vector<Vect2> cells_;
};

} // namespace qorin
