#include "tools/camera_moves.h"

#include "tools/under_pointer.h"
#include "view/i_qorin_view.h"
#include "view/visu_params_x.h"

#include <cmath>

namespace qorin {

void bringToMiddle(IQorinView& view, PixelPoint point, bool sideways, bool up)
{
    VisuParamsX& camera = view.getVisuParams();
    const Mat3 axes = getAxes(camera);
    Vect2 offset;
    if (camera.hasPerspective()) {
        const std::optional<Pick> pick = pickUnder(view, point);
        if (!pick)
            return;
        const Vect3 way = toScene(camera, *pick) - camera.getPosition();
        offset = {dot(way, axes.x), dot(way, axes.y)};
    } else {
        offset = toViewPoint(view, point) / camera.getScale();
    }
    camera.setPosition(camera.getPosition() + axes.x * (sideways ? offset.x : 0) +
                       axes.y * (up ? offset.y : 0));
}

void goHalfway(IQorinView& view, PixelPoint point)
{
    VisuParamsX& camera = view.getVisuParams();
    if (!camera.hasPerspective())
        return;
    if (const std::optional<Pick> pick = pickUnder(view, point))
        camera.setPosition((camera.getPosition() + toScene(camera, *pick)) / 2);
}

void zoom(VisuParamsAttributes& camera, const VisuParamsAttributes& start, Vect2 way)
{
    if (camera.hasPerspective())
        camera.setFocalLength(start.getFocalLength() * std::exp(way.y));
    else
        camera.setScale(start.getScale() * std::exp(way.y));
}

} // namespace qorin
