#include "plano/append_project.h"

#include "plano/elements.h"
#include "plano/planogram_change.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"

namespace qorin {

bool appendProject(QorObject& planogram, QorUniverse& other)
{
    QorObject* const added = other.firstTopObject();
    if (!added || added->getSOs().isEmpty())
        return false;
    PlanogramChange change(planogram);
    const float end = planogram.getBox().max.y;
    planogram.getUniverse()->mergeFrom(other);
    const float start = added->getBox().min.y;
    for (SO& instance : added->getSOs())
        if (instance.getObject() && isBay(*instance.getObject())) {
            const SO::Thaw thaw(instance);
            instance.setPosition(instance.getPosition() +
                                 Vect3{0, planogram.getBox().valid() ? end - start : 0, 0});
        }
    planogram.duplicateSOsOf(*added);
    deleteObjectAlone(*added);
    change.settle();
    return true;
}

} // namespace qorin
