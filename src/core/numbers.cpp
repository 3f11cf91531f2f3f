#include "core/numbers.h"

#include "core/rounding.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

namespace qorin {

namespace {

// The C library's white space; a view cannot ask for it without the locale.
constexpr std::string_view Blanks = " \t\n\v\f\r";

std::string_view withoutLeadingBlanks(std::string_view text)
{
    text.remove_prefix(std::min(text.find_first_not_of(Blanks), text.size()));
    return text;
}

// Takes a sign off the text and tells whether it was a minus.
bool cutSign(std::string_view& text)
{
    if (text.empty() || (text.front() != '-' && text.front() != '+'))
        return false;
    const bool negative = text.front() == '-';
    text.remove_prefix(1);
    return negative;
}

std::size_t countDigits(std::string_view text)
{
    return static_cast<std::size_t>(std::find_if_not(text.begin(), text.end(), isDigit) - text.begin());
}

// The decimal power of a number's first digit that is not 0. It tells a number too large for a double from
// one too small, which std::from_chars reports alike.
long long magnitude(std::string_view digits, std::string_view fraction, std::string_view exponent)
{
    const long long power = exponent.empty() ? 0 : textToInt(exponent.substr(1));
    if (const auto first = digits.find_first_not_of('0'); first != std::string_view::npos)
        return power + static_cast<long long>(digits.size() - first);
    return power - static_cast<long long>(std::min(fraction.find_first_not_of('0'), fraction.size()));
}

template <class Float>
Str generalText(Float value)
{
    if (value == 0 || std::isnan(value))
        return "0";
    value = std::clamp(value, std::numeric_limits<Float>::lowest(), std::numeric_limits<Float>::max());
    char buffer[32];
    const auto end = std::to_chars(buffer, std::end(buffer), value, std::chars_format::general, 6).ptr;
    return Str(buffer, end);
}

} // namespace

int textToInt(std::string_view text)
{
    text = withoutLeadingBlanks(text);
    const bool negative = cutSign(text);
    const std::string_view digits = text.substr(0, countDigits(text));
    std::int64_t value = 0;
    if (std::from_chars(digits.data(), digits.data() + digits.size(), value).ec ==
        std::errc::result_out_of_range)
        value = std::numeric_limits<std::int64_t>::max();
    constexpr std::int64_t Lowest = std::numeric_limits<int>::min(),
                           Highest = std::numeric_limits<int>::max();
    return static_cast<int>(std::clamp(negative ? -value : value, Lowest, Highest));
}

double textToDouble(std::string_view text)
{
    text = withoutLeadingBlanks(text);
    const bool negative = cutSign(text);

    const std::string_view digits = text.substr(0, countDigits(text));
    std::size_t length = digits.size();
    std::string_view fraction;
    if (text.substr(length).starts_with('.')) {
        fraction = text.substr(length + 1, countDigits(text.substr(length + 1)));
        length += 1 + fraction.size();
    }
    if (digits.empty() && fraction.empty())
        return 0;
    std::string_view rest = text.substr(length);
    const std::string_view exponent = cutExponent(rest);
    length += exponent.size();

    double value = 0;
    if (std::from_chars(text.data(), text.data() + length, value).ec == std::errc::result_out_of_range)
        value = magnitude(digits, fraction, exponent) > 0 ? std::numeric_limits<double>::max() : 0;
    return negative && value != 0 ? -value : value;
}

std::string_view cutExponent(std::string_view& text)
{
    if (text.empty() || toLower(text.front()) != 'e')
        return {};
    std::string_view rest = text.substr(1);
    cutSign(rest);
    const std::size_t count = countDigits(rest);
    if (count == 0)
        return {};
    const std::string_view exponent = text.substr(0, text.size() - rest.size() + count);
    text.remove_prefix(exponent.size());
    return exponent;
}

float textToFloat(std::string_view text)
{
    constexpr double Highest = std::numeric_limits<float>::max();
    return static_cast<float>(std::clamp(textToDouble(text), -Highest, Highest)) + 0.0f;
}

std::uint32_t hexTextToInt(std::string_view text)
{
    text = withoutLeadingBlanks(text);
    const bool negative = cutSign(text);
    if (text.starts_with("0x") || text.starts_with("0X"))
        text.remove_prefix(2);
    std::uint32_t value = 0;
    if (std::from_chars(text.data(), text.data() + text.size(), value, 16).ec ==
        std::errc::result_out_of_range)
        return std::numeric_limits<std::uint32_t>::max();
    return negative ? 0 - value : value;
}

Str intToText(std::int64_t value) { return std::to_string(value); }

Str intToHexText(std::uint32_t value)
{
    char buffer[8];
    return Str(buffer, std::to_chars(buffer, std::end(buffer), value, 16).ptr);
}

Str floatToText(float value) { return generalText(value); }

Str doubleToText(double value) { return generalText(value); }

Str decimalsToText(double value, int decimals)
{
    if (!std::isfinite(value))
        value = std::isnan(value) ? 0 : std::copysign(std::numeric_limits<double>::max(), value);
    char buffer[std::numeric_limits<double>::max_exponent10 + 64];
    decimals = std::clamp(decimals, 0, 32);
    const std::string_view text(
        buffer, std::to_chars(buffer, std::end(buffer), value, std::chars_format::fixed, decimals).ptr);
    const bool isMinusZero = text.starts_with('-') && text.find_first_not_of("-0.") == std::string_view::npos;
    return Str(text.substr(isMinusZero ? 1 : 0));
}

Str formatFixed(float value, int decimals)
{
    constexpr float PowersOfTen[] = {1, 1e1f, 1e2f, 1e3f, 1e4f, 1e5f, 1e6f, 1e7f, 1e8f};
    const auto places = static_cast<std::size_t>(std::clamp(decimals, 0, 8));
    Str text = intToPaddedText(roundHalfUp(std::abs(value) * PowersOfTen[places]), places + 1);
    if (places > 0)
        text.insert(text.size() - places, 1, '.');
    return value < 0 ? '-' + text : text;
}

Str intToPaddedText(std::int64_t value, std::size_t width, char fill)
{
    const Str text = intToText(value);
    return Str(width - std::min(width, text.size()), fill) + text;
}

} // namespace qorin
