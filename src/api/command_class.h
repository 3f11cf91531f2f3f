// What can be said of a class of commands without its elements: its words, and that it runs them.
#pragma once

#include "core/str.h"

#include <vector>

namespace qorin {

class Call;

// A word as the reference of the language lists it.
struct CommandEntry {
    explicit CommandEntry(std::string_view usage, std::string_view type = {}) : value(type), arguments(usage)
    {
        word = cutAt(arguments, ' ');
    }

    Str word;
    Str value;     // the type of a property; empty for a function
    Str arguments; // of a function, as a statement has them
    bool isDeprecated = false;
};

// A class of commands, whatever its elements are.
class CommandClass {
public:
    explicit CommandClass(std::string_view usage) : word_(before(usage, '[')), usage_(usage) {}
    virtual ~CommandClass() = default;

    const Str& getWord() const { return word_; }
    const Str& getUsage() const { return usage_; }
    virtual void run(Call& call) const = 0;
    virtual std::vector<CommandEntry> getEntries() const = 0;

private:
    Str word_, usage_;
};

} // namespace qorin
