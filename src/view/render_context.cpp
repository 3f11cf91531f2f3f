#include "view/render_context.h"

#include "render/render_options.h"
#include "scene/background.h"
#include "scene/qor_color.h"
#include "scene/qor_universe.h"
#include "workspace/visu_params_x.h"

namespace qorin {

SceneState RenderContext::getState() const
{
    return {universe.findChanges(),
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
