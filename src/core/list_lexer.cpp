#include "core/list_lexer.h"

#include <algorithm>
#include <utility>

namespace qorin {

std::string_view ListLexer::skipSpaces()
{
    rest_.remove_prefix(std::min(rest_.find_first_not_of(' '), rest_.size()));
    return rest_;
}

Token ListLexer::nextToken(bool wordToComma)
{
    if (skipSpaces().empty())
        return {};

    const auto mark = [this](TokenKind kind) {
        rest_.remove_prefix(1);
        return Token{kind, {}};
    };
    switch (rest_.front()) {
    case ',':
        return mark(TokComma);
    case '[':
        return mark(TokOpenBracket);
    case ']':
        return mark(TokCloseBracket);
    case '\'':
        return quotedText();
    }

    const std::string_view word = rest_.substr(0, rest_.find_first_of(wordToComma ? "," : " ',[]"));
    rest_.remove_prefix(word.size());
    return {TokWord, Str(word)};
}

Token ListLexer::quotedText()
{
    for (Str text;; text += '\'') {
        rest_.remove_prefix(1); // the opening quote, or the second of two
        const std::string_view part = before(rest_, '\'');
        rest_.remove_prefix(part.size());
        text += part;
        if (rest_.empty())
            return {TokOpenString, std::move(text)};
        rest_.remove_prefix(1);
        if (!rest_.starts_with('\''))
            return {TokString, std::move(text)};
    }
}

} // namespace qorin
