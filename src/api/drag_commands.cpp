#include "api/drag_commands.h"

#include "scene/qor_material.h"
#include "tools/drops.h"
#include "workspace/i_qorin_view.h"
#include "workspace/model_opening.h"

#include <cmath>

namespace qorin {

namespace {

// Points far away are as far away as any, and can be counted.
int toPixel(float coordinate) { return static_cast<int>(std::floor(Range{-1e6f, 1e6f}.clamp(coordinate))); }

} // namespace

Str startDrag(Call& call, const DragAndDropAble& payload)
{
    if (isGone(payload))
        return "0";
    dragAndDrop().startDrag(call.player.getView(), payload);
    return "1";
}

Str dropOnView(Call& call, const DragAndDropAble& payload)
{
    const std::optional<Vect2> point = as::vector2.parse(call);
    const DropMode mode = call.isInquiryOnly() ? DropMode::Check : DropMode::Drop;
    return success(point &&
                   drop(call.player.getView(), payload, {toPixel(point->x), toPixel(point->y)}, mode));
}

QorMaterial* resolveUniRefMaterial(Call& call, std::string_view model, std::string_view name)
{
    QorUniverse* const inside = getModelInside(call.player, model, call.script);
    return inside ? inside->materials.findName(name) : nullptr;
}

QorObject* resolveUniRefObject(Call& call, std::string_view model, std::string_view name)
{
    QorUniverse* const inside = getModelInside(call.player, model, call.script);
    if (!inside)
        return nullptr;
    return name.empty() ? inside->firstTopObject() : inside->objects.findName(name);
}

} // namespace qorin
