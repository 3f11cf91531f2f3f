// Pictures from files, and into files.
#pragma once

#include "pictures/true_picture.h"
#include "platform/image_files.h"

namespace qorin {

// A side never has more than MaxPictureSide pixels: larger pictures are reduced. Throws an Exception that
// says why when the file cannot be read or shows no picture. For the room see decodeImage.
std::unique_ptr<TruePicture> loadPicture(std::string_view path, std::int64_t maxPixels = MaxPicturePixels,
                                         PictureRoom* room = nullptr);

// True when the whole picture is in the file; otherwise the file is as it was.
bool savePicture(const ConstPixelView& picture, std::string_view path, ImageFormat format, int quality);

} // namespace qorin
