#include "files/packing.h"

#include "core/byte_reader.h"
#include "files/lznib.h"

#include <lzo/lzo1x.h>

#include <algorithm>
#include <cstddef>
#include <memory>
#include <numeric>

namespace qorin {

namespace {

using Bytes = std::vector<std::uint8_t>;
using ByteSpan = std::span<const std::uint8_t>;

// A stream cannot unpack to more than this for each of its bytes, so memory is made for what can really come.
constexpr std::size_t MostLzoGrowth = 256;

// Answers whether all of it has come.
bool appendLzo(ByteSpan packed, std::size_t size, Bytes& plain)
{
    const std::size_t start = plain.size(), most = std::min(size, MostLzoGrowth * (packed.size() + 1));
    plain.resize(start + most);
    lzo_uint length = most;
    const int result =
        lzo1x_decompress_safe(packed.data(), packed.size(), plain.data() + start, &length, nullptr);
    plain.resize(start + std::min<std::size_t>(length, most));
    return result == LZO_E_OK && length == size;
}

// Of older files: pieces of a million bytes, each with its packed length before it, and the sum of all bytes
// at the end. Nothing is packed this way any more.
bool unpackLzoBlocks(ByteReader packed, std::size_t plainSize, Bytes& plain)
{
    constexpr std::size_t PieceSize = 1000000;
    while (plain.size() < plainSize) {
        const std::size_t length = packed.readIfThere<std::uint32_t>().value_or(0);
        if (!appendLzo(packed.take(std::min(length, packed.left())),
                       std::min(PieceSize, plainSize - plain.size()), plain))
            return false;
    }
    return packed.readIfThere<std::uint64_t>() ==
           std::accumulate(plain.begin(), plain.end(), std::uint64_t{0});
}

} // namespace

Bytes packLzo(ByteSpan plain)
{
    // As long as it may get where nothing repeats. What is not written needs no memory.
    const auto packed = std::make_unique_for_overwrite<std::uint8_t[]>(plain.size() + plain.size() / 16 + 67);
    const auto memory = std::make_unique<std::max_align_t[]>(LZO1X_1_MEM_COMPRESS / sizeof(std::max_align_t));
    lzo_uint length = 0;
    lzo1x_1_compress(plain.data(), plain.size(), packed.get(), &length, memory.get());
    return Bytes(packed.get(), packed.get() + length);
}

Unpacked unpack(Packing method, ByteSpan packed, std::uint32_t plainSize)
{
    Unpacked result{{}, false};
    switch (method) {
    case Packing::Lzo:
        result.isWhole = appendLzo(packed, plainSize, result.plain);
        break;
    case Packing::LzoBlocks:
        result.isWhole = unpackLzoBlocks(ByteReader(packed), plainSize, result.plain);
        break;
    case Packing::Lznib:
        result.plain = unpackLznib(packed, plainSize);
        result.isWhole = result.plain.size() == plainSize;
        break;
    case Packing::None:
        break;
    }
    return result;
}

} // namespace qorin
