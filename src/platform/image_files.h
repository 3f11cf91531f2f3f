// The image files of the world: what their bytes show, and the bytes for a picture.
//
// BMP, JPEG, GIF, PNG, TIFF and ICO are read, whatever the file's name says; the first five are written. No
// desktop is needed for either. Only bytes go in and out here: see platform/picture_files.h for files.
#pragma once

#include "core/str.h"
#include "pictures/picture_geometry.h"
#include "pictures/pixel_view.h"

#include <memory>

namespace qorin {

class PictureRoom;

// The pixels stay for as long as somebody holds `memory`. No width, no picture.
struct ImagePixels {
    ConstPixelView pixels;
    std::shared_ptr<const void> memory;
};

// The first picture of the file, as it is stored: not turned by what a camera noted, and in its full colours
// where it is transparent. A larger one than the limits allow comes reduced (see sizeWithinLimits), and takes
// the memory of its full size only where its format leaves no other way. Nothing for a file that is damaged,
// cut off or of another kind, that has more than MaxPicturePixels, or whose size is out of all proportion to
// its data. Several threads may decode at once.
//
// Where there is a room, it is asked for the picture before that is decoded, and throws when it has none.
ImagePixels decodeImage(std::string_view file, std::int64_t maxPixels = MaxPicturePixels,
                        PictureRoom* room = nullptr);

// The numbers are those by which statements name the formats.
enum class ImageFormat { Bmp = 0, Jpeg = 1, Gif = 2, Tiff = 3, Png = 4 };

// The quality is for JPEG only, from 0 to 100. GIF holds 256 colours: a picture with more is dithered. An
// empty text when the picture cannot be written, or the format is none of these.
Str encodeImage(const ConstPixelView& picture, ImageFormat format, int quality);

} // namespace qorin
