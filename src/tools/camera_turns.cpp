#include "tools/camera_turns.h"

#include "scene/rotation.h"
#include "tools/under_pointer.h"
#include "workspace/i_qorin_view.h"
#include "workspace/visu_params_x.h"

namespace qorin {

void lookAt(IQorinView& view, PixelPoint point, bool sideways, bool up)
{
    VisuParamsX& camera = view.getVisuParams();
    const std::optional<Pick> pick = pickUnder(view, point);
    if (!pick)
        return;
    const Vect3 towards = directionToEuler(normalised(toScene(camera, *pick) - camera.getPosition())),
                now = camera.getOrientation();
    camera.setOrientation({sideways ? towards.x : now.x, up ? towards.y : now.y, 0});
}

void rollCamera(VisuParamsAttributes& camera, const VisuParamsAttributes& start, Vect2 way)
{
    const Vect3& angles = start.getOrientation();
    camera.setOrientation({angles.x, angles.y, angles.z - way.x});
}

void levelCamera(IQorinView& view, PixelPoint)
{
    VisuParamsX& camera = view.getVisuParams();
    camera.setOrientation(withComponent(camera.getOrientation(), 2, 0));
}

} // namespace qorin
