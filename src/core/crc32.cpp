#include "core/crc32.h"

#include <array>
#include <cstddef>
#include <cstring>

namespace qorin {

namespace {

// What a byte does to the sum when as many others follow it as the number of the table says. So eight bytes
// are taken at once, and none waits for the one before it.
constexpr std::size_t Step = 8;
using Tables = std::array<std::array<std::uint32_t, 256>, Step>;

constexpr Tables makeTables()
{
    constexpr std::uint32_t Polynomial = 0xEDB88320;
    Tables tables{};
    for (std::uint32_t byte = 0; byte < 256; ++byte) {
        std::uint32_t sum = byte;
        for (int bit = 0; bit < 8; ++bit)
            sum = sum >> 1 ^ (sum & 1 ? Polynomial : 0);
        tables[0][byte] = sum;
    }
    for (std::size_t followers = 1; followers < Step; ++followers)
        for (std::size_t byte = 0; byte < 256; ++byte) {
            const std::uint32_t sum = tables[followers - 1][byte];
            tables[followers][byte] = sum >> 8 ^ tables[0][sum & 0xFF];
        }
    return tables;
}
constexpr Tables Effects = makeTables();

} // namespace

std::uint32_t crc32(std::span<const std::uint8_t> bytes, std::uint32_t before)
{
    std::uint32_t sum = ~before;
    for (; bytes.size() >= Step; bytes = bytes.subspan(Step)) {
        std::uint64_t next;
        std::memcpy(&next, bytes.data(), sizeof next);
        next ^= sum;
        sum = 0;
        for (std::size_t i = 0; i < Step; ++i)
            sum ^= Effects[Step - 1 - i][next >> 8 * i & 0xFF];
    }
    for (const std::uint8_t byte : bytes)
        sum = sum >> 8 ^ Effects[0][(sum ^ byte) & 0xFF];
    return ~sum;
}

} // namespace qorin
