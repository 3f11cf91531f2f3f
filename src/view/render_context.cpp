#include "view/render_context.h"

#include "core/hash.h"
#include "render/render_options.h"
#include "scene/background.h"
#include "scene/qor_color.h"
#include "scene/qor_universe.h"
#include "workspace/visu_params_x.h"

namespace qorin {

std::size_t findChanges(const QorUniverse& universe)
{
    std::size_t changes = 0;
    for (const QorUniverse* each : universe.withAllInside())
        changes = hashTogether(changes, each->getChangeId());
    return changes;
}

SceneState RenderContext::getState() const
{
    return {findChanges(universe),
            camera.getObject(),
            {camera.getCurrentSO(), camera.currentParentHook.get(), camera.currentChildHook.get(),
             camera.currentHotSpot.get(), camera.currentHotSegment.get()},
            highlighted,
            camera.getShading(),
            options.getChangeCount(),
            settings};
}

Vect3 RenderContext::getBackground() const
{
    const QorColor* const color = universe.background.getColor();
    return color ? color->getRGB() : settings.background;
}

} // namespace qorin
