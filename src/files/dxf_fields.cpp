#include "files/dxf_fields.h"

#include "core/encoding.h"
#include "core/numbers.h"
#include "scene/qor_shape.h"

#include <algorithm>

namespace qorin {

namespace {

constexpr std::size_t LongestLine = 127;

// The digits of a line, whatever stands around and between them.
std::uint32_t readDigits(std::string_view line)
{
    std::uint32_t value = 0;
    for (const char c : line)
        if (isDigit(c))
            value = std::min(value, 99'999'999u) * 10 + static_cast<std::uint32_t>(c - '0');
    return value;
}

// Some programs write "nan" or "1.#IND" when they have miscalculated.
bool isSoundNumber(std::string_view text, float value)
{
    return text.find_first_of("nN#") == std::string_view::npos && QorShape::Coordinates.clamp(value) == value;
}

} // namespace

std::string_view DXFLineReader::readLine()
{
    const auto isLineEnd = [](char c) { return c == '\n' || c == '\r'; };
    const auto length =
        static_cast<std::size_t>(std::find_if(rest_.begin(), rest_.end(), isLineEnd) - rest_.begin());
    const std::string_view line = cutToLength(rest_.substr(0, length), LongestLine);
    rest_.remove_prefix(length);
    rest_.remove_prefix(rest_.starts_with("\r\n") ? 2 : std::min<std::size_t>(rest_.size(), 1));
    return line;
}

std::optional<DXFLineReader::Pair> DXFLineReader::readPair()
{
    if (rest_.empty())
        return {};
    const std::string_view code = readLine();
    const int sign = code.find('-') == std::string_view::npos ? 1 : -1;
    return Pair{sign * static_cast<int>(readDigits(code)), readLine()};
}

void DXFFields::take(const DXFLineReader::Pair& pair)
{
    const auto [code, value] = pair;
    if (code == 2) {
        name_ = value;
    } else if (code == 8) {
        layer_ = value;
    } else if (code >= FirstInteger && code <= LastInteger) {
        integers_[code - FirstInteger] = readDigits(value);
    } else if ((code >= 10 && code < 60) || (code >= 210 && code <= LastNumber)) {
        numbers_[code] = textToFloat(value);
        areSound_ = areSound_ && isSoundNumber(value, *numbers_[code]);
    }
}

} // namespace qorin
