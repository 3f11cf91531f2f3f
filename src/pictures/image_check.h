// A first look at the bytes of an image file, before a decoder sees them.
//
// Decoders are lenient: they fill what a cut file lacks with grey, and call that a success. And some reserve
// memory for the size that a file claims to have, however short it is.
#pragma once

#include "core/str.h"

#include <cstdint>

namespace qorin {

// "bmp", "jpeg", "gif", "png", "tiff" or "ico", by the file's first bytes; null for any other.
const char* imageFormatOf(std::string_view file);

// Whether the first picture of a BMP, JPEG or GIF file goes on to its end. The decoders of the other formats
// notice by themselves what is missing.
bool isImageWhole(std::string_view file);

// Where a TIFF file says that its colours are not multiplied by their alpha, as two bytes; 0 when it does
// not.
std::size_t findStraightAlphaOfTiff(std::string_view file);

// The first picture of an icon file, as a PNG or BMP file of its own; empty when it is damaged. The decoder
// of icons would blacken what is transparent.
Str firstPictureOfIcon(std::string_view file);

// Whether a JPEG file shows the whole picture roughly first, and then ever finer. A decoder keeps all of such
// a picture in memory, however small it is to become.
bool isProgressiveJpeg(std::string_view file);

// Whether a PNG file holds the pixels of a coarse picture first, and then those between them.
bool isInterlacedPng(std::string_view file);

// Whether a file of so many bytes can show so many pixels, and we want to see them.
bool isImageSizeSound(std::int64_t width, std::int64_t height, std::size_t bytes);

// Whether a file of so many bytes is worth the memory that it takes to read it.
bool isImageMemorySound(std::int64_t memory, std::size_t bytes);

// Whether a JPEG file comes in no more pieces than one may want to see it grow by. A few bytes are one, and
// each takes the decoder through the whole picture again.
bool hasSoundScans(std::string_view jpeg);

} // namespace qorin
