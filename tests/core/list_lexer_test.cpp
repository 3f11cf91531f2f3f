#include "core/list_lexer.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

// All tokens in one line, as their kind's number and text: '1 a|4 |1 b'.
Str tokensOf(std::string_view text, bool wordToComma = false)
{
    ListLexer lexer(text);
    Str tokens;
    for (Token token = lexer.nextToken(wordToComma); token.kind != TokEnd;
         token = lexer.nextToken(wordToComma))
        tokens +=
            (tokens.empty() ? "" : "|") + Str(1, static_cast<char>('0' + token.kind)) + ' ' + token.text;
    return tokens;
}

TEST(ListLexer, CutsStatementsIntoTokens)
{
    const struct {
        const char* text;
        const char* tokens;
    } cases[] = {
        {"a,b", "1 a|4 |1 b"},
        {"  [1, 2] ", "5 |1 1|4 |1 2|6 "},
        {"Material['it''s'] Select", "1 Material|5 |2 it's|6 |1 Select"},
        {"''", "2 "},
        {"''''", "2 '"},
        {"'a' 'b'", "2 a|2 b"},
        {"'abc", "3 abc"},
        {"'abc''", "3 abc'"},
        {"'", "3 "},
        {"ab'c", "1 ab|3 c"},
        {"a\tb \xC3\xA9", "1 a\tb|1 \xC3\xA9"},
        {"", ""},
        {"  ", ""},
    };
    for (const auto& c : cases)
        EXPECT_EQ(tokensOf(c.text), c.tokens) << c.text;
}

TEST(ListLexer, LetsWordsRunToTheComma)
{
    EXPECT_EQ(tokensOf(" hello [the] world's , x", true), "1 hello [the] world's |4 |1 x");
    EXPECT_EQ(tokensOf("'a, b' c", true), "2 a, b|1 c");
}

TEST(ListLexer, HasNoLimitOfLength)
{
    const Str longText(100000, 'x');
    EXPECT_EQ(tokensOf("'" + longText + "'," + longText), "2 " + longText + "|4 |1 " + longText);
}

TEST(ListLexer, HandsOverTheRestOfTheStatement)
{
    ListLexer lexer("Run   a, 'b' ");
    lexer.nextToken();
    EXPECT_EQ(lexer.skipSpaces(), "a, 'b' ");
    EXPECT_EQ(lexer.nextToken().text, "a");
}

} // namespace
} // namespace qorin
