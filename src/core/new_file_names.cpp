#include "core/new_file_names.h"

#include "core/encoding.h"
#include "core/numbers.h"

#include <algorithm>

namespace qorin {

Str NewFileNames::make(std::string_view name)
{
    constexpr std::size_t Longest = 150; // of the 255 bytes that file systems take
    constexpr std::string_view Refused = "/\\:*?\"<>|\x7F";
    Str plain(cutToLength(name, Longest));
    std::replace_if(
        plain.begin(), plain.end(),
        [&](char c) { return static_cast<unsigned char>(c) < ' ' || Refused.find(c) != Str::npos; }, '_');
    Str unique = plain;
    for (int number = 2; !taken_.insert(toLower(unique)).second; ++number)
        unique = plain + ' ' + intToText(number);
    return unique;
}

} // namespace qorin
