#include "core/figure_reader.h"

#include "core/encoding.h"
#include "core/numbers.h"
#include "core/tab_fields.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <span>

namespace qorin {

namespace {

constexpr std::string_view Blanks[] = {" ", "\u00A0", "\u2009", "\u202F"}, Apostrophes[] = {"'", "\u2019"},
                           Minuses[] = {"-", "\u2212", "\u2013"}, Pluses[] = {"+"}, Brackets[] = {"("};
using Characters = std::span<const std::string_view>;

// The length of the one that the text begins with; 0 for none of them.
std::size_t lengthOf(Characters characters, std::string_view text)
{
    const auto found = std::find_if(characters.begin(), characters.end(),
                                    [&](std::string_view each) { return text.starts_with(each); });
    return found == characters.end() ? 0 : found->size();
}

bool cut(std::string_view& text, Characters characters)
{
    const std::size_t length = lengthOf(characters, text);
    text.remove_prefix(length);
    return length > 0;
}

std::size_t countDigits(std::string_view text)
{
    return std::min(text.find_first_not_of("0123456789"), text.size());
}

// The dash of "CHF -.95", which stands for no whole franc and is no minus.
bool cutDashForZero(std::string_view& text)
{
    std::string_view rest = text;
    const auto cutAll = [&](Characters characters) {
        bool isAny = false;
        while (cut(rest, characters))
            isAny = true;
        return isAny;
    };
    cutAll(Blanks);
    const bool isZero = cutAll(Minuses) && (rest.starts_with('.') || rest.starts_with(',')) &&
                        countDigits(rest.substr(1)) == 2;
    if (isZero)
        text = rest;
    return isZero;
}

// A currency or a short word, as in "R$", "kr." and "Rs.500". False for a longer one.
bool cutCurrency(std::string_view& text)
{
    constexpr int LongestWord = 3;
    char last = 0;
    for (int length = 0; !text.empty(); ++length) {
        const char c = text.front();
        const bool isAscii = !(c & 0x80);
        if (isAscii ? !isLetter(c) && c != '$' : lengthOf(Blanks, text) || lengthOf(Minuses, text))
            break;
        if (length == LongestWord)
            return false;
        last = c;
        do
            text.remove_prefix(1);
        while (!text.empty() && isContinuation(text.front()));
    }
    // The point of "$.50" belongs to the number.
    if (last && text.starts_with('.') && (isLetter(last) || countDigits(text.substr(1)) == 0))
        text.remove_prefix(1);
    return true;
}

struct WrittenNumber {
    Str digits;
    std::string_view exponent;
    int points = 0, commas = 0;
    char lastMark = 0; // a point or a comma
    std::size_t digitsBeforeMark = 0;
    bool hasOtherMarks = false, isNegative = false;

    int marks() const { return points + commas; }

    bool isOpen() const
    {
        return marks() == 1 && !hasOtherMarks && exponent.empty() && digitsBeforeMark >= 1 &&
               digitsBeforeMark <= 3 && digits.front() != '0' && digits.size() == digitsBeforeMark + 3;
    }

    // That it proves, also where it has no decimals; 0 when it proves none.
    char decimalSign() const
    {
        if (marks() == 0 || isOpen())
            return 0;
        const bool isRepeated = marks() > 1 && (points == 0 || commas == 0);
        return !isRepeated ? lastMark : lastMark == '.' ? ',' : '.';
    }

    double value(char decimalSign) const
    {
        Str text = digits;
        if (lastMark && lastMark == decimalSign)
            text.insert(digitsBeforeMark, 1, '.');
        constexpr double Most = 1e20;
        const double magnitude = textToDouble(text.append(exponent));
        return magnitude > Most ? 0 : isNegative ? -magnitude : magnitude;
    }
};

// Answers whether one of them makes the number negative.
bool cutSigns(std::string_view& text)
{
    bool isNegative = false;
    for (;;) {
        if (cut(text, Minuses) || cut(text, Brackets))
            isNegative = true;
        else if (!cut(text, Blanks) && !cut(text, Pluses))
            return isNegative;
    }
}

// With the marks behind which more of them follow.
void cutDigits(std::string_view& text, WrittenNumber& number)
{
    for (;;) {
        const std::size_t count = countDigits(text);
        number.digits += text.substr(0, count);
        text.remove_prefix(count);
        const bool isPoint = text.starts_with('.'), isDecimalMark = isPoint || text.starts_with(',');
        const std::size_t blank = lengthOf(Blanks, text), apostrophe = lengthOf(Apostrophes, text),
                          mark = isDecimalMark ? 1 : blank + apostrophe,
                          following = countDigits(text.substr(mark));
        if (mark == 0 || following == 0 || (blank && following != 3) ||
            (number.digits.empty() && !isDecimalMark))
            return;
        if (isDecimalMark) {
            ++(isPoint ? number.points : number.commas);
            number.lastMark = text.front();
            number.digitsBeforeMark = number.digits.size();
        } else {
            number.hasOtherMarks = true;
        }
        text.remove_prefix(mark);
    }
}

std::optional<WrittenNumber> findNumber(std::string_view text)
{
    WrittenNumber number;
    number.isNegative = cutSigns(text);
    const std::size_t length = text.size();
    if (!cutCurrency(text))
        return std::nullopt;
    const bool hasCurrency = text.size() < length;
    if (!hasCurrency || !cutDashForZero(text))
        number.isNegative = cutSigns(text) || number.isNegative;
    cutDigits(text, number);
    if (number.digits.empty())
        return std::nullopt;
    number.exponent = cutExponent(text);
    while (cut(text, Blanks)) {
    }
    number.isNegative = number.isNegative || lengthOf(Minuses, text);
    return number;
}

std::optional<WrittenNumber> findNumber(std::string_view line, int column)
{
    return findNumber(tabField(line, column).value_or(""));
}

} // namespace

FigureReader::FigureReader(std::string_view table, const std::vector<int>& columns)
{
    for (const int column : columns)
        columns_[column] = {};
    int points = 0, commas = 0; // numbers that prove them
    cutLine(table);
    while (!table.empty()) {
        const std::string_view line = cutLine(table);
        for (auto& [number, column] : columns_) {
            const auto written = findNumber(line, number);
            if (!written)
                continue;
            column.hasNumbers = true;
            const bool isWhole = written->marks() == 0 && !written->hasOtherMarks;
            const double magnitude = std::abs(written->value(0));
            column.hasSmallWholeNumbers |= isWhole && magnitude >= 1 && magnitude <= 999;
            const char sign = written->decimalSign();
            points += sign == '.';
            commas += sign == ',';
        }
    }
    if (points != commas)
        decimalSign_ = points > commas ? '.' : ',';
}

double FigureReader::read(std::string_view line, int column) const
{
    const auto written = findNumber(line, column);
    if (!written)
        return 0;
    if (!written->isOpen())
        return written->value(written->decimalSign());
    // Pieces come one by one, and then in thousands.
    const char otherwise = columns_.at(column).hasSmallWholeNumbers ? 0 : '.';
    return written->value(decimalSign_ ? decimalSign_ : otherwise);
}

} // namespace qorin
