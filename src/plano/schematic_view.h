// Keeps what a planogram shows in line with its settings: how many products stand in each column, labels on
// products and bays, and products as plain boxes with their names.
#pragma once

#include "plano/schematic_box.h"
#include "plano/working_sets.h"

#include <unordered_map>

namespace qorin {

struct SchematicStyle {
    bool isOn = false;
    enum Products { Boxes, Labelled }; // the models themselves with labels
    int products = Boxes;
    enum Bays { Plain, Named };
    int bays = Plain;
    Str fontName;
    float fontSize = 0; // millimetres
    bool operator==(const SchematicStyle&) const = default;
};

class SchematicView {
public:
    // Looks only at what has changed since the last time, as long as planogram and style are the same.
    void update(QorObject& planogram, const SchematicStyle& style);

    // As of the last update; null for a planogram that is not known.
    const SchematicStyle* findStyle(const QorObject& planogram) const
    {
        return planogram_ == &planogram ? &style_ : nullptr;
    }

private:
    class Affected;

    // A plate in front of a bay, which stays while it says the right thing.
    struct BayLabel {
        SchematicBox look;
        NodeWatch<SO> plate, bay = NodeWatch<SO>();
    };
    bool showsBayNames() const;
    bool isBayLabelOutdated(const WorkSOs& changed) const;
    void updateBayLabels(QorObject& planogram);
    SO& takeBayLabel(QorObject& planogram, const SchematicBox& look, std::vector<BayLabel>& before);

    NodeWatch<QorObject> planogram_; // as the last update has left it
    SchematicStyle style_;
    std::unordered_map<const QorUniverse*, std::uint32_t> models_; // those inside, with their change stamps
    std::vector<BayLabel> bayLabels_;
};

// Before the shape of a product changes. The next update makes its box again.
void removeSchematicViews(QorObject& product);

} // namespace qorin
