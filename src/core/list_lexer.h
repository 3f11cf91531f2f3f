// Cuts a statement, or the argument list in it, into words, quoted texts, commas and brackets:
//     Material['Dark ''red'''] SetName 'x', 12
//
// Only the blank separates; a tab is part of a word. The lexer keeps a view of the text, which must outlive
// it.
#pragma once

#include "core/str.h"

namespace qorin {

enum TokenKind {
    TokEnd,
    TokWord,
    TokString,
    TokOpenString, // the closing quote is missing
    TokComma,
    TokOpenBracket,
    TokCloseBracket
};

struct Token {
    TokenKind kind = TokEnd;
    Str text; // of words and quoted texts, without the quotes; two quotes inside have become one
};

class ListLexer {
public:
    explicit ListLexer(std::string_view text) : rest_(text) {}

    // With `wordToComma`, a word runs to the next comma and holds the blanks, quotes and brackets on its way.
    Token nextToken(bool wordToComma = false);

    // Moves on to the next character that is no blank, and answers all that is left from there.
    std::string_view skipSpaces();

private:
    Token quotedText();

    std::string_view rest_;
};

} // namespace qorin
