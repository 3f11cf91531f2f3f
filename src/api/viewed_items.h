// What the classes of commands have in common whose elements belong to objects: instances, hooks, hot spots
// and hot segments. They mean those of the object that the view shows, and do nothing while it shows none.
#pragma once

#include "api/call.h"
#include "api/change_target.h"
#include "scene/item_names.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"
#include "view/view_commands.h"
#include "workspace/own_scene.h"

namespace qorin {

inline VisuParamsX& shownIn(Call& call)
{
    return call.guest ? call.guest->shown : call.player.getView().getVisuParams();
}
inline QorObject* viewedObject(Call& call) { return shownIn(call).getObject(); }
// Where new instances go. A mesh has no room for any, and another model takes none.
inline QorObject* viewedHolder(Call& call)
{
    QorObject* const object = viewedObject(call);
    return object && !object->getShape() && object->getUniverse() == &call.universe() ? object : nullptr;
}
inline bool showsObject(Call& call) { return viewedObject(call) != nullptr; }

// Answers whether there is such a command, which is all that an inquiry asks.
inline bool runViewCommand(Call& call, std::string_view name)
{
    const ViewCommand* const command = findViewCommand(name);
    if (!command || call.isInquiryOnly())
        return command;
    const std::string_view refusal =
        command->changesScene ? whyKept(ChangeTarget::View, call) : std::string_view();
    if (!refusal.empty())
        call.report(refusal);
    if (refusal.empty() || !call.guest) // the view tells the user
        call.player.getView().runCommandByName(name, IQorinView::Run);
    return true;
}

template <class Item>
using ItemsOfObject = const List<Item>& (QorObject::*)() const;

// What the selector names; null when it names nothing, or there is none. A position counts in the viewed
// object. A name is looked for in all objects, also in those of another model that the view shows by itself,
// and the first item that has it is meant.
template <class Item>
Item* findItem(Call& call, ItemsOfObject<Item> items)
{
    if (call.position > 0)
        return (viewedObject(call)->*items)().nodeAt(static_cast<std::size_t>(call.position));
    if (call.name.empty())
        return nullptr;
    for (const QorUniverse* const universe : {&call.universe(), viewedObject(call)->getUniverse()})
        for (const auto& [holder, count] : universe->itemNames.getHolders(call.name))
            if (Item* const item = (holder->*items)().findName(call.name))
                return item;
    return nullptr;
}

// A selector that finds nothing means the current item, as none does.
template <class Item>
Item* selectItem(Call& call, ItemsOfObject<Item> items, Item* current)
{
    Item* const found = findItem(call, items);
    return found || !call.mayMeanCurrent ? found : current;
}

} // namespace qorin
