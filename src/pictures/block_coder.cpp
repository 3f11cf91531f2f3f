#include "pictures/block_coder.h"

#include <array>
#include <bit>
#include <cmath>
#include <cstdlib>

namespace qorin {

namespace {

// Where the frequencies stand in a block, from slow to fast: the zigzag of the JPEG standard.
constexpr std::uint8_t Zigzag[64]{
    0,  1,  8,  16, 9,  2,  3,  10, 17, 24, 32, 25, 18, 11, 4,  5,  12, 19, 26, 33, 40, 48,
    41, 34, 27, 20, 13, 6,  7,  14, 21, 28, 35, 42, 49, 56, 57, 50, 43, 36, 29, 22, 15, 23,
    30, 37, 44, 51, 58, 59, 52, 45, 38, 31, 39, 46, 53, 60, 61, 54, 47, 55, 62, 63,
};

// Small numbers have short codes. A code is a prefix, which stands for the first of a range of numbers, and
// some bits that say which of the range it is:
//     1        0              0 0 1 nn    3 + n bits
//     0 1 b    1 + b          0 0 0 nnnn  11 + n bits
struct Prefix {
    unsigned first;
    unsigned length;
    unsigned codeLength; // with the bits behind the prefix

    unsigned valueOf(std::uint64_t code) const
    {
        return first + static_cast<unsigned>((code & ((1u << codeLength) - 1)) >> length);
    }
};

constexpr auto Prefixes = [] {
    const auto prefix = [](unsigned first, unsigned length, unsigned extraBits) {
        return Prefix{first, length, length + extraBits};
    };
    std::array<Prefix, 128> prefixes{};
    for (unsigned bits = 0; bits < 128; ++bits)
        prefixes[bits] = bits & 1   ? prefix(0, 1, 0)
                         : bits & 2 ? prefix(1, 2, 1)
                         : bits & 4 ? prefix(3, 5, bits >> 3 & 3)
                                    : prefix(11, 7, bits >> 3);
    return prefixes;
}();

struct Code {
    std::uint32_t bits;
    unsigned length;
};

constexpr Code makeCode(unsigned count)
{
    if (count == 0)
        return {1, 1};
    if (count < 3)
        return {0b10 | (count - 1) << 2, 3};
    const unsigned rest = count < 11 ? count - 3 : count - 11;
    const unsigned extraBits = static_cast<unsigned>(std::bit_width(rest));
    return count < 11 ? Code{0b100 | extraBits << 3 | rest << 5, 5 + extraBits}
                      : Code{extraBits << 3 | rest << 7, 7 + extraBits};
}

// Most counts are small, and looking their codes up spares the processor guessing.
constexpr auto ShortCodes = [] {
    std::array<Code, 256> codes{};
    for (unsigned count = 0; count < 256; ++count)
        codes[count] = makeCode(count);
    return codes;
}();

Code codeOf(unsigned count) { return count < ShortCodes.size() ? ShortCodes[count] : makeCode(count); }

void writeCount(BitWriter& bits, int count)
{
    const Code code = codeOf(static_cast<unsigned>(count));
    bits.write(code.bits, code.length);
}

// A sign bit and the size, for numbers other than 0.
void writeSigned(BitWriter& bits, int value)
{
    const Code size = codeOf(static_cast<unsigned>(std::abs(value)) - 1);
    bits.write(size.bits << 1 | (value < 0), size.length + 1);
}

[[gnu::always_inline]] inline unsigned readCount(BitStream& bits)
{
    const std::uint64_t code = bits.peek();
    const Prefix prefix = Prefixes[code & 127];
    bits.skip(prefix.codeLength);
    return prefix.valueOf(code);
}

[[gnu::always_inline]] inline int readSigned(BitStream& bits)
{
    const std::uint64_t code = bits.peek();
    const Prefix prefix = Prefixes[code >> 1 & 127];
    bits.skip(1 + prefix.codeLength);
    const int size = static_cast<int>(prefix.valueOf(code >> 1)) + 1;
    return code & 1 ? -size : size;
}

// The difference is taken in 16 bits, so that every number can follow every other.
void writeMean(PlaneWriters& writers, std::int16_t mean)
{
    const auto difference = static_cast<std::int16_t>(mean - writers.previousMean);
    writers.means.write(difference != 0, 1);
    if (difference != 0)
        writeSigned(writers.means, difference);
    writers.previousMean = mean;
}

std::int16_t readMean(PlaneReaders& readers)
{
    if (readers.means.take(1))
        readers.previousMean = static_cast<std::int16_t>(readers.previousMean + readSigned(readers.means));
    return readers.previousMean;
}

} // namespace

void PlaneWriters::store(ByteWriter& out) const
{
    for (const BitWriter* bits : {&counts, &tokens, &values, &runs, &means})
        bits->store(out);
}

PlaneReaders::PlaneReaders(ByteReader& reader)
    : PlaneStreams{BitStream(reader), BitStream(reader), BitStream(reader), BitStream(reader),
                   BitStream(reader)}
{
}

void encodeBlock(const QuantTable& table, Block& block, PlaneWriters& writers)
{
    forwardDct8x8(block);
    std::int16_t numbers[64];
    int count = 0;
    for (int i = 0; i < 64; ++i) {
        const int position = Zigzag[i];
        numbers[i] =
            static_cast<std::int16_t>(std::floor(block.values[position] * table.scale[position] + 0.5f));
        if (numbers[i] != 0)
            count = i + 1;
    }

    writeCount(writers.counts, count);
    if (count == 0)
        return;
    writeMean(writers, numbers[0]);
    for (int i = 1; i < count; ++i) {
        writers.tokens.write(numbers[i] != 0, 1);
        if (numbers[i] == 0) {
            const int first = i;
            while (numbers[++i] == 0) // ends at the last number, which is not 0
                ;
            writeCount(writers.runs, i - first - 1);
        }
        writeSigned(writers.values, numbers[i]);
    }
}

bool areAllAlike(PlaneReaders readers, std::size_t blocks)
{
    const unsigned count = readCount(readers.counts);
    if (count > 1)
        return false;
    if (count == 1)
        readMean(readers);
    for (std::size_t i = 1; i < blocks; ++i)
        if (readCount(readers.counts) != count || (count == 1 && readers.means.take(1)))
            return false;
    return true;
}

void decodeBlock(const QuantTable& table, PlaneReaders& readers, Block& block)
{
    block = {};
    const unsigned count = readCount(readers.counts);
    if (count == 0)
        return;
    if (count > 64)
        throw Exception("A picture block has too many frequencies");

    block.values[0] = readMean(readers) * table.inverse[0];
    unsigned used = 0; // has at least the bits of each position that was used
    // Copies, which the compiler keeps in registers. Most of the time of a picture is spent here.
    BitStream tokens = readers.tokens, values = readers.values, runs = readers.runs;
    for (unsigned i = 1; i < count; ++i) {
        if (!tokens.take(1)) {
            i += readCount(runs) + 1;
            if (i >= count)
                throw Exception("Zeros run out of a picture block");
        }
        const unsigned position = Zigzag[i];
        block.values[position] = static_cast<float>(readSigned(values)) * table.inverse[position];
        used |= position;
    }
    readers.tokens = tokens;
    readers.values = values;
    readers.runs = runs;
    inverseDct8x8(block, static_cast<int>(used / 8));
}

} // namespace qorin
