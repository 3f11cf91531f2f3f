// The command language as tables. A class of commands is a list of words, each with what it reads, answers
// and does; its file reads like a page of the language's reference.
//
//     const CommandClass background = ClassCommands<QorBackgroundSettings>(
//         "Background", [](Call& call) { return &call.universe().background; },
//         {
//             property("BackPlaneDepth", as::real, &Background::getBackPlaneDepth,
//                      &Background::setBackPlaneDepth, "How far the plane is from the camera."),
//             elementFunction("Copy", "null", copyBackground),
//             function("Show file", showBackground, "Puts a picture behind the scene."),
//         });
//
// Words are tried in their order and compared letter by letter. What stands behind a word in its text is for
// the reader of the reference, as is the sentence at the end of an entry. Types, ranges and defaults have no
// place in it: the reference gets them from a player.
//
// A class may have a list with a current element, and conditions: see withList, existsWhen, onlyWhen and
// ignoringUnknownWords in api/command_class.h. Classes of nodes of the universe have all that they share from
// api/node_commands.h.
//
// A function that changes more than the lists of its class also has a line in api/change_target.cpp.
//
// Tables keep addresses: all texts are literals, and what handlers know are plain values
// (core/small_function.h).
#pragma once

#include "api/command_class.h"
#include "api/value_types.h"

#include <functional>

namespace qorin {

// What the elements of a class travel as. All that stand in lists go as nodes, so that what lists have in
// common is compiled once.
template <class Element>
using Passed = std::conditional_t<std::is_base_of_v<Node, Element>, Node, Element>;

template <class Element>
Element* received(void* element)
{
    return static_cast<Element*>(static_cast<Passed<Element>*>(element));
}

// A command for elements of one class.
template <class Element>
struct CommandFor : CommandWord {
};

template <class Element>
using CommandsFor = std::initializer_list<CommandFor<Element>>;

template <class Element>
std::vector<CommandWord> commandsFor(CommandsFor<Element> commands)
{
    return {commands.begin(), commands.end()};
}

std::vector<CommandWord> joined(std::vector<CommandWord> commands, const std::vector<CommandWord>& more);

// An entry of a table. It fits elements of every class that its functions take.
template <class Answer, class Take = std::nullptr_t>
struct TableEntry {
    CommandEntry entry;
    Answer answer;
    Take take = {};

