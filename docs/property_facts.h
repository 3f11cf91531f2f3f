// What a player says of its properties. So the reference cannot say anything else.
#pragma once

#include "core/str.h"

#include <QWidget>

#include <vector>

namespace qorin {

class CommandClass;
struct CommandEntry;

struct PropertyFacts {
    Str range;        // "0.1 to 45"; empty where every value is taken as it is
    Str defaultValue; // of a new element
};

class AskedPlayer {
public:
    AskedPlayer();
    ~AskedPlayer();
    AskedPlayer(const AskedPlayer&) = delete;

    PropertyFacts ask(const CommandClass& commands, const CommandEntry& property);

private:
    Str run(const Str& statement);
    void makeScene();
    Str findRange(const Str& property, std::string_view type, const std::vector<Str>& value);
    Str findLimit(const Str& property, const std::vector<Str>& value, std::size_t part, const Str& sign);
    Str setPart(const Str& property, std::vector<Str> value, std::size_t part, const Str& number);

    QWidget window_;
    void* const player_;
};

} // namespace qorin
