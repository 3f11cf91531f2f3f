// Collects the numbers and bytes of a file or of a part of one, in the form that ByteReader reads.
#pragma once

#include <bit>
#include <cstdint>
#include <cstring>
#include <span>
#include <type_traits>
#include <utility>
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

    // Of what is there, as much as the number takes.
    template <class Number>
    void overwrite(std::size_t position, Number number)
    {
        std::memcpy(bytes_.data() + position, &number, sizeof number);
    }

    // The memory stays, for what comes next.
    void clear() { bytes_.clear(); }

    std::vector<std::uint8_t> take() { return std::move(bytes_); }

private:
    std::vector<std::uint8_t> bytes_;
};

} // namespace qorin
