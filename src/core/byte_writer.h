// Collects the numbers and bytes of a file or of a part of one, in the form that ByteReader reads.
#pragma once

#include <bit>
#include <cstdint>
#include <span>
#include <type_traits>
#include <vector>

namespace qorin {

static_assert(std::endian::native == std::endian::little, "files are little-endian");

class ByteWriter {
public:
    const std::vector<std::uint8_t>& bytes() const { return bytes_; }

    template <class Number>
    void write(Number number)
    {
        static_assert(std::is_arithmetic_v<Number> && !std::is_same_v<Number, bool>);
        append({reinterpret_cast<const std::uint8_t*>(&number), sizeof number});
    }

    void append(std::span<const std::uint8_t> bytes)
    {
        bytes_.insert(bytes_.end(), bytes.begin(), bytes.end());
    }

private:
    std::vector<std::uint8_t> bytes_;
};

} // namespace qorin
