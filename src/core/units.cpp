#include "core/units.h"

#include "core/angles.h"
#include "core/numbers.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>

namespace qorin {

namespace {

constexpr float CentimetresPerInch = 2.54f;
constexpr int HundredthsPerSecond = 100;
constexpr int HundredthsPerMinute = 60 * HundredthsPerSecond;

// A huge number in a text must not become an infinity in the scene.
float finite(float value)
{
    constexpr float Highest = std::numeric_limits<float>::max();
    return std::clamp(value, -Highest, Highest);
}

// The word behind the number, up to the next blank.
std::string_view unitWordOf(std::string_view text)
{
    const auto start =
        std::find_if(text.begin(), text.end(), [](char c) { return c != ' ' && !isNumberChar(c); });
    return before(text.substr(static_cast<std::size_t>(start - text.begin())), ' ');
}

float millimetresPer(std::string_view unit)
{
    constexpr struct {
        std::string_view unit;
        float millimetres;
    } Units[] = {{"cm", 10}, {"dm", 100}, {"m", 1000}, {"dam", 1e4f}, {"hm", 1e5f}, {"km", 1e6f}};
    for (const auto& known : Units)
        if (known.unit == unit)
            return known.millimetres;
    return 1;
}

// Takes a run of digits off the text, and the one character that separates it from the next. Where no digit
// is, the rest of the text says nothing about the time and goes as a whole.
std::string_view cutTimePart(std::string_view& text)
{
    const std::string_view digits = text.substr(0, text.find_first_not_of("0123456789"));
    text.remove_prefix(digits.empty() ? text.size() : std::min(digits.size() + 1, text.size()));
    return digits;
}

std::int64_t roundHalfUpTo64Bits(double value)
{
    constexpr double Limit = 9e18;
    return static_cast<std::int64_t>(std::clamp(std::floor(value + 0.5), -Limit, Limit));
}

Str groupThousands(std::int64_t value)
{
    Str digits = intToText(value);
    for (std::size_t place = digits.size(); place > 3;)
        digits.insert(place -= 3, 1, '\'');
    return digits;
}

} // namespace

Str formatLength(float millimetres)
{
    const double value = millimetres, magnitude = std::abs(value);
    if (magnitude < 1e3)
        return decimalsToText(value, 3) + " mm";
    if (magnitude < 1e6)
        return decimalsToText(value / 1e3, 3) + " m";
    return decimalsToText(value / 1e6, magnitude < 1e10 ? 3 : 0) + " km";
}

float parseLength(std::string_view text)
{
    return finite(textToFloat(text) * millimetresPer(unitWordOf(text)));
}

Str formatUnitLength(float centimetres, bool inches)
{
    return inches ? formatFixed(centimetres / CentimetresPerInch, 2) + " \""
                  : formatFixed(centimetres, 2) + " cm";
}

float parseUnitLength(std::string_view text, bool inches)
{
    return finite(textToFloat(text) * (inches ? CentimetresPerInch : 1));
}

Str formatSpeed(float speed) { return formatLength(finite(speed * 1000)) + "/s"; }

float parseSpeed(std::string_view text) { return parseLength(before(text, '/')) / 1000; }

Str formatTime(int hundredths)
{
    const std::int64_t time = std::abs(static_cast<std::int64_t>(hundredths));
    Str text = hundredths < 0 ? "-" : "";
    text += intToText(time / HundredthsPerMinute) + ':';
    text += intToPaddedText(time % HundredthsPerMinute / HundredthsPerSecond, 2);
    if (const std::int64_t rest = time % HundredthsPerSecond)
        text += '.' + intToPaddedText(rest, 2);
    return text;
}

int parseTime(std::string_view text)
{
    const bool hasMinutes = text.find(':') != std::string_view::npos;
    const std::int64_t minutes = hasMinutes ? textToInt(cutTimePart(text)) : 0;
    const std::int64_t seconds = textToInt(cutTimePart(text));
    Str fraction(cutTimePart(text));
    fraction.resize(2, '0'); // a single digit is tenths
    const std::int64_t time =
        minutes * HundredthsPerMinute + seconds * HundredthsPerSecond + textToInt(fraction);
    return static_cast<int>(std::min<std::int64_t>(time, std::numeric_limits<int>::max()));
}

Str formatDegrees(float radians, int decimals)
{
    return formatFixed(toDegrees(radians), decimals) + " \u00B0";
}

float parseDegrees(std::string_view text) { return toRadians(textToFloat(text)); }

Str formatRatio(float ratio)
{
    const Str sign = ratio < 0 ? "-" : "";
    const float magnitude = std::abs(ratio);
    if (magnitude >= 1)
        return sign + formatFixed(magnitude, magnitude < 1e3f ? 4 : magnitude < 1e5f ? 2 : 0) + ":1";
    return sign + "1:" + formatFixed(1 / magnitude, magnitude > 1e-3f ? 4 : magnitude > 1e-5f ? 2 : 0);
}

std::optional<float> parseRatio(std::string_view text)
{
    const float sign = text.starts_with('-') ? -1 : 1;
    if (sign < 0)
        text.remove_prefix(1);
    if (!text.starts_with("1:"))
        return sign * textToFloat(text);
    const float divisor = std::abs(textToFloat(text.substr(2)));
    if (divisor == 0)
        return std::nullopt;
    return sign * finite(1 / divisor);
}

Str formatPercent(float fraction)
{
    constexpr float LeastShown = 0.0005f;
    const float percentage = fraction * 100;
    return formatFixed(std::abs(percentage) < LeastShown ? 0 : percentage, 3) + " %";
}

float parsePercent(std::string_view text) { return textToFloat(text) / 100; }

Str formatPixels(float pixels) { return formatFixed(pixels, 3) + " pels"; }

Str formatQuantity(double quantity)
{
    // What was summed up in fractions may lack the last bit of a half. Single precision brings it back, as
    // far as it has halves.
    constexpr double LastHalf = 1 << 23;
    const std::int64_t whole =
        roundHalfUpTo64Bits(std::abs(quantity) < LastHalf ? static_cast<float>(quantity) : quantity);
    return (whole < 0 ? "-" : "") + groupThousands(std::abs(whole));
}

Str formatAmount(double amount)
{
    const std::int64_t hundredths = roundHalfUpTo64Bits(amount * 100), magnitude = std::abs(hundredths);
    return (hundredths < 0 ? "-" : "") + groupThousands(magnitude / 100) + '.' +
           intToPaddedText(magnitude % 100, 2);
}

int columnLetterIndex(std::string_view text)
{
    return !text.empty() && isLetter(text.front()) ? toUpper(text.front()) - 'A' + 1 : 0;
}

} // namespace qorin
