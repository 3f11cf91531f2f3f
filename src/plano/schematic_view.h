// Keeps what a planogram shows in line with its settings: how many products stand in each column, labels on
// products and bays, and products as plain boxes with their names.
#pragma once

#include "plano/schematic_box.h"
#include "scene/qor_object.h"

#include <vector>

namespace qorin {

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
    // Costs little where nothing has changed. With `anew`, products may have got other names, too.
    void update(QorObject& planogram, const SchematicStyle& style, bool anew);

private:
    // A plate in front of a bay, which stays while it says the right thing.
    struct BayLabel {
        SchematicBox look;
        NodeWatch<SO> plate;
    };
    void updateBayLabels(QorObject& planogram, const std::vector<SO*>& bays, const SchematicStyle& style);
    SO& takeBayLabel(QorObject& planogram, const SchematicBox& look, std::vector<BayLabel>& before);

    Str fontName_;
    float fontSize_ = 0;
    std::vector<BayLabel> bayLabels_;
};

// Before the shape of a product changes. The next update makes its box again.
void removeSchematicViews(QorObject& product);

} // namespace qorin
