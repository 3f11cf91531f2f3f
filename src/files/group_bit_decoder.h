// Reads the small signed integers of older model files: the differences between the numbers of an array.
//
// They come in groups of 24. A group starts with the length, in bits, that most of its numbers have; a number
// of that length costs one bit for saying so, any other states its own length. The highest bit of a number is
// always set and not stored, and the lowest is its sign. The arrays are no longer written in this code.
//
// Decode until atEnd(): how many numbers there are is stored nowhere. Each takes one bit at least.
#pragma once

#include "core/bit_stream.h"

namespace qorin {

class GroupBitDecoder {
public:
    explicit GroupBitDecoder(const BitStream& stream) : stream_(stream) {}

    bool atEnd() const { return stream_.atEnd(); }
    std::int32_t decode();

private:
    BitStream stream_;
    unsigned lengthWidth_ = 0;
    unsigned groupLength_ = 0;
    int left_ = 0; // numbers of the group that are still to come
};

} // namespace qorin
