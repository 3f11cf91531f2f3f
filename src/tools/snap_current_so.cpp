#include "tools/snap_current_so.h"

#include "scene/snapping.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/player_settings.h"
#include "workspace/visu_params_x.h"

#include <algorithm>

namespace qorin {

namespace {

// In a planogram, whoever leaves a gap wants one.
float reachOf(IQorinApplication& player)
{
    constexpr float SlipOfAHand = 10;
    const float distance = player.getSettings().snapDistance;
    return player.getPlanogram() ? std::min(distance, SlipOfAHand) : distance;
}

void shift(SO& instance, const Vect3& way)
{
    if (instance.getAssociation())
        layOnHook(instance, instance.getAbsolutePosition() + way, false);
    else
        instance.setPosition(instance.getPosition() + way);
}

} // namespace

void snapCurrentSO(IQorinView& view)
{
    if (SO* const instance = view.getVisuParams().getCurrentSO())
        snapTogether(view, {instance});
}

bool snapTogether(IQorinView& view, const std::vector<SO*>& instances)
{
    const float reach = reachOf(view.getApplication());
    const std::optional<Vect3> way = snapToHotSpots(*instances.front(), reach, instances);
    if (!way || length(*way) > reach)
        return false;
    for (SO* const instance : instances)
        if (std::none_of(instances.begin(), instances.end(), [&](const SO* other) {
                return other != instance && instance->hangsOn(*other); // and so comes along
            }))
            shift(*instance, *way);
    return true;
}

} // namespace qorin
