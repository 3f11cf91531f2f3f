#include "pictures/decimation.h"

#include "core/rounding.h"
#include "pictures/pixel_copies.h"
#include "pictures/row_strips.h"

#include <algorithm>
#include <cmath>

namespace qorin {

namespace {

// The first of `from` source pixels along a side whose middle falls into pixel `i` of the `to` target pixels.
int firstSource(int i, int from, int to)
{
    return static_cast<int>((2 * std::int64_t{from} * i + to - 1) / (2 * std::int64_t{to}));
}

class Decimation {
public:
    Decimation(const ConstPixelView& source, const PixelView& target)
        : source_(source),
          target_(target),
          columns_(static_cast<std::size_t>(target.width) + 1)
    {
        for (int x = 0; x <= target.width; ++x)
            columns_[static_cast<std::size_t>(x)] = firstSource(x, source.width, target.width);
    }

    // For the target's rows from `first` up to, and without, `end`.
    void run(int first, int end) const
    {
        std::vector<std::uint32_t> sums(static_cast<std::size_t>(source_.width * source_.pixelStep));
        for (int y = first; y < end; ++y) {
            const int from = firstSource(y, source_.height, target_.height);
            const int to = firstSource(y + 1, source_.height, target_.height);
            std::fill(sums.begin(), sums.end(), 0);
            for (int i = from; i < to; ++i)
                addRow(source_.row(i), sums);
            writeAverages(sums, to - from, target_.row(y));
        }
    }

private:
    static void addRow(const std::uint8_t* __restrict row, std::vector<std::uint32_t>& sums)
    {
        std::uint32_t* __restrict sum = sums.data();
        const std::size_t count = sums.size();
        for (std::size_t i = 0; i < count; ++i)
            sum[i] += row[i];
    }

    void writeAverages(const std::vector<std::uint32_t>& sums, int rows, std::uint8_t* out) const
    {
        const int step = source_.pixelStep;
        // A column of the target takes either `fewest` columns of the source or one more.
        const int fewest = source_.width / target_.width;
        const std::uint64_t factors[] = {averageFactor(fewest * rows), averageFactor((fewest + 1) * rows)};
        for (std::size_t x = 0; x + 1 < columns_.size(); ++x, out += 3) {
            const std::uint32_t* sum = sums.data() + std::ptrdiff_t{columns_[x]} * step;
            const int columns = columns_[x + 1] - columns_[x];
            std::uint64_t blue = 0, green = 0, red = 0;
            for (int i = 0; i < columns; ++i, sum += step) {
                blue += sum[0];
                green += sum[1];
                red += sum[2];
            }
            const std::uint64_t factor = factors[columns - fewest];
            out[0] = static_cast<std::uint8_t>((blue * factor) >> FactorBits);
            out[1] = static_cast<std::uint8_t>((green * factor) >> FactorBits);
            out[2] = static_cast<std::uint8_t>((red * factor) >> FactorBits);
        }
    }

    // Multiplying by this and dropping the lower bits divides a sum by its number of pixels. The range of 0
    // to 255 is stretched to 255.99 before the fraction is cut off, so that nearly white becomes white.
    static std::uint64_t averageFactor(int pixels)
    {
        return pixels == 0
                   ? 0
                   : (std::uint64_t{25599} << FactorBits) / 25500 / static_cast<std::uint64_t>(pixels) + 1;
    }

    static constexpr int FactorBits = 48;

    ConstPixelView source_;
    PixelView target_;
    std::vector<int> columns_; // for each column of the target, the first one of the source
};

} // namespace

std::unique_ptr<TruePicture> decimatePicture(const ConstPixelView& source, PictureSize size)
{
    auto picture = std::make_unique<TruePicture>(size);
    const Decimation decimation(source, picture->pixels());
    forEachStrip(size.height, sizeOf(source).pixels(),
                 [&](int first, int end) { decimation.run(first, end); });
    picture->wrapBorder();
    return picture;
}

PictureSize sizeWithinLimits(PictureSize size, std::int64_t maxPixels)
{
    const double excess = static_cast<double>(size.pixels()) / static_cast<double>(maxPixels);
    const int forPixels = roundHalfUp(std::sqrt(excess));
    const int forSides = std::max(size.width, size.height) / (MaxPictureSide + 1) + 1;
    const int divisor = std::max(forPixels, forSides);
    return {std::max(size.width / divisor, 1), std::max(size.height / divisor, 1)};
}

} // namespace qorin
