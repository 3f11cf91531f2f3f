// A box with a picture or a text on its front: products without a model, name plates of bays, labels.
#pragma once

#include "core/color24.h"
#include "core/str.h"

namespace qorin {

class QorObject;
class QorPicture;
class QorUniverse;
class SO;

struct SchematicBox {
    Vect3 size; // the front is the face at the highest x
    Str text;
    Str fontName;
    float fontSize = 0; // height of the letters, in millimetres
    Vect3 color{1, 1, 1};
    bool centerText = false; // by the rows that hold ink

    bool operator==(const SchematicBox&) const = default;
};

// A plate with one line of text, for the front of something that is so wide.
SchematicBox labelFor(float width, const Str& text, const Str& fontName, float fontSize);

QorObject& makeSchematicBox(QorUniverse& universe, const SchematicBox& box);

// Of a box. Null where it has only pixels or nothing, as in older models: then it has to be made anew.
QorPicture* findText(const QorObject& box);

// Deletes an instance of one, with the box and all that was made for it.
void removeSchematicBox(SO& instance);

} // namespace qorin
