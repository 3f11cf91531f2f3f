#include "api/change_target.h"

#include "api/viewed_items.h"

#include <algorithm>

namespace qorin {

namespace {

using enum ChangeTarget;

constexpr std::string_view AnyWord; // but for those that have a line above

constexpr struct {
    std::string_view commandClass, word;
    ChangeTarget target;
} Functions[] = {
    {"Object", "Copy", Element},
    {"Object", "Center", Element},
    {"Object", "Rotate", Element},
    {"Object", "Scale", Element},
    {"SO", "SetMaterial", Element},
    {"SO", "SetOrientation", Element},
    {"SO", "SetPosition", Element},
    {"SO", "SetSize", Element},

    {"Instance", "Copy", Shown},
    {"Instance", "New", Shown},
    {"ParentHook", "Copy", Shown},
    {"ParentHook", "New", Shown},
    {"ChildHook", "Copy", Shown},
    {"ChildHook", "New", Shown},
    {"HotSpot", "Copy", Shown},
    {"HotSpot", "New", Shown},
    {"HotSegment", "Copy", Shown},
    {"HotSegment", "New", Shown},

    {"Material", "Drop", View},
    {"Object", "Drop", View},
    {"Model", "DropObject", View},
    {"Model", "PlanoDragDropObject", View},
    {"Scene", "CreateSOFromFile", View},

    {"Color", "Drop", Scene}, // which may mean the background
    {"Picture", "Drop", Scene},
    {"Model", "New", Scene}, // but a door may open another scene
    {"Model", "OpenFromString", Scene},
    {"Model", "Add", Scene},
    {"Model", "AddAsync", Scene},
    {"Model", "Save", Scene},
    {"Model", "Undo", Scene},
    {"Stage", "SetScene", Scene},
    {"Animation", "Play", Scene},
    {"Animation", "Stop", Scene},
    {"Plano", AnyWord, Scene},

    {"Object", "Save", User},
    {"Player", "Tell", Nothing},
    {"Player", AnyWord, User},
    {"Snapshot", AnyWord, User},
    {"ToolsPreferences", AnyWord, User},
    {"UI", "SetActivity", Nothing},
    {"UI", AnyWord, User},
    {"3DSImporter", AnyWord, User},
    {"DXFImporter", AnyWord, User},
};

bool onlyAsks(std::string_view word) { return word.starts_with("Get"); }

} // namespace

ChangeTarget targetOf(std::string_view commandClass, std::string_view word, ChangeTarget otherwise)
{
    const auto* const found = std::ranges::find_if(Functions, [&](const auto& function) {
        return function.commandClass == commandClass && (function.word == word || function.word == AnyWord);
    });
    if (found == std::end(Functions))
        return otherwise;
    return found->target == User && onlyAsks(word) ? Nothing : found->target;
}

std::string_view whyKept(ChangeTarget target, Call& call, const QorUniverse* owner)
{
    if (call.guest && (target == View || target == Scene || target == User))
        return "A script of a model inside the scene cannot change what is around it";
    if (target == Shown)
        owner = showsObject(call) ? viewedObject(call)->getUniverse() : nullptr;
    const bool isForeign = (target == View && !showsOwnScene(call.player.getView())) ||
                           ((target == Shown || target == Element) && owner && owner != &call.universe());
    return isForeign ? NotOwn : std::string_view();
}

} // namespace qorin
