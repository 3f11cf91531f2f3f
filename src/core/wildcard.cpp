#include "core/wildcard.h"

#include "core/encoding.h"

namespace qorin {

namespace {

std::size_t nextCharacter(std::string_view text, std::size_t position)
{
    do {
        ++position;
    } while (position < text.size() && isContinuation(text[position]));
    return position;
}

} // namespace

bool matchWildcard(std::string_view pattern, std::string_view text)
{
    constexpr std::size_t None = std::string_view::npos;
    std::size_t place = 0, position = 0;
    // On a mismatch the last star takes one character more. Earlier stars need no second try.
    std::size_t afterStar = None, retry = 0;
    while (position < text.size()) {
        const char next = place < pattern.size() ? pattern[place] : '\0';
        if (next == '*') {
            afterStar = ++place;
            retry = position;
        } else if (next == '?') {
            ++place;
            position = nextCharacter(text, position);
        } else if (place < pattern.size() && next == text[position]) {
            ++place;
            ++position;
        } else if (afterStar != None) {
            place = afterStar;
            position = retry = nextCharacter(text, retry);
        } else {
            return false;
        }
    }
    return pattern.find_first_not_of('*', place) == None;
}

} // namespace qorin
