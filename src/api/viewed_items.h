// What the classes of commands have in common whose elements belong to objects: instances, hooks, hot spots
// and hot segments. They mean those of the object that the view shows, and do nothing while it shows none.
#pragma once

#include "api/call.h"
#include "scene/item_names.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"
#include "workspace/i_qorin_view.h"
#include "workspace/visu_params_x.h"

namespace qorin {

inline VisuParamsX& shownIn(Call& call) { return call.player.getView().getVisuParams(); }
inline QorObject* viewedObject(Call& call) { return shownIn(call).getObject(); }
// Where new instances go. A mesh has no room for any.
inline QorObject* viewedHolder(Call& call)
{
    QorObject* const object = viewedObject(call);
    return object && !object->getShape() ? object : nullptr;
}
inline bool showsObject(Call& call) { return viewedObject(call) != nullptr; }

// Answers whether there is such a command, which is all that an inquiry asks.
inline bool runViewCommand(Call& call, std::string_view name)
{
    return call.player.getView().runCommandByName(name,
                                                  call.isInquiryOnly() ? IQorinView::Ask : IQorinView::Run);
}

template <class Item>
using ItemsOfObject = const List<Item>& (QorObject::*)() const;

// What the selector names; null when it names nothing, or there is none. A position counts in the viewed
// object. A name is looked for in all objects, and the first item that has it is meant.
template <class Item>
Item* findItem(Call& call, ItemsOfObject<Item> items)
{
    if (call.position > 0)
        return (viewedObject(call)->*items)().nodeAt(static_cast<std::size_t>(call.position));
    if (call.name.empty())
        return nullptr;
    for (const auto& [holder, count] : call.universe().itemNames.getHolders(call.name))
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
