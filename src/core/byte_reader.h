// Reads numbers and runs of bytes from data that came from outside: model files, pictures, answers of a
// server.
//
// Nothing is ever read past the end; whoever asks for more than is left gets an Exception. So a count that
// the data claims is safe to use once its bytes were taken, and only then is memory made for it:
//
//     const auto count = reader.read<std::uint32_t>();
//     const auto codes = reader.take(std::size_t{2} * count);   // throws when they are not there
//
// The reader does not own the bytes, and what it hands out points into them.
#pragma once

#include "core/exceptions.h"

#include <bit>
#include <cstdint>
#include <cstring>
#include <optional>
#include <span>
#include <type_traits>

namespace qorin {

// Numbers are copied as they stand in memory.
static_assert(std::endian::native == std::endian::little, "files are little-endian");

class ByteReader {
public:
    explicit ByteReader(std::span<const std::uint8_t> bytes) : rest_(bytes) {}

    std::size_t left() const { return rest_.size(); }
    bool atEnd() const { return rest_.empty(); }

    template <class Number>
    Number read()
    {
        static_assert(std::is_arithmetic_v<Number> && !std::is_same_v<Number, bool>);
        Number number;
        std::memcpy(&number, take(sizeof number).data(), sizeof number);
        return number;
    }

    // Nothing where the data ends, for whoever expects that.
    template <class Number>
    std::optional<Number> readIfThere()
    {
        return left() < sizeof(Number) ? std::nullopt : std::optional(read<Number>());
    }

    std::span<const std::uint8_t> take(std::size_t count)
    {
        if (count > rest_.size())
            throw Exception("The data ends too early");
        const auto taken = rest_.first(count);
        rest_ = rest_.subspan(count);
        return taken;
    }
    std::span<const std::uint8_t> takeRest() { return take(left()); }

private:
    std::span<const std::uint8_t> rest_;
};

} // namespace qorin
