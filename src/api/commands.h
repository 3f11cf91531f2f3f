// The command language as tables. A class of commands is a list of words, each with what it reads, answers
// and does; its file reads like a page of the language's reference.
//
//     const ClassCommands<QorColor> colorCommands = {
//         "Color", selectNode(&QorUniverse::colors), {
//             property("RGB", vector3, &QorColor::getRGB, &QorColor::setRGB),
//             elementFunction("Copy", "null", copyColor),
//             function("New", newColor),
//         }};
//
// Words are tried in their order and compared letter by letter.
#pragma once

#include "api/value_types.h"

#include <functional>
#include <vector>

namespace qorin {

// A word as the reference of the language lists it.
struct CommandEntry {
    Str word;
    Str value; // the type of a property; empty for a function
};

// A class of commands, whatever its elements are.
class CommandClass {
public:
    explicit CommandClass(std::string_view word) : word_(word) {}
    virtual ~CommandClass() = default;

    const Str& getWord() const { return word_; }
    virtual void run(Call& call) const = 0;
    virtual std::vector<CommandEntry> getEntries() const = 0;

private:
    Str word_;
};

template <class Element>
struct Command {
    CommandEntry entry;
    // The element is what the selector found, and may be none.
    std::function<void(Call&, Element*)> run;
};

template <class Element>
class ClassCommands final : public CommandClass {
public:
    using Commands = std::vector<Command<Element>>;
    using Selector = std::function<Element*(Call&)>;

    // `common` are the functions that several classes share.
    ClassCommands(std::string_view word, Selector select, Commands commands, const Commands& common = {})
        : CommandClass(word),
          select_(std::move(select)),
          commands_(std::move(commands))
    {
        commands_.insert(commands_.end(), common.begin(), common.end());
    }

    // While this does not hold, every statement of the class does nothing, in silence.
    ClassCommands&& onlyWhen(std::function<bool(Call&)> condition) &&
    {
        condition_ = std::move(condition);
        return std::move(*this);
    }

    void run(Call& call) const override
    {
        if (condition_ && !condition_(call))
            return;
        for (const Command<Element>& command : commands_)
            if (command.entry.word == call.function)
                return command.run(call, select_(call));
        call.reportUnknownFunction();
    }

    std::vector<CommandEntry> getEntries() const override
    {
        std::vector<CommandEntry> entries;
        for (const Command<Element>& command : commands_)
            entries.push_back(command.entry);
        return entries;
    }

private:
    Selector select_;
    Commands commands_;
    std::function<bool(Call&)> condition_;
};

// The entries of a table. They fit elements of every class that their functions take.

// Answers the value from before the call; an argument then sets another one. The getter takes the element,
// the setter the element and the value.
template <class Type, class Getter, class Setter>
struct property {
    property(std::string_view commandWord, const Type& valueType, Getter get, Setter set)
        : word(commandWord),
          type(valueType),
          getter(get),
          setter(set)
    {
    }

    template <class Element>
    operator Command<Element>() const
    {
        return {{Str(word), Str(type.name)}, [*this](Call& call, Element* element) {
                    if (!element)
                        return call.reportNoCurrentElement();
                    call.result = type.format(std::invoke(getter, *element));
                    if (const auto value = type.parse(call))
                        std::invoke(setter, *element, *value);
                }};
    }

    std::string_view word;
    Type type;
    Getter getter;
    Setter setter;
};

// Takes the call and answers the result. It needs no element.
template <class Handler>
struct function {
    function(std::string_view commandWord, Handler run) : word(commandWord), handler(run) {}

    template <class Element>
    operator Command<Element>() const
    {
        return {{Str(word), {}}, [*this](Call& call, Element*) { call.result = handler(call); }};
    }

    std::string_view word;
    Handler handler;
};

// Takes the call and the element. Without one the result is `failure`.
template <class Handler>
struct elementFunction {
    elementFunction(std::string_view commandWord, std::string_view failureResult, Handler run)
        : word(commandWord),
          failure(failureResult),
          handler(run)
    {
    }

    template <class Element>
    operator Command<Element>() const
    {
        return {{Str(word), {}}, [*this](Call& call, Element* element) {
                    if (!element)
                        call.reportNoCurrentElement();
                    call.result = element ? handler(call, *element) : Str(failure);
                }};
    }

    std::string_view word;
    std::string_view failure;
    Handler handler;
};

} // namespace qorin
