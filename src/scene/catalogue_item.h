// The models of a catalogue, which planograms are filled with: products, testers and shop tools. The property
// string of such an object says what it is.
#pragma once

#include "scene/qor_object.h"

#include <string_view>

namespace qorin {

// An exact comparison. An object without a property string has no type.
bool hasType(const QorObject& object, std::string_view type);

// The product or tester that an element is made of, on its own or inside. Null when there is none.
enum class Tools { LeftOut, Included };
QorObject* productInside(QorObject& object, Tools tools = Tools::LeftOut);

// Its model could not be read. The planogram has kept what it says of itself, as far as its file does, and
// nobody knows how large it is.
bool isUnread(const QorObject& item);
// Older files have kept no more of it than its reference.
bool isKnownByReference(const QorObject& item);

} // namespace qorin
