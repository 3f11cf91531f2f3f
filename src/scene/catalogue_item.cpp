#include "scene/catalogue_item.h"

#include "scene/qor_universe.h"

namespace qorin {

bool hasType(const QorObject& object, std::string_view type)
{
    return object.getProperties().has("type", type);
}

QorObject* productInside(QorObject& object, Tools tools)
{
    for (QorObject* inside = &object; inside;) {
        if (hasType(*inside, "product") || hasType(*inside, "tester") ||
            (tools == Tools::Included && hasType(*inside, "tool")))
            return inside;
        const SO* const first = inside->getSOs().getFirst();
        inside = first ? first->getObject() : nullptr;
    }
    return nullptr;
}

bool isUnread(const QorObject& item)
{
    return !item.getShape() && item.getSOs().isEmpty() && !item.getUniverse()->getRemoteFileName().empty();
}

bool isKnownByReference(const QorObject& item)
{
    return isUnread(item) && item.getUserDataValue("name").empty();
}

} // namespace qorin
