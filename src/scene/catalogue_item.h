// The models of a catalogue, which planograms are filled with: products, testers and shop tools. The property
// string of such an object says what it is.
#pragma once

#include "scene/qor_object.h"

namespace qorin {

// The product or tester that an element is made of, on its own or inside. Null when there is none.
enum class Tools { LeftOut, Included };
QorObject* productInside(QorObject& object, Tools tools = Tools::LeftOut);

constexpr float SpotGap = 0.01f; // from a column to the hot spots at its sides
// How a column of products is turned about the axis that comes towards the planner.
float rollOf(const QorObject& column);

// Its model could not be read. The planogram has kept what it says of itself, as far as its file does.
bool isUnread(const QorObject& item);
// Nobody sees one, but others leave it the room that it will need when its model is back.
void keepRoomFor(QorObject& unread, const Box3& box);
// The same for a product of which only its column tells how large it is, by the place of the first one and by
// its hot spots. What these do not tell is 0.
void keepRoomAsIn(const QorObject& column, QorObject& unread);
// Older files have kept no more of it than its reference.
bool isKnownByReference(const QorObject& item);

} // namespace qorin
