#include "core/base64.h"

#include <algorithm>
#include <array>
#include <cstdint>

namespace qorin {

namespace {

constexpr std::string_view Alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
constexpr std::uint8_t Padding = 254;
constexpr std::uint8_t Foreign = 255;

constexpr std::array<std::uint8_t, 256> Values = [] {
    std::array<std::uint8_t, 256> values{};
    values.fill(Foreign);
    for (std::size_t i = 0; i < Alphabet.size(); ++i)
        values[static_cast<std::uint8_t>(Alphabet[i])] = static_cast<std::uint8_t>(i);
    values['='] = Padding;
    return values;
}();

std::uint8_t valueOf(char c) { return Values[static_cast<std::uint8_t>(c)]; }

} // namespace

Str base64Encode(std::string_view bytes)
{
    Str text;
    text.reserve((bytes.size() + 2) / 3 * 4);
    while (!bytes.empty()) {
        const std::string_view group = bytes.substr(0, 3);
        std::uint32_t bits = 0;
        for (std::size_t i = 0; i < 3; ++i)
            bits = bits << 8 | (i < group.size() ? static_cast<std::uint8_t>(group[i]) : 0u);
        for (std::size_t i = 0; i < 4; ++i)
            text += i <= group.size() ? Alphabet[bits >> (18 - 6 * i) & 63] : '=';
        bytes.remove_prefix(group.size());
    }
    return text;
}

// A "=" takes one byte off its group, wherever in the group it stands, and more groups may follow.
std::optional<Str> base64Decode(std::string_view text)
{
    if (text.size() % 4 != 0 || !isBase64(text))
        return std::nullopt;
    Str bytes;
    bytes.reserve(text.size() / 4 * 3);
    for (; !text.empty(); text.remove_prefix(4)) {
        const auto padding = countChar(text.substr(0, 4), '=');
        if (padding == 4)
            return std::nullopt;
        const std::array<unsigned, 4> v = {valueOf(text[0]), valueOf(text[1]), valueOf(text[2]),
                                           valueOf(text[3])};
        const std::array<char, 3> group = {static_cast<char>(v[0] << 2 | v[1] >> 4),
                                           static_cast<char>(v[1] << 4 | v[2] >> 2),
                                           static_cast<char>(v[2] << 6 | v[3])};
        bytes.append(group.data(), 3 - padding);
    }
    return bytes;
}

std::optional<Str> base64DecodeStart(std::string_view text)
{
    return base64Decode(text.substr(0, text.size() / 4 * 4));
}

bool isBase64(std::string_view text)
{
    return std::all_of(text.begin(), text.end(), [](char c) { return valueOf(c) != Foreign; });
}

} // namespace qorin
