// The command language as tables. A class of commands is a list of words, each with what it reads, answers
// and does; its file reads like a page of the language's reference.
//
//     const ClassCommands<QorColor> colorCommands = {
//         "Color[element]", selectNode(&QorUniverse::colors), {
//             property("RGB", as::vector3, &QorColor::getRGB, &QorColor::setRGB),
//             elementFunction("Copy", "null", copyColor),
//             function("SetCurrent element", setCurrentColor),
//         }};
//
// Words are tried in their order and compared letter by letter. What stands behind a word in its text, a
// selector or arguments, is for the reader of the reference.
#pragma once

#include "api/command_class.h"
#include "api/value_types.h"

#include <functional>

namespace qorin {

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
    ClassCommands(std::string_view usage, Selector select, Commands commands, const Commands& common = {})
        : CommandClass(usage),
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

// An entry of a table. It fits elements of every class that its function takes.
template <class Run>
struct TableEntry {
    CommandEntry entry;
    Run run;

    template <class Element>
    operator Command<Element>() const
    {
        return {entry, run};
    }
};
template <class Run>
TableEntry(CommandEntry, Run) -> TableEntry<Run>;

// Some values look different to different players.
template <class Type, class Value>
Str formatFor(Call& call, const Type& type, const Value& value)
{
    if constexpr (requires { type.format(call, value); })
        return type.format(call, value);
    else
        return type.format(value);
}

// Answers the value from before the call; an argument then sets another one. The getter takes the element,
// the setter the element and the value, with the call in front when it wants to see that.
template <class Type, class Getter, class Setter>
auto property(std::string_view word, Type type, Getter getter, Setter setter)
{
    const CommandEntry entry(word, type.name);
    return TableEntry{
        entry, [=](Call& call, auto* element) {
            if (!element)
                return call.reportNoCurrentElement();
            call.result = formatFor(call, type, std::invoke(getter, *element));
            const auto value = type.parse(call);
            if (!value)
                return;
            if constexpr (std::is_invocable_v<Setter, Call&, decltype(*element), decltype(*value)>)
                std::invoke(setter, call, *element, *value);
            else
                std::invoke(setter, *element, *value);
        }};
}

// Takes the call and answers the result. It needs no element; a handler that can do with or without one takes
// it as well.
template <class Handler>
auto function(std::string_view usage, Handler handler)
{
    if constexpr (std::is_invocable_v<Handler, Call&>)
        return TableEntry{CommandEntry(usage),
                          [=](Call& call, auto* /*element*/) { call.result = handler(call); }};
    else
        return TableEntry{CommandEntry(usage),
                          [=](Call& call, auto* element) { call.result = handler(call, element); }};
}

// Takes the call and the element. Without one the result is `failure`.
template <class Handler>
auto elementFunction(std::string_view usage, std::string_view failure, Handler handler)
{
    return TableEntry{CommandEntry(usage), [=](Call& call, auto* element) {
                          if (!element)
                              call.reportNoCurrentElement();
                          call.result = element ? handler(call, *element) : Str(failure);
                      }};
}

// An entry that still works, and reports that it is better not used.
template <class Run>
auto deprecated(const TableEntry<Run>& old)
{
    CommandEntry entry = old.entry;
    entry.isDeprecated = true;
    return TableEntry{entry, [run = old.run](Call& call, auto* element) {
                          call.reportDeprecatedFunction();
                          run(call, element);
                      }};
}

// Most functions do not look at what follows their arguments. This one takes none, and fails when it gets
// any.
template <class Run>
auto withoutArguments(std::string_view failure, const TableEntry<Run>& strict)
{
    return TableEntry{strict.entry, [failure, run = strict.run](Call& call, auto* element) {
                          if (restOfStatement(call).empty())
                              return run(call, element);
                          call.reportTooManyArguments();
                          call.result = failure;
                      }};
}

} // namespace qorin
