// The types of the command language. Each reads one argument from a call and writes a value as its result.
//
// Reading answers nothing when the statement has ended, silently, and when the argument is malformed, with a
// report. So a statement without an argument only asks, and a bad one changes nothing.
#pragma once

#include "api/call.h"
#include "core/numbers.h"
#include "core/vect_math.h"
#include "scene/qor_universe.h"

#include <initializer_list>
#include <optional>
#include <vector>

namespace qorin {

// How the reference of the language calls it, and the pair of functions.
template <class T>
struct ValueType {
    using Value = T;

    std::string_view name;
    std::optional<T> (*parse)(Call& call);
    Str (*format)(const T& value);
};

// The types as tables of commands name them: property("RGB", as::vector3, ...).
namespace as {

extern const ValueType<float> real;
extern const ValueType<int> integer;
extern const ValueType<bool> boolean;
extern const ValueType<Str> text;
extern const ValueType<Vect2> vector2;
extern const ValueType<Vect3> vector3;

// Degrees in statements, radians inside.
extern const ValueType<float> degrees;
extern const ValueType<Vect3> degrees3;

} // namespace as

// One word, for the function to compare.
std::optional<Str> parseEnumerator(Call& call);

// False without a report when something else follows.
bool expectComma(Call& call);

// The whole rest of the statement, as deprecated functions read it.
std::string_view restOfStatement(Call& call);

// A number in a text; a text without one is reported, unless it is empty.
std::optional<int> textToInteger(Call& call, std::string_view text);

// One element of a list: a name in quotes, an index from 0, or "null" for none. So there are three outcomes:
// nothing read, no element, or an element.
template <class T, class Base>
std::optional<T*> parseElement(Call& call, const List<T, Base>& list)
{
    const Token token = call.arguments.nextToken();
    if (token.kind == TokEnd)
        return std::nullopt;
    if (token.kind == TokString) {
        if (T* const element = list.findName(token.text))
            return element;
        call.reportUnknownElement(token.text);
    } else if (token.kind != TokWord) {
        call.report("Element index or name expected");
    } else if (token.text == "null") {
        return nullptr;
    } else if (const std::optional<int> index = textToInteger(call, token.text)) {
        if (T* const element = *index < 0 ? nullptr : list.nodeAt(static_cast<std::size_t>(*index) + 1))
            return element;
        call.reportInvalidIndex(token.text);
    }
    return std::nullopt;
}

// The index from 0, or "null".
template <class T, class Base>
Str formatElement(const T* element, const List<T, Base>& list)
{
    return element ? intToText(static_cast<std::int64_t>(list.position(*element)) - 1) : "null";
}

namespace as {

// A node of one of the universe's lists. The type is called after the list's class of commands.
template <class T>
struct Element {
    using Value = T*;

    std::string_view name;
    UniList<T> QorUniverse::*list;

    std::optional<T*> parse(Call& call) const { return parseElement(call, call.universe().*list); }
    Str format(T* element) const
    {
        return element ? formatElement(element, element->getUniverse()->*list) : "null";
    }
};

inline constexpr Element<QorColor> color = {"Color", &QorUniverse::colors};
inline constexpr Element<QorColorMap> colorMap = {"ColorMap", &QorUniverse::colorMaps};
inline constexpr Element<QorLightSource> lightSource = {"LightSource", &QorUniverse::lightSources};
inline constexpr Element<QorNoiseGenerator> noiseGenerator = {"NoiseGenerator",
                                                              &QorUniverse::noiseGenerators};
inline constexpr Element<QorObject> object = {"Object", &QorUniverse::objects};
inline constexpr Element<QorPicture> picture = {"Picture", &QorUniverse::pictures};
inline constexpr Element<QorScript> script = {"Script", &QorUniverse::scripts};
inline constexpr Element<QorShape> shape = {"Mesh", &QorUniverse::shapes};
inline constexpr Element<QorSolidTexture> solidTexture = {"SolidTexture", &QorUniverse::solidTextures};

// One of a few words, each of which stands for a value.
template <class T>
class Choice {
public:
    using Value = T;
    struct Option {
        std::string_view word;
        T value;
    };

    Choice(std::initializer_list<Option> options) : Choice(std::vector<Option>(options)) {}
    explicit Choice(std::vector<Option> options) : options_(std::move(options))
    {
        for (const Option& option : options_)
            name.append(name.empty() ? "" : " or ").append(option.word);
    }

    std::optional<T> parse(Call& call) const
    {
        const std::optional<Str> word = parseEnumerator(call);
        if (!word)
            return std::nullopt;
        for (const Option& option : options_)
            if (option.word == *word)
                return option.value;
        call.reportUnknownEnumerator(*word);
        return std::nullopt;
    }

    Str format(const T& value) const
    {
        for (const Option& option : options_)
            if (option.value == value)
                return Str(option.word);
        return "Unknown";
    }

    Str name;

private:
    std::vector<Option> options_;
};

inline const Choice<int> axis = {{"X", 0}, {"Y", 1}, {"Z", 2}};

} // namespace as

} // namespace qorin
