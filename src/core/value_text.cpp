#include "core/value_text.h"

#include "core/numbers.h"
#include "core/rounding.h"

#include <algorithm>

namespace qorin {

namespace {

// Takes a number off the text, and the separator behind it.
std::string_view cutItem(std::string_view& text)
{
    const std::string_view number = cutNumber(text);
    cutNonNumber(text);
    return number;
}

template <class Integer>
Integer roundedWithin(Integer highest, std::string_view number)
{
    return static_cast<Integer>(std::clamp<int>(roundHalfUp(textToFloat(number)), 0, highest));
}

} // namespace

bool textToBool(std::string_view text) { return text.starts_with('T') || text.starts_with('t'); }

Str boolToText(bool value) { return value ? "True" : "False"; }

DoubleRange textToDoubleRange(std::string_view text)
{
    cutNonNumber(text);
    const double first = textToDouble(cutItem(text));
    const std::string_view rest = cutItem(text);
    const double second = rest.empty() ? first : textToDouble(rest);
    return {std::min(first, second), std::max(first, second)};
}

Str doubleRangeToText(const DoubleRange& range)
{
    return "[ " + doubleToText(range.low) + " ; " + doubleToText(range.high) + " ]";
}

ShortPair textToShortPair(std::string_view text)
{
    constexpr std::int16_t Highest = 10000;
    const std::int16_t first = roundedWithin(Highest, cutItem(text));
    const std::string_view rest = cutItem(text);
    return {first, rest.empty() ? first : roundedWithin(Highest, rest)};
}

Str shortPairToText(ShortPair pair) { return intToText(pair.first) + " x " + intToText(pair.second); }

Color24 textToColor24(std::string_view text)
{
    constexpr std::uint8_t Highest = 255;
    Color24 color;
    color.red = roundedWithin(Highest, cutItem(text));
    color.green = roundedWithin(Highest, cutItem(text));
    color.blue = roundedWithin(Highest, cutItem(text));
    return color;
}

Str color24ToText(Color24 color)
{
    return intToText(color.red) + ',' + intToText(color.green) + ',' + intToText(color.blue);
}

Vect3 textToVect3(std::string_view text)
{
    Vect3 vector;
    vector.x = textToFloat(cutItem(text));
    vector.y = textToFloat(cutItem(text));
    vector.z = textToFloat(cutItem(text));
    return vector;
}

Str vector2ToText(const Vect2& vector) { return floatToText(vector.x) + ',' + floatToText(vector.y); }

Str vector3ToText(const Vect3& vector)
{
    return floatToText(vector.x) + ',' + floatToText(vector.y) + ',' + floatToText(vector.z);
}

} // namespace qorin
