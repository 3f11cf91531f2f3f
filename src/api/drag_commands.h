// What the classes have in common whose elements can be dropped on a view.
#pragma once

#include "api/commands.h"
#include "tools/drag_and_drop.h"

namespace qorin {

// Puts it in the user's hand. Answers "0" when there is no such thing.
Str startDrag(Call& call, const DragAndDropAble& payload);

// Drops it on the view, at the point that the statement says.
Str dropOnView(Call& call, const DragAndDropAble& payload);

// What another model has of this name, or null. An object without a name is the first one at the top.
QorMaterial* resolveUniRefMaterial(Call& call, std::string_view model, std::string_view name);
QorObject* resolveUniRefObject(Call& call, std::string_view model, std::string_view name = {});

// "DragDrop" and "Drop" of nodes that are carried as they are.
template <class Payload>
inline constexpr auto dragNode = [](Call& call, auto& node) { return startDrag(call, Payload(&node)); };
template <class Payload>
inline constexpr auto dropNode = [](Call& call, auto& node) { return dropOnView(call, Payload(&node)); };

// "DragDropPath": carries what `find` finds by the names of a model file and of something in it.
template <class Payload, class Find>
auto dragFromFile(const char* usage, Find find, const char* sentence)
{
    return function(
        usage,
        [=](Call& call) -> Str {
            const std::optional<Str> file = as::fileName.parse(call);
            const std::optional<Str> name = file && expectComma(call) ? as::text.parse(call) : std::nullopt;
            return name ? startDrag(call, Payload(find(call, *file, *name))) : "0";
        },
        sentence);
}

} // namespace qorin
