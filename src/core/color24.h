// A colour of three bytes, as the pixels of a picture hold it, and its way to real components and back.
#pragma once

#include "core/rounding.h"
#include "core/vect_math.h"

#include <array>
#include <compare>
#include <cstdint>

namespace qorin {

// byteToUnit[b] is b / 255, for loops over pixels.
inline constexpr std::array<float, 256> byteToUnit = [] {
    std::array<float, 256> table{};
    for (std::size_t i = 0; i < table.size(); ++i)
        table[i] = static_cast<float>(i) / 255;
    return table;
}();

// What lies outside 0 to 1 becomes 0 or 255.
constexpr std::uint8_t unitToByte(float component) { return roundToByte(255.0 * component); }

// The order of the bytes is that of the pixels; everywhere else red comes first.
struct Color24 {
    std::uint8_t blue = 0, green = 0, red = 0;

    static constexpr Color24 rgb(std::uint8_t red, std::uint8_t green, std::uint8_t blue)
    {
        return {blue, green, red};
    }
    static constexpr Color24 fromFloats(const Vect3& rgb)
    {
        return {unitToByte(rgb.z), unitToByte(rgb.y), unitToByte(rgb.x)};
    }
    constexpr Vect3 toFloats() const { return {byteToUnit[red], byteToUnit[green], byteToUnit[blue]}; }

    // One number with red in its lowest byte, 0x00BBGGRR, as hosts and databases keep a colour.
    static constexpr Color24 fromColorRef(std::uint32_t value)
    {
        return {static_cast<std::uint8_t>(value >> 16), static_cast<std::uint8_t>(value >> 8),
                static_cast<std::uint8_t>(value)};
    }
    constexpr std::uint32_t toColorRef() const { return std::uint32_t(blue) << 16 | green << 8 | red; }

    friend constexpr auto operator<=>(const Color24&, const Color24&) = default;
};
static_assert(sizeof(Color24) == 3, "rows of pixels are read as arrays of colours");

// Weight 1 gives a, weight 0 gives b.
constexpr Color24 blendColorLinear(Color24 a, Color24 b, float weight)
{
    return Color24::fromFloats(a.toFloats() * weight + b.toFloats() * (1 - weight));
}

} // namespace qorin
