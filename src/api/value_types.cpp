#include "api/value_types.h"

#include "core/addresses.h"
#include "core/angles.h"
#include "core/file_names.h"
#include "core/numbers.h"
#include "core/value_text.h"
#include "os/files.h"

#include <algorithm>

namespace qorin {

namespace {

// The next word; nothing at the end of the statement, or with a report when it is something else.
std::optional<Str> parseWord(Call& call, std::string_view expected)
{
    Token token = call.arguments.nextToken();
    if (token.kind == TokWord)
        return std::move(token.text);
    if (token.kind != TokEnd)
        call.report(expected);
    return std::nullopt;
}

std::optional<float> parseReal(Call& call)
{
    const std::optional<Str> word = parseWord(call, "Real expected");
    return word ? std::optional(textToFloat(*word)) : std::nullopt;
}

std::optional<int> parseInteger(Call& call)
{
    const std::optional<Str> word = parseWord(call, "Integer expected");
    return word ? textToInteger(call, *word) : std::nullopt;
}

std::optional<bool> parseBool(Call& call)
{
    const std::optional<Str> word = parseWord(call, "Boolean expected");
    if (!word)
        return std::nullopt;
    if (*word == "0" || *word == "1")
        return *word == "1";
    call.report("Invalid boolean value", *word);
    return std::nullopt;
}

// Older hosts leave the quotes out, or one of them. They are told, and understood.
std::optional<Str> parseText(Call& call)
{
    Token token = call.arguments.nextToken(true);
    switch (token.kind) {
    case TokEnd:
        return std::nullopt;
    case TokString:
        break;
    case TokOpenString:
        call.report("Missing quote in", token.text);
        break;
    case TokWord:
        call.report("Deprecated text string notation", token.text);
        break;
    default:
        call.report("Text string expected");
        return std::nullopt;
    }
    return std::move(token.text);
}

// A blank in front of an address comes with it when somebody copies it. As a path it would be told to
// everybody, with its login.
std::optional<Str> parseFileName(Call& call)
{
    std::optional<Str> name = parseText(call);
    const auto start = name ? name->find_first_not_of(' ') : Str::npos;
    if (start != Str::npos && isAddress(std::string_view(*name).substr(start)))
        name->erase(0, start);
    return name;
}

std::optional<Vect2> parseVector2(Call& call)
{
    const auto x = parseReal(call);
    const auto y = x && expectComma(call) ? parseReal(call) : std::nullopt;
    return y ? std::optional(Vect2{*x, *y}) : std::nullopt;
}

std::optional<Vect3> parseVector3(Call& call)
{
    const auto start = parseVector2(call);
    const auto z = start && expectComma(call) ? parseReal(call) : std::nullopt;
    return z ? std::optional(Vect3{start->x, start->y, *z}) : std::nullopt;
}

std::optional<PictureSize> parsePictureSize(Call& call)
{
    const auto width = parseInteger(call);
    const auto height = width && expectComma(call) ? parseInteger(call) : std::nullopt;
    return height ? std::optional(PictureSize{*width, *height}) : std::nullopt;
}

std::optional<float> parseDegrees(Call& call)
{
    const auto angle = parseReal(call);
    return angle ? std::optional(toRadians(*angle)) : std::nullopt;
}

std::optional<Vect3> parseDegrees3(Call& call)
{
    const auto angles = parseVector3(call);
    return angles ? std::optional(Vect3{toRadians(angles->x), toRadians(angles->y), toRadians(angles->z)})
                  : std::nullopt;
}

} // namespace

namespace as {

const ValueType<float> real = {"real", parseReal, [](const float& value) { return floatToText(value); }};
const ValueType<int> integer = {"integer", parseInteger, [](const int& value) { return intToText(value); }};
const ValueType<bool> boolean = {"0 or 1", parseBool,
                                 [](const bool& value) { return Str(value ? "1" : "0"); }};
const ValueType<Str> text = {"'text'", parseText, [](const Str& value) { return value; }};
const ValueType<Str> fileName = {"'text'", parseFileName, text.format};
const ValueType<Vect2> vector2 = {"real,real", parseVector2,
                                  [](const Vect2& value) { return vector2ToText(value); }};
const ValueType<Vect3> vector3 = {"real,real,real", parseVector3,
                                  [](const Vect3& value) { return vector3ToText(value); }};
const ValueType<PictureSize> pictureSize = {"width,height", parsePictureSize, [](const PictureSize& size) {
                                                return intToText(size.width) + ',' + intToText(size.height);
                                            }};
const ValueType<float> degrees = {"degrees", parseDegrees,
                                  [](const float& value) { return floatToText(toDegrees(value)); }};
const ValueType<Vect3> degrees3 = {
    "degrees,degrees,degrees", parseDegrees3, [](const Vect3& value) {
        return vector3ToText({toDegrees(value.x), toDegrees(value.y), toDegrees(value.z)});
    }};

void WordList::addWord(std::string_view word)
{
    name.append(name.empty() ? "" : " or ").append(word);
    words_.push_back(word);
}

std::optional<std::size_t> WordList::parseWord(Call& call) const
{
    const std::optional<Str> word = parseEnumerator(call);
    if (!word)
        return std::nullopt;
    const auto found = std::find(words_.begin(), words_.end(), *word);
    if (found != words_.end())
        return found - words_.begin();
    call.reportUnknownEnumerator(*word);
    return std::nullopt;
}

const Choice<int> axis = {{"X", 0}, {"Y", 1}, {"Z", 2}};

} // namespace as

std::optional<Str> parseEnumerator(Call& call) { return parseWord(call, "Enumerator expected"); }

bool expectComma(Call& call)
{
    const TokenKind kind = call.arguments.nextToken().kind;
    if (kind == TokEnd)
        call.report("\",\" expected");
    return kind == TokComma;
}

Str nameToKeep(Call& call, const Str& name, std::string_view folder)
{
    const std::vector<Str> beside = call.script.findFile(name);
    if (beside.empty())
        return name;
    const Str &meant = beside.front(), found = findNamedFile(name, folder);
    // Nobody asks a server now whether it has that file: one that is here counts.
    const bool isFoundInstead = isAddress(meant) && !isAddress(found) && fileExists(found);
    return isFoundInstead || isSameFile(found, meant) ? name : meant;
}

std::string_view restOfStatement(Call& call) { return call.arguments.skipSpaces(); }

// "0" is the only way to write it: any other text that gives 0 was no number.
std::optional<int> textToInteger(Call& call, std::string_view text)
{
    const int value = textToInt(text);
    if (value != 0 || text == "0")
        return value;
    if (!text.empty())
        call.report("Invalid integer value", text);
    return std::nullopt;
}

std::optional<Node*> parseElement(Call& call, const ListBase& list)
{
    const Token token = call.arguments.nextToken();
    if (token.kind == TokEnd)
        return std::nullopt;
    if (token.kind == TokString) {
        if (Node* const element = list.findNode(token.text, true))
            return element;
        call.reportUnknownElement(token.text);
    } else if (token.kind != TokWord) {
        call.report("Element index or name expected");
    } else if (token.text == "null") {
        return nullptr;
    } else if (const std::optional<int> index = textToInteger(call, token.text)) {
        if (Node* const element =
                *index < 0 ? nullptr : list.nodeAtPosition(static_cast<std::size_t>(*index) + 1))
            return element;
        call.reportInvalidIndex(token.text);
    }
    return std::nullopt;
}

Str formatElement(const Node* element, const ListBase& list)
{
    const std::size_t position = element ? list.position(*element) : 0;
    return position > 0 ? intToText(static_cast<std::int64_t>(position) - 1) : "null";
}

} // namespace qorin
