// Reads TGA pictures: plain and run-length coded; with a colour map, in colour or in grey.
#pragma once

#include "pictures/pixel_view.h"

#include <array>
#include <span>
#include <vector>

namespace qorin {

struct TgaImage {
    int width, height;
    bool topRowFirst;
    std::vector<std::array<std::uint8_t, 3>> colors; // blue, green, red; rows in the order of the file

    ConstPixelView pixels() const;
};

// Throws Exception when the file is no TGA picture, or a kind that is not read. Alpha is dropped. A
// run-length coded picture that breaks off between two runs is black from there on.
TgaImage readTga(std::span<const std::uint8_t> file);

} // namespace qorin
