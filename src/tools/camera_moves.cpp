#include "tools/camera_moves.h"

#include "tools/under_pointer.h"
#include "workspace/i_qorin_view.h"
#include "workspace/visu_params_x.h"

#include <cmath>

namespace qorin {

void bringToMiddle(IQorinView& view, PixelPoint point, bool sideways, bool up)
{
    VisuParamsX& camera = view.getVisuParams();
    const auto allowed = [&](Vect2 way) { return Vect2{sideways ? way.x : 0, up ? way.y : 0}; };
    if (!camera.hasPerspective())
        return shiftPicture(camera, allowed(toViewPoint(view, point)));
    const std::optional<Pick> pick = pickUnder(view, point);
    if (!pick)
        return;
    const Mat3 axes = getAxes(camera);
    const Vect3 way = toScene(camera, *pick) - camera.getPosition();
    const Vect2 across = allowed({dot(way, axes.x), dot(way, axes.y)});
    camera.setPosition(camera.getPosition() + axes.x * across.x + axes.y * across.y);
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

void narrowView(VisuParamsAttributes& camera, const VisuParamsAttributes& start, Vect2 way)
{
    camera.setViewWidth(start.getViewWidth() / std::exp((way.x + way.y) * 0.002f));
}

void resetViewWidth(IQorinView& view, PixelPoint)
{
    view.getVisuParams().setViewWidth(VisuParamsAttributes().getViewWidth());
}

} // namespace qorin
