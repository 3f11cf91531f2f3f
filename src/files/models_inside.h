// What a snapshot keeps of the models inside a scene. They are shared as they are, but a planner drops
// colours on them, and wants the old ones back.
#pragma once

#include "scene/multiverse.h"
#include "scene/qor_color.h"

namespace qorin {

class ModelsInside {
public:
    // The latest again, unless something has changed since.
    static std::shared_ptr<const ModelsInside> of(QorUniverse& universe,
                                                  const std::shared_ptr<const ModelsInside>& latest);

    // The first before anything in the scene refers to the models of that time, the second when nothing
    // refers to others any more.
    void bringBack(QorUniverse& universe) const;
    void removeOthers(QorUniverse& universe) const;

    // Together with the labels of another time, which are a model without a file.
    ModelsInside withLabelsOf(const ModelsInside& other) const;

    bool operator==(const ModelsInside& other) const;

private:
    struct Color {
        NodeWatch<QorColor> color;
        Vect3 rgb;
    };

    std::size_t changes_ = 0; // see QorUniverse::findChanges
    std::list<QorUniRef> models_;
    std::vector<Color> colors_;
};

} // namespace qorin
