// A class of commands as it is kept: words, each with what it does to an element. How to write one is told in
// api/commands.h.
#pragma once

#include "api/change_target.h"
#include "core/list.h"
#include "core/small_function.h"

#include <vector>

namespace qorin {

class Call;
class QorUniverse;

// What there is to know of a word without running it. The texts belong to the tables.
struct CommandEntry {
    const char* usage;          // the word, and behind a blank the arguments of a function
    std::string_view type = {}; // of a property; empty for a function
    const char* sentence = "";  // what it is, for the reference
    bool isDeprecated = false;
    bool isAlwaysThere = false; // also while its class does not exist

    // What it asks for. Where that is missing there is a report, and `failure` is the result.
    bool needsElement = false;
    bool refusesArguments = false;
    const char* failure = "";

    // What deletes must not take the current element for one that its selector does not find.
    bool deletes = false;
    // An inquiry about an element that is not there gets its answer without a report.
    bool answersInquiries = false;

    std::string_view getWord() const { return before(usage, ' '); }
};

// One word of a class. An element gets here as a plain pointer, whatever it is, and null stands for none. So
// all that commands have in common is compiled once, and only reading and writing a value for each class.
struct CommandWord {
    CommandEntry entry;
    SmallFunction<Str(Call&, void*)> answer;
    SmallFunction<void(Call&, void*)> take = {}; // the value behind a property, after the answer
    ChangeTarget target = ChangeTarget::Nothing;
    bool (*isHeardFor)(void*) = nullptr;          // for other elements it does nothing, in silence
    std::string_view (*whyIdle)(Call&) = nullptr; // why it does nothing now, or an empty text
};

// The list that a class is about, whatever keeps it.
struct ElementList {
    SmallFunction<const ListBase&(Call&)> getAll;
    SmallFunction<Node*(Call&)> getCurrent;
    SmallFunction<void(Call&, Node*)> setCurrent;
};

class CommandClass {
public:
    using Selector = SmallFunction<void*(Call&)>;
    using Condition = SmallFunction<bool(Call&)>;
    using Owner = SmallFunction<const QorUniverse*(void*)>;

    // The usage is the class word with the kind of selector that it takes: "Color[element]". `ownerOf` tells
    // in which scene an element is; null for what is in none.
    CommandClass(std::string_view usage, Selector select, Owner ownerOf,
                 const std::vector<CommandWord>& commands);

    // Brings the functions "GetCount", "GetCurrent" and "SetCurrent".
    CommandClass&& withList(const ElementList& list) &&;

    // While this does not hold, there is no such class.
    CommandClass&& existsWhen(Condition condition) &&;
    // While this does not hold, every statement of the class does nothing, in silence.
    CommandClass&& onlyWhen(Condition condition) &&;
    // Words that the class does not have are no fault.
    CommandClass&& ignoringUnknownWords() &&;

    const Str& getWord() const { return word_; }
    const Str& getUsage() const { return usage_; }
    const std::vector<CommandWord>& getCommands() const { return commands_; }

    void run(Call& call) const;

private:
    void add(const std::vector<CommandWord>& commands);
    const CommandWord* find(std::string_view word) const;
    void run(const CommandWord& command, Call& call, void* element) const;

    Str word_, usage_;
    Selector select_;
    Owner ownerOf_;
    std::vector<CommandWord> commands_;
    std::vector<std::string_view> words_; // of the commands, side by side for the search
    ElementList list_;
    Condition exists_, isHeard_;
    bool ignoresUnknownWords_ = false;
};

// By position, else by name, else the current element of the class's list. It is no fault to find none: the
// function says so when it needs one.
Node* selectElement(Call& call);
// For elements without names: by position, else the current element.
Node* selectByPosition(Call& call);

} // namespace qorin
