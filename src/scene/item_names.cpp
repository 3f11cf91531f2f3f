#include "scene/item_names.h"

#include "scene/qor_object.h"

namespace qorin {

bool ItemNames::InListOrder::operator()(const QorObject* a, const QorObject* b) const
{
    return a->getListOrder() < b->getListOrder();
}

void ItemNames::add(const Str& name, QorObject& holder)
{
    if (!name.empty())
        ++holders_[name][&holder];
}

void ItemNames::remove(const Str& name, QorObject& holder)
{
    const auto found = holders_.find(name);
    if (found == holders_.end())
        return;
    Holders& holders = found->second;
    if (--holders.at(&holder) == 0)
        holders.erase(&holder);
    if (holders.empty())
        holders_.erase(found);
}

const ItemNames::Holders& ItemNames::getHolders(const Str& name) const
{
    static const Holders none;
    const auto found = holders_.find(name);
    return found == holders_.end() ? none : found->second;
}

} // namespace qorin
