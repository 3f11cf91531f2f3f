// Classes of commands whose elements are parts of something else: the strips of a colour map, the lights of a
// lighting, the components of a solid texture.
#pragma once

#include "api/commands.h"

namespace qorin {

// How the parts are reached.
template <class Owner, class Part>
struct PartsOf {
    // Without an owner no statement of the class does anything.
    SmallFunction<Owner*(Call&)> owner;
    SmallFunction<const List<Part>&(const Owner&)> getAll;
    SmallFunction<Part*(const Owner&)> getCurrent;
    SmallFunction<void(Owner&, Part*)> setCurrent;
    SmallFunction<Part&(Owner&)> add;
    SmallFunction<void(Owner&, Part&)> remove;
    const char* newSentence; // what "New" does, for the reference
};

// The class keeps the address of `parts`. `common` is what several such classes share.
template <class Owner, class Part>
CommandClass partClass(std::string_view word, const PartsOf<Owner, Part>& parts,
                       CommandsFor<std::type_identity_t<Part>> commands,
                       const std::vector<CommandWord>& common = {})
{
    const auto remove = [of = &parts](Call& call, Part& part) { of->remove(*of->owner(call), part); };
    const auto add = [of = &parts](Call& call) {
        Owner& owner = *of->owner(call);
        const Part& part = of->add(owner);
        return formatElement(&part, of->getAll(owner));
    };
    return ClassCommands<Part>(Str(word) + "[index]", selectByPosition, commands,
                               joined(common, commandsFor<Part>({
                                                  deletion(alwaysFree, remove),
                                                  function("New", add, parts.newSentence),
                                              })))
        .withList([of = &parts](Call& call) -> const ListBase& { return of->getAll(*of->owner(call)); },
                  [of = &parts](Call& call) { return of->getCurrent(*of->owner(call)); },
                  [of = &parts](Call& call, Part* part) { of->setCurrent(*of->owner(call), part); })
        .onlyWhen([of = &parts](Call& call) { return of->owner(call) != nullptr; });
}

} // namespace qorin
