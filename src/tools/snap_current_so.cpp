#include "tools/snap_current_so.h"

#include "scene/snapping.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/player_settings.h"
#include "workspace/visu_params_x.h"

namespace qorin {

void snapCurrentSO(IQorinView& view)
{
    SO* const instance = view.getVisuParams().getCurrentSO();
    const float distance = view.getApplication().getSettings().snapDistance;
    const std::optional<Vect3> way = instance ? snapToHotSpots(*instance, distance) : std::nullopt;
    if (!way || length(*way) > distance)
        return;
    if (instance->getAssociation())
        layOnHook(*instance, instance->getAbsolutePosition() + *way, false);
    else
        instance->setPosition(instance->getPosition() + *way);
}

} // namespace qorin
