// Keeps what a planogram shows in line with its settings: how many products stand in each column, labels on
// products and bays, and products as plain boxes with their names.
#pragma once

#include "core/str.h"

namespace qorin {

class QorObject;

struct SchematicStyle {
    bool isOn = false;
    enum Products { Boxes, Labelled }; // the models themselves with labels
    int products = Boxes;
    enum Bays { Plain, Named };
    int bays = Plain;
    Str fontName;
    float fontSize = 0; // millimetres
};

class SchematicView {
public:
    // Costs little where nothing has changed. With `anew`, all columns are filled again.
    void update(QorObject& planogram, const SchematicStyle& style, bool anew);

private:
    Str fontName_;
    float fontSize_ = 0;
};

// Before the shape of a product changes. The next update makes its box again.
void removeSchematicViews(QorObject& product);

} // namespace qorin