    template <class Element>
    operator CommandFor<Element>() const
    {
        CommandFor<Element> result{{entry, [answer = answer](Call& call, void* element) {
                                        return answer(call, received<Element>(element));
                                    }}};
        if constexpr (!std::is_null_pointer_v<Take>)
            result.take = [take = take](Call& call, void* element) {
                take(call, *received<Element>(element));
            };
        return result;
    }
};
template <class Answer>
TableEntry(CommandEntry, Answer) -> TableEntry<Answer>;
template <class Answer, class Take>
TableEntry(CommandEntry, Answer, Take) -> TableEntry<Answer, Take>;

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
// the setter the element and the value, with the call in front when it wants to see that. The type outlives
// the table: it is one of the namespace `as`, or static.
template <class Type, class Getter, class Setter>
auto property(const char* word, const Type& type, Getter getter, Setter setter, const char* sentence = "")
{
    return TableEntry{
        CommandEntry{.usage = word, .type = type.name, .sentence = sentence, .needsElement = true},
        [getter, type = &type](Call& call, auto* element) {
            return formatFor(call, *type, std::invoke(getter, *element));
        },
        [setter, type = &type](Call& call, auto& element) {
            const auto value = type->parse(call);
            if (!value)
                return;
            if constexpr (std::is_invocable_v<Setter, Call&, decltype(element), decltype(*value)>)
                std::invoke(setter, call, element, *value);
            else
                std::invoke(setter, element, *value);
        }};
}
template <class Type, class Getter, class Setter>
void property(const char*, const Type&&, Getter, Setter, const char* = "") = delete;

// A plain field of the element, which takes every value of the type.
template <class Type, class Element, class Value>
auto property(const char* word, const Type& type, Value Element::*field, const char* sentence)
{
    return property(
        word, type, field, [field](Element& element, const Value& value) { element.*field = value; },
        sentence);
}

// The name of whatever has one.
inline auto nameProperty()
{
    return property(
        "Name", as::text, [](const auto& element) -> const Str& { return element.getName(); },
        [](auto& element, const Str& name) { element.setName(name); },
        "Several may have the same; a statement then means the first.");
}

// Short results.
inline Str success(bool well) { return well ? "1" : "0"; }
inline Str answerNothing(Call&) { return {}; }
inline Str formatCount(std::size_t count) { return intToText(static_cast<std::int64_t>(count)); }

// Takes the call and answers the result. It needs no element; a handler that can do with or without one takes
// it as well.
template <class Handler>
auto function(const char* usage, Handler handler, const char* sentence = "")
{
    return TableEntry{CommandEntry{.usage = usage, .sentence = sentence},
                      [handler](Call& call, auto* element) -> Str {
                          if constexpr (std::is_invocable_v<Handler, Call&>)
                              return handler(call);
                          else
                              return handler(call, element);
                      }};
}

// Takes the call and the element. Without one the result is `failure`.
template <class Handler>
auto elementFunction(const char* usage, const char* failure, Handler handler, const char* sentence = "")
{
    return TableEntry{
        CommandEntry{.usage = usage, .sentence = sentence, .needsElement = true, .failure = failure},
        [handler](Call& call, auto* element) -> Str { return handler(call, *element); }};
}

// An entry that still works, and reports that it is better not used.
template <class Entry>
Entry deprecated(Entry old)
{
    old.entry.isDeprecated = true;
    return old;
}

// A setter that properties have replaced. It takes the call and the element, and the result is always empty.
template <class Take>
auto deprecatedSetter(const char* usage, Take take)
{
    return deprecated(elementFunction(usage, "", [take](Call& call, auto& element) {
        take(call, element);
        return Str();
    }));
}

// "Delete" and its like. `isFree` says whether the element may go, which is all that an inquiry asks.
template <class IsFree, class Remove>
auto deletion(IsFree isFree, Remove remove, const char* word = "Delete", const char* sentence = "")
{
    const auto run = [isFree, remove](Call& call, auto& element) {
        const bool canGo = isFree(element);
        if (canGo && !call.isInquiryOnly())
            remove(call, element);
        return success(canGo);
    };
    auto deletion = elementFunction(word, "0", run, sentence);
    deletion.entry.deletes = true;
    deletion.entry.answersInquiries = true;
    return deletion;
}
inline constexpr auto alwaysFree = [](const auto&) { return true; };

// Most functions do not look at what follows their arguments. This one takes none, and fails when it gets
// any.
template <class Entry>
Entry withoutArguments(const char* failure, Entry strict)
{
    strict.entry.refusesArguments = true;
    strict.entry.failure = failure;
    return strict;
}

// A class whose elements are of the C++ class `Element`.
template <class Element>
class ClassCommands : public CommandClass {
public:
    // `common` is what several classes share.
    template <class Select>
    ClassCommands(std::string_view usage, Select select, CommandsFor<Element> commands,
                  const std::vector<CommandWord>& common = {})
        : CommandClass(
              usage,
              [select](Call& call) {
                  Passed<Element>* const element = select(call);
                  return static_cast<void*>(element);
              },
              [](void* element) -> const QorUniverse* {
                  if constexpr (std::is_base_of_v<Refresher, Element>)
                      return received<Element>(element)->getUniverse();
                  else
                      return nullptr;
              },
              joined(commandsFor(commands), common))
    {
    }

    using CommandClass::withList;
    template <class GetAll, class GetCurrent, class SetCurrent>
    CommandClass&& withList(GetAll getAll, GetCurrent getCurrent, SetCurrent setCurrent) &&
    {
        return std::move(*this).CommandClass::withList(
            {getAll, getCurrent,
             [setCurrent](Call& call, Node* element) { setCurrent(call, static_cast<Element*>(element)); }});
    }
};

} // namespace qorin
