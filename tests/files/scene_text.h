// A scene as statements tell of it: every property of every element, a line for each. So two scenes are
// compared, and what differs is read.
#pragma once

#include "api/command_class.h"
#include "tests/api/fake_player.h"

#include <functional>

namespace qorin {

// An element, or a class that has none, as statements know it.
struct ToldElement {
    const CommandClass& commands;
    Str before; // to be run first: "Mesh SetCurrent 0" where it is a vertex
    Str words;  // begin a statement: "Vertex[2] "

    template <class Visit>
    void visitProperties(Visit visit) const
    {
        for (const CommandWord& command : commands.getCommands())
            if (!command.entry.type.empty() && !command.entry.isDeprecated)
                visit(words + Str(command.entry.getWord()), command.entry.type);
    }
};

// All that are about a scene and not about a player.
void visitElements(FakePlayer& player, const std::function<void(const ToldElement&)>& visit);

Str textOf(FakePlayer& player);

} // namespace qorin
