#include "render/sample_pattern.h"

#include "core/random.h"
#include "core/rounding.h"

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

TiledSamplePattern::TiledSamplePattern(const SamplePattern& pattern, int margin)
    : width_(pattern.width()),
      height_(pattern.height()),
      stride_(static_cast<std::size_t>(roundUpToMultiple(margin + width_ - 1, 8)))
{
    const int rows = margin + height_ - 1;
    x_.resize(static_cast<std::size_t>(rows) * stride_);
    y_.resize(x_.size());
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < margin + width_ - 1; ++column) {
            const Vect2 position = pattern.position(column, row);
            const std::size_t i = static_cast<std::size_t>(row) * stride_ + static_cast<std::size_t>(column);
            x_[i] = position.x;
            y_[i] = position.y;
        }
}

} // namespace qorin
