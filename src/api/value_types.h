// The types of the command language. Each reads one argument from a call and writes a value as its result.
//
// Reading answers nothing when the statement has ended, silently, and when the argument is malformed, with a
// report. So a statement without an argument only asks, and a bad one changes nothing.
#pragma once

#include "api/call.h"
#include "core/numbers.h"
#include "core/vect_math.h"
#include "pictures/picture_geometry.h"
#include "scene/qor_universe.h"

#include <initializer_list>
#include <optional>
#include <vector>

namespace qorin {

// How the reference of the language calls it, and the pair of functions. Some properties answer less than
// they take, or in another form.
template <class Taken, class Answered = Taken>
struct ValueType {
    using Value = Taken;

    std::string_view name;
    std::optional<Taken> (*parse)(Call& call);
    Str (*format)(const Answered& value);
};

// The types as tables of commands name them: property("RGB", as::vector3, ...).
namespace as {

extern const ValueType<float> real;
extern const ValueType<int> integer;
extern const ValueType<bool> boolean;
extern const ValueType<Str> text;
extern const ValueType<Str> fileName; // or an address
extern const ValueType<Vect2> vector2;
extern const ValueType<Vect3> vector3;
extern const ValueType<PictureSize> pictureSize;

// Degrees in statements, radians inside.
extern const ValueType<float> degrees;
extern const ValueType<Vect3> degrees3;

} // namespace as

// One word, for the function to compare.
std::optional<Str> parseEnumerator(Call& call);

// False without a report when something else follows.
bool expectComma(Call& call);

// The name of a file for somebody who keeps it, and looks for it from the folder later on. Where a script
// means one beside its model, that has to be told.
Str nameToKeep(Call& call, const Str& name, std::string_view folder);

// The whole rest of the statement, as deprecated functions read it.
std::string_view restOfStatement(Call& call);

// A number in a text; a text without one is reported, unless it is empty.
std::optional<int> textToInteger(Call& call, std::string_view text);

// One element of a list: a name in quotes, an index from 0, or "null" for none. So there are three outcomes:
// nothing read, no element, or an element.
std::optional<Node*> parseElement(Call& call, const ListBase& list);

// The index from 0, or "null" for what is none of the list.
Str formatElement(const Node* element, const ListBase& list);

namespace as {

// A node of one of the universe's lists. The type is called after the list's class of commands.
template <class T>
struct Element {
    using Value = T*;

    std::string_view name;
    UniList<T> QorUniverse::*list;

    std::optional<T*> parse(Call& call) const
    {
        const std::optional<Node*> node = parseElement(call, call.universe().*list);
        return node ? std::optional(static_cast<T*>(*node)) : std::nullopt;
    }
    Str format(Call& call, T* element) const { return formatElement(element, call.universe().*list); }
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

// A few words, one of which an argument has to be.
class WordList {
public:
    Str name; // the words with "or" between them

protected:
    void addWord(std::string_view word);
    // The place of the next word of the statement among these.
    std::optional<std::size_t> parseWord(Call& call) const;

    std::vector<std::string_view> words_;
};

// One of a few words, each of which stands for a value.
template <class T>
class Choice : public WordList {
public:
    using Value = T;
    struct Option {
        std::string_view word;
        T value;
    };

    Choice() = default;
    Choice(std::initializer_list<Option> options)
    {
        for (const Option& option : options)
            add(option.word, option.value);
    }

    void add(std::string_view word, const T& value)
    {
        addWord(word);
        values_.push_back(value);
    }

    std::optional<T> parse(Call& call) const
    {
        const std::optional<std::size_t> place = parseWord(call);
        return place ? std::optional(values_[*place]) : std::nullopt;
    }

    Str format(const T& value) const
    {
        for (std::size_t place = 0; place < values_.size(); ++place)
            if (values_[place] == value)
                return Str(words_[place]);
        return "Unknown";
    }

private:
    std::vector<T> values_;
};

extern const Choice<int> axis; // X, Y or Z, which are 0, 1 and 2

} // namespace as

} // namespace qorin
