// The pixels of a picture, wherever they lie: a texture, a frame, a part of either. Everything that only
// works on pixels takes such a view and needs to know no kind of picture.
//
// Row 0 is the bottom row of the picture as it is shown. A pixel is three bytes, blue, green and red; with a
// pixel step of 4 a byte that means nothing follows. The view does not own the bytes.
#pragma once

#include <cstddef>
#include <cstdint>

namespace qorin {

template <class Byte>
struct BasicPixelView {
    Byte* bytes = nullptr; // of row 0
    int width = 0;
    int height = 0;
    std::ptrdiff_t stride = 0; // bytes from a row to the one above; negative when the top row comes first
    int pixelStep = 3;

    Byte* row(int y) const { return bytes + y * stride; }

    operator BasicPixelView<const Byte>() const { return {bytes, width, height, stride, pixelStep}; }
};

using PixelView = BasicPixelView<std::uint8_t>;
using ConstPixelView = BasicPixelView<const std::uint8_t>;

} // namespace qorin
