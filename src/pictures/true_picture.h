// The picture that scenes use: a texture, one of its smaller forms, a video frame, a label.
//
// Behind its last column and above its last row it holds a border that repeats the first ones, so that the
// renderer reads a pixel's right and upper neighbours everywhere. Whoever fills a picture calls wrapBorder()
// last. Eight bytes may be read at the address of any pixel.
#pragma once

#include "os/large_vector.h"
#include "pictures/picture24.h"

#include <span>

namespace qorin {

class TruePicture {
public:
    // All black. Throws std::bad_alloc when the memory is lacking.
    explicit TruePicture(PictureSize size);
    // All of one colour, of which it only holds one row: nobody may write into it any more.
    TruePicture(PictureSize size, const std::uint8_t* color);
    ~TruePicture();
    TruePicture(const TruePicture&) = delete;
    TruePicture& operator=(const TruePicture&) = delete;

    int width() const { return size_.width; }
    int height() const { return size_.height; }
    PictureSize getSize() const { return size_; }
    bool hasOneRow() const { return stride_ == 0; }

    // Without the border, which is there all the same: pixel `width` of every row, and row `height`.
    PixelView pixels() { return {memory_.get() + Slack, size_.width, size_.height, stride_, 3}; }
    ConstPixelView pixels() const { return const_cast<TruePicture*>(this)->pixels(); }

    void wrapBorder();

    // New pictures from a rectangle of this one; null when it is not inside.
    std::unique_ptr<TruePicture> copyRectFlipped(PictureRect rect) const;    // upside down
    std::unique_ptr<TruePicture> copyRectMirrored(PictureRect rect) const;   // left and right exchanged
    std::unique_ptr<TruePicture> copyRectTransposed(PictureRect rect) const; // (x, y) comes to (y, x)
    std::unique_ptr<TruePicture> copyRectRotated(PictureRect rect) const;    // transposed, then half a turn

    // The whole picture goes into another one, with its left lower corner at the point. Nothing happens when
    // it does not fit.
    void drawInto(PicturePoint point, Picture24& target) const;
    void drawIntoTurnedClockwise(PicturePoint point, Picture24& target) const;
    void drawIntoTurnedHalf(PicturePoint point, Picture24& target) const;
    void drawIntoTurnedCounterClockwise(PicturePoint point, Picture24& target) const;

    // Blue holds the brightness; green and red hold by how much it grows from the row below and from the
    // column to the left, with 127 for not at all.
    static std::unique_ptr<TruePicture> makeBumpMap(const TruePicture& source);

private:
    static constexpr std::size_t Slack = 32; // in front of the first row, and behind the border

    // Scenes with hundreds of pictures come and go, and the heap would keep most of their memory.
    struct Free {
        std::size_t bytes;
        void operator()(std::uint8_t* memory) const { freeLarge(memory, bytes); }
    };

    TruePicture(PictureSize size, bool hasOneRow);
    std::ptrdiff_t rowBytes() const { return std::ptrdiff_t{3} * size_.width + 3; }
    std::int64_t bytes() const
    {
        return rowBytes() * (hasOneRow() ? 1 : std::int64_t{size_.height} + 1) + 2 * std::int64_t{Slack};
    }

    PictureSize size_;
    std::ptrdiff_t stride_;
    std::unique_ptr<std::uint8_t[], Free> memory_;
};

// A copy with its border; with `reverseRows` the top row becomes the bottom row.
std::unique_ptr<TruePicture> toTruePicture(const ConstPixelView& source, bool reverseRows = false);

// The bytes held by all the pictures of this kind in the process. Any thread may ask.
std::int64_t getPicturesMemory();

} // namespace qorin
