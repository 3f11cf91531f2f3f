#include "render/sample_pattern.h"

#include "core/random.h"

namespace qorin {

SamplePattern::SamplePattern(int width, int height)
    : width_(width),
      height_(height),
      cells_(static_cast<std::size_t>(width) * static_cast<std::size_t>(height))
{
}

Vect2 SamplePattern::position(int column, int row) const
{
    const int left = column / width_ * width_, top = row / height_ * height_;
    return Vect2{static_cast<float>(left), static_cast<float>(top)} + cells_[index(column - left, row - top)];
}

SamplePattern SamplePattern::repeated(int columns, int rows) const
{
    SamplePattern result(columns * width_, rows * height_);
    for (int row = 0; row < result.height_; ++row)
        for (int column = 0; column < result.width_; ++column)
            result.setOffset(column, row, position(column, row));
    return result;
}

void SamplePattern::jitter(float fraction)
{
    RandomSequence random;
    for (int row = 0; row < height_; ++row)
        for (int column = 0; column < width_; ++column) {
            Vect2& cell = cells_[index(column, row)];
            const Vect2 target{static_cast<float>(column) + random.nextUnit(),
                               static_cast<float>(row) + random.nextUnit()};
            cell += (target - cell) * fraction;
        }
}

} // namespace qorin
