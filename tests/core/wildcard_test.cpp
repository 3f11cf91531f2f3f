#include "core/str.h"
#include "core/wildcard.h"

#include <gtest/gtest.h>

#include <random>

namespace qorin {
namespace {

TEST(Wildcard, MatchesTheWholeText)
{
    const struct {
        const char* pattern;
        const char* text;
        bool matches;
    } cases[] = {
        {"*.qmo", "a.qmo", true},
        {"*.qmo", "a.qmo2", false},
        {"Bay", "bay", false},
        {"?x", "x", false},
        {"a*", "a", true},
        {"**", "", true},
        {"", "", true},
        {"", "a", false},
        {"*ab*ac", "abaabxac", true},
        {"caf?", "caf\xC3\xA9", true},
        {"caf??", "caf\xC3\xA9", false},
        {"*??", "\xC3\xA9", false},
        {"?*\xC3\xA9?", "\xC3\xA9\xC3\xA9\xE2\x82\xAC", true},
    };
    for (const auto& c : cases)
        EXPECT_EQ(matchWildcard(c.pattern, c.text), c.matches) << c.pattern << " on " << c.text;
}

// The definition, as slow as it is short.
bool matchesByDefinition(std::string_view pattern, std::string_view text)
{
    if (pattern.empty())
        return text.empty();
    if (pattern[0] == '*')
        return matchesByDefinition(pattern.substr(1), text) ||
               (!text.empty() && matchesByDefinition(pattern, text.substr(1)));
    return !text.empty() && (pattern[0] == '?' || pattern[0] == text[0]) &&
           matchesByDefinition(pattern.substr(1), text.substr(1));
}

TEST(Wildcard, AgreesWithItsDefinition)
{
    std::mt19937 random(1);
    const auto textOf = [&](std::string_view characters, std::size_t longest) {
        Str text(random() % (longest + 1), ' ');
        for (char& c : text)
            c = characters[random() % characters.size()];
        return text;
    };
    for (int i = 0; i < 20000; ++i) {
        const Str pattern = textOf("ab?*", 7), text = textOf("ab", 9);
        ASSERT_EQ(matchWildcard(pattern, text), matchesByDefinition(pattern, text))
            << pattern << " on " << text;
    }
}

} // namespace
} // namespace qorin
