#include "tools/hook_tool.h"

#include "core/angles.h"
#include "scene/qor_object.h"
#include "scene/rotation.h"
#include "tools/under_pointer.h"
#include "tools/view_input.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/undo.h"
#include "workspace/visu_params_x.h"

#include <cmath>

namespace qorin {

namespace {

// Models are built with these classes.
enum HookClass { OnWall = 1, OnFloor = 2 };

// A wall that leans by a rounding error is a wall.
float withoutNoise(float coordinate)
{
    constexpr float Noise = 1e-4f;
    if (std::abs(coordinate) < Noise)
        return 0;
    return std::abs(coordinate - 1) < Noise ? 1 : coordinate;
}

// Its z axis points away from the surface. On a wall, its x axis points down.
void layOnSurface(ParentHookReference& hook, const Vect3& normal)
{
    const Vect3 up{withoutNoise(normal.x), withoutNoise(normal.y), withoutNoise(normal.z)};
    Vect3 angles = frameToEuler(up);
    if (up.z == 0) {
        angles.y -= Pi / 2;
        hook.setClass(OnWall);
    } else if (up.z == 1) {
        hook.setClass(OnFloor);
    }
    hook.setOrientation(angles);
}

class HookTool final : public Activity {
public:
    bool takesClicks() const override { return true; }

    bool click(IQorinView& view, PixelPoint point) override
    {
        const std::optional<Pick> pick = pickUnder(view, point);
        if (!pick || view.getInput().mustKeepScene())
            return false;
        changeWithUndo(view.getApplication(), [&] {
            VisuParamsX& camera = view.getVisuParams();
            ParentHookReference& hook = camera.getObject()->newParentHook();
            hook.setPosition(toScene(camera, *pick));
            layOnSurface(hook, normalised(pick->normal * inverse(camera.viewTransform().linear)));
            camera.currentParentHook = &hook;
        });
        return true;
    }
};

} // namespace

std::unique_ptr<Activity> makeHookTool() { return std::make_unique<HookTool>(); }

} // namespace qorin
