// Codes the blocks of one plane of a picture: transformed, rounded by the quant table, and written in few
// bits.
//
// The rounded frequencies are taken from slow to fast, and five strings of bits say what they are. Keeping
// the strings apart keeps alike numbers together.
#pragma once

#include "core/bit_stream.h"
#include "pictures/block_transform.h"
#include "pictures/quant_table.h"

namespace qorin {

template <class Bits>
struct PlaneStreams {
    Bits counts; // for each block: how many frequencies there are until the last that is not 0
    Bits tokens; // 1 before a value, 0 before zeros; behind these a value follows without a token
    Bits values; // all that are not 0, except the first frequency
    Bits runs;   // how many zeros, less one
    Bits means;  // the first frequency, as the difference from that of the block before
    std::int16_t previousMean = 0;
};

struct PlaneWriters : PlaneStreams<BitWriter> {
    void store(ByteWriter& out) const;
};

struct PlaneReaders : PlaneStreams<BitStream> {
    explicit PlaneReaders(ByteReader& reader);
};

// The block holds its frequencies afterwards.
void encodeBlock(const QuantTable& table, Block& block, PlaneWriters& writers);

// Whether all these blocks are one flat colour, which the first of them then tells.
bool areAllAlike(PlaneReaders readers, std::size_t blocks);

// Throws Exception when the codes do not fit in a block.
void decodeBlock(const QuantTable& table, PlaneReaders& readers, Block& block);

} // namespace qorin
