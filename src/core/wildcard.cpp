#include "core/wildcard.h"

#include "core/encoding.h"
#include "core/str.h"

#include <array>
#include <cstdint>
#include <vector>

namespace qorin {

namespace {

// 64 places in a pattern, one in each bit. A place lies before a character of the pattern, or at its end;
// stars are not characters but let the place wait.
struct Places {
    std::uint64_t reached = 0;                  // all before this place matches what has been read
    std::uint64_t waiting = 0;                  // a star is here
    std::uint64_t inside = 0;                   // a "?" lies before it, and takes all bytes of its character
    std::uint64_t any = 0;                      // a "?" comes next
    std::array<std::uint64_t, 256> character{}; // this byte comes next
};

class Pattern {
public:
    Pattern(std::string_view pattern, std::size_t length)
        : places_(length / 64 + 1)
        , end_(length)
    {
        std::size_t place = 0;
        for (const char c : pattern) {
            if (c == '*') {
                mark(&Places::waiting, place);
                continue;
            }
            if (c == '?') {
                mark(&Places::any, place);
                mark(&Places::inside, place + 1);
            } else {
                places_[place / 64].character[static_cast<unsigned char>(c)] |= bit(place);
            }
            ++place;
        }
        mark(&Places::reached, 0);
    }

    // Answers false when nothing that follows could match any more.
    bool read(char c)
    {
        const bool continues = isContinuation(c);
        std::uint64_t carry = 0, reached = 0;
        for (Places& places : places_) {
            const std::uint64_t next =
                places.character[static_cast<unsigned char>(c)] | (continues ? 0 : places.any);
            const std::uint64_t stay = places.waiting | (continues ? places.inside : 0);
            const std::uint64_t moved = places.reached & next;
            places.reached = (places.reached & stay) | moved << 1 | carry;
            carry = moved >> 63;
            reached |= places.reached;
        }
        return reached != 0;
    }

    bool atEnd() const { return (places_[end_ / 64].reached & bit(end_)) != 0; }

private:
    static std::uint64_t bit(std::size_t place) { return std::uint64_t{1} << place % 64; }
    void mark(std::uint64_t Places::*set, std::size_t place) { places_[place / 64].*set |= bit(place); }

    std::vector<Places> places_;
    std::size_t end_;
};

} // namespace

// All ways to match are followed side by side, 64 at a time. Going back to the last star on every mismatch
// would be shorter, but a pattern like '*aaaaab' could then keep a long text busy for minutes.
bool matchWildcard(std::string_view pattern, std::string_view text)
{
    const std::size_t length = pattern.size() - countChar(pattern, '*');
    if (length > text.size())
        return false;
    Pattern places(pattern, length);
    for (const char c : text)
        if (!places.read(c))
            return false;
    return places.atEnd();
}

} // namespace qorin
