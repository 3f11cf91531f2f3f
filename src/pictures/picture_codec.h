// Pictures as model files hold them: three colour planes in blocks of 8 x 8, coded with some loss.
//
// A picture is cut into square tiles that know nothing of each other, so that all workers code and decode at
// once. The two older levels of the format have a single tile.
#pragma once

#include "core/byte_reader.h"
#include "core/byte_writer.h"
#include "pictures/pixel_view.h"
#include "pictures/quant_table.h"
#include "pictures/true_picture.h"

#include <array>
#include <optional>
#include <vector>

namespace qorin {

// The level that is written. The levels 1 and 2 are in older files.
constexpr int PictureCodecLevel = 3;

// All pixels of a chunk. Throws an Exception when the data is damaged, mostly before there is a picture to
// make room for.
std::unique_ptr<TruePicture> decodePicture(ByteReader data, int level);

// The quality runs from 0 to 1. Nothing is written, and the answer is false, for a picture that the format
// cannot hold: its sides have 1 to 32,767 pixels.
bool encodePicture(const ConstPixelView& picture, float quality, int level, ByteWriter& out);

// A part of a picture in blocks; the ends are the first column and row behind it.
struct BlockArea {
    int column, row, endColumn, endRow;

    PictureSize size() const { return {endColumn - column, endRow - row}; }
    std::size_t blockCount() const { return static_cast<std::size_t>(size().pixels()); }
};

// A picture whose data is all there. The data must stay until the picture is decoded.
class CodedPicture {
public:
    CodedPicture(ByteReader data, int level);

    int width() const { return width_; }
    int height() const { return height_; }
    int tileCount() const { return static_cast<int>(tiles_.size()); }

    // Blue, green and red, when all pixels have one colour. Other pictures mostly show that at once.
    std::optional<std::array<std::uint8_t, 3>> findOnlyColor() const;

    // Writes the pixels of this tile and no others.
    void decodeTile(int index, const PixelView& picture) const;

private:
    struct Tile {
        BlockArea area;
        ByteReader data;
    };

    int width_, height_;
    QuantTable table_;
    std::vector<Tile> tiles_;
};

} // namespace qorin
