#include "scene/catalogue_item.h"

#include "core/numbers.h"
#include "scene/element_kinds.h"
#include "scene/preparation.h"
#include "scene/qor_shape.h"
#include "scene/qor_universe.h"

#include <algorithm>

namespace qorin {

QorObject* productInside(QorObject& object, Tools tools)
{
    for (QorObject* inside = &object; inside;) {
        const ElementEntry& item = inside->getElement();
        if (item.role == ElementRole::Product || (tools == Tools::Included && item.kind == ElementKind::Tool))
            return inside;
        const SO* const first = inside->getSOs().getFirst();
        inside = first ? first->getObject() : nullptr;
    }
    return nullptr;
}

float rollOf(const QorObject& column) { return textToFloat(column.getUserDataValue("roll")); }

bool isUnread(const QorObject& item)
{
    const QorShape* const shape = item.getShape();
    return (!shape || shape->getFaces().empty()) && item.getSOs().isEmpty() &&
           !item.getUniverse()->getRemoteFileName().empty();
}

void keepRoomFor(QorObject& unread, const Box3& box)
{
    QorShape& room = unread.getUniverse()->shapes.add({}); // without faces, so that nothing is drawn
    room.addVertex(clampEach(box.min, QorShape::Coordinates));
    room.addVertex(clampEach(box.max, QorShape::Coordinates));
    prepareShape(room);
    unread.setShape(&room);
}

void keepRoomAsIn(const QorObject& column, QorObject& unread)
{
    const Vect3& front = column.getSOs().getFirst()->getPosition();
    const List<HotSpot>& spots = column.getHotSpots();
    // They are at the sides of the column, in which the product may be turned.
    const float width =
        spots.count() == 2 && rollOf(column) == 0
            ? spots.getLast()->getPosition().y - spots.getFirst()->getPosition().y - 2 * SpotGap
            : 0;
    const Vect3 corner{std::max(-front.x, 0.0f), std::max(width / 2, 0.0f), std::max(front.z, 0.0f)};
    keepRoomFor(unread, {-corner, corner});
}

bool isKnownByReference(const QorObject& item)
{
    return isUnread(item) && item.getUserDataValue("name").empty();
}

} // namespace qorin
