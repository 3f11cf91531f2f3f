#include "tools/under_pointer.h"

#include "platform/pane.h"
#include "scene/qor_material.h"
#include "scene/qor_universe.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/own_scene.h"
#include "workspace/player_settings.h"
#include "workspace/view_settings.h"
#include "workspace/visu_params_x.h"

#include <cmath>

namespace qorin {

PixelPoint toScreen(const IQorinView& view, PixelPoint point)
{
    const PixelPoint origin = view.getPlace().origin;
    return {origin.x + point.x, origin.y + point.y};
}

PixelPoint toPane(const IQorinView& view, PixelPoint pointOnScreen)
{
    const PixelPoint origin = view.getPlace().origin;
    return {pointOnScreen.x - origin.x, pointOnScreen.y - origin.y};
}

float distance(PixelPoint a, PixelPoint b)
{
    return std::hypot(static_cast<float>(a.x - b.x), static_cast<float>(a.y - b.y));
}

PicturePoint pixelAt(const IQorinView& view, PixelPoint point)
{
    const PanePlace place = view.getPlace();
    const auto pixel = [&](int step) { return static_cast<int>(std::floor(float(step) * place.pixelRatio)); };
    return {pixel(point.x), place.size.height - 1 - pixel(point.y)};
}

// Not the middle of the pixel but half of one to the left, and one and a half above: hosts know the numbers.
Vect2 toViewPoint(const IQorinView& view, PixelPoint point)
{
    const PanePlace place = view.getPlace();
    const double x = point.x * double(place.pixelRatio), y = point.y * double(place.pixelRatio);
    return {static_cast<float>(x - 0.5 * place.size.width),
            static_cast<float>(place.size.height - y + 1 - 0.5 * place.size.height)};
}

std::optional<Pick> pickUnder(IQorinView& view, PixelPoint point, const PickFilter& filter)
{
    const VisuParamsX& camera = view.getVisuParams();
    if (!camera.getObject())
        return std::nullopt;
    return pickAt({.object = camera.getObject(),
                   .camera = &camera,
                   .size = view.getPlace().size,
                   .pixel = pixelAt(view, point),
                   .filter = filter,
                   .showsLights = view.getSettings().showsLights,
                   .shading = camera.getShading()});
}

Vect3 toScene(const VisuParamsAttributes& camera, const Pick& pick)
{
    return pick.point * inverse(camera.viewTransform());
}

namespace {

void select(VisuParamsX& camera, SO& instance, Selecting how)
{
    if (how == Selecting::One || !inputDevices().isKeyDown(key::Control)) {
        const bool keepsOthers = how == Selecting::Group && instance.isSelected();
        camera.setCurrentSO(&instance,
                            keepsOthers ? VisuParamsX::KeepSelection : VisuParamsX::ClearSelection);
    } else if (how == Selecting::Group) {
        instance.setSelected(true);
        camera.setCurrentSO(&instance);
    } else {
        // The one that was current becomes one of the group.
        SO* const current = camera.getCurrentSO();
        if (current)
            current->setSelected(current != &instance);
        if (current != &instance)
            instance.setSelected(!instance.isSelected());
        camera.setCurrentSO(nullptr);
    }
}

} // namespace

SO* selectUnder(IQorinView& view, PixelPoint point, Selecting how)
{
    const std::optional<Pick> pick = pickUnder(view, point);
    SO* const instance = pick ? pick->instance : nullptr;
    if (!instance || (!instance->isSelectable() && view.getApplication().getSettings().experiencing))
        return nullptr;
    select(view.getVisuParams(), *instance, how);
    if (QorMaterial* const material = instance->getMaterial();
        material && isOwn(view.getApplication(), *material))
        material->getUniverse()->materials.setCurrent(material);
    return instance;
}

} // namespace qorin
