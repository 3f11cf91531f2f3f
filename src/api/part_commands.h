// Classes of commands whose elements are parts of something else: the strips of a colour map, the lights of a
// lighting, the components of a solid texture.
#pragma once

#include "api/list_commands.h"

namespace qorin {

// How the parts are reached.
template <class Owner, class Part>
struct PartsOf {
    // Without an owner no statement of the class does anything.
    std::function<Owner*(Call&)> owner;
    std::function<const List<Part>&(const Owner&)> getAll;
    std::function<Part*(const Owner&)> getCurrent;
    std::function<void(Owner&, Part*)> setCurrent;
    std::function<Part&(Owner&)> add;
    std::function<void(Owner&, Part&)> remove;
};

template <class Owner, class Part>
ClassCommands<Part> partClass(std::string_view word, const PartsOf<Owner, Part>& parts,
                              std::type_identity_t<std::vector<Command<Part>>> commands)
{
    const auto select = [=](Call& call) {
        const Owner& owner = *parts.owner(call);
        if (call.position > 0)
            return parts.getAll(owner).nodeAt(static_cast<std::size_t>(call.position));
        return call.mayMeanCurrent() ? parts.getCurrent(owner) : nullptr;
    };
    const auto remove = [=](Call& call, Part& part) {
        parts.remove(*parts.owner(call), part);
        return Str("1");
    };
    const auto add = [=](Call& call) {
        Owner& owner = *parts.owner(call);
        const Part& part = parts.add(owner);
        return formatElement(&part, parts.getAll(owner));
    };
    commands.push_back(elementFunction("Delete", "0", remove));
    commands.push_back(function("New", add));
    const auto common =
        listFunctions<Part>([=](Call& call) -> const List<Part>& { return parts.getAll(*parts.owner(call)); },
                            [=](Call& call) { return parts.getCurrent(*parts.owner(call)); },
                            [=](Call& call, Part* part) { parts.setCurrent(*parts.owner(call), part); });
    return ClassCommands<Part>(Str(word) + "[index]", select, std::move(commands), common)
        .onlyWhen(parts.owner);
}

} // namespace qorin
