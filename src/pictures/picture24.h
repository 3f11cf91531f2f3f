// A picture that is drawn into and shown: the frames of a view, snapshots, the faces of a cube map.
//
// Its memory is what the window and the image files take as it stands: four bytes a pixel, the top row first.
// The bottom row is row 0 all the same, as in every picture of the system.
#pragma once

#include "core/aligned.h"
#include "pictures/picture_geometry.h"
#include "pictures/pixel_view.h"

#include <memory>
#include <vector>

namespace qorin {

class Picture24 {
public:
    // All black. A size that comes from outside goes through createPicture.
    explicit Picture24(PictureSize size);

    PictureSize getSize() const { return size_; }

    // Through one view, several threads may write different pixels at once. The fourth byte of a pixel stays
    // 255.
    PixelView pixels()
    {
        touch();
        return view();
    }
    ConstPixelView pixels() const { return const_cast<Picture24*>(this)->view(); }

    // Changes whenever somebody gets to write into the picture. Besides it only copies ever have the same, so
    // who has drawn it can tell whether it still is as he left it.
    std::uint64_t getStamp() const { return stamp_; }

    void clear();
    void setPixel(PicturePoint point, Pixel24 color);
    Pixel24 getPixel(PicturePoint point) const;

    // What lies outside the picture is left out by these.
    void fillRect(PictureRect rect, Pixel24 color);
    void blendRect(PictureRect rect, Pixel24 color, float weight); // 0 leaves the picture as it is, 1 fills
    void greyRect(PictureRect rect);

    // Both ends are drawn. No pixel of a line has a blue of 0, so that rectHasZeroBlue sees where a line on
    // black covers everything.
    void drawLine(PicturePoint from, PicturePoint to, Pixel24 color);
    bool rectHasZeroBlue(PictureRect rect) const;

private:
    void touch();
    PixelView view() { return {firstRow(), size_.width, size_.height, -bytesPerLine(), 4}; }
    std::ptrdiff_t bytesPerLine() const { return std::ptrdiff_t{4} * size_.width; }
    std::uint8_t* firstRow();
    PixelView inside(PictureRect rect);

    PictureSize size_;
    AlignedVector<std::uint32_t, 64> memory_;
    std::uint64_t stamp_;
};

// Null for a size without pixels or beyond the limits, and when the memory is lacking.
std::unique_ptr<Picture24> createPicture(PictureSize size);

} // namespace qorin
