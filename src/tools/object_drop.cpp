#include "tools/object_drop.h"

#include "platform/pane.h"
#include "render/back_plane.h"
#include "scene/qor_animation.h"
#include "scene/qor_universe.h"
#include "scene/snapping.h"
#include "tools/instance_tool.h"
#include "tools/snap_current_so.h"
#include "tools/tool_table.h"
#include "tools/under_pointer.h"
#include "tools/view_input.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/player_settings.h"
#include "workspace/visu_params_x.h"

#include <cmath>

namespace qorin {

namespace {

// How much the instance enlarges its object along the axes of a hook, which are those of its scales while it
// hangs there.
Vect3 getExtent(const SO& instance, const ChildHookReference& hook)
{
    const Mat3 axes = hook.frameMatrix().linear * instance.getMatrix().linear;
    return {length(axes.x), length(axes.y), length(axes.z)};
}

void setExtent(SO& instance, const ChildHookReference& hook, const Vect3& extent)
{
    const Vect3 now = getExtent(instance, hook);
    Vect3 scales = instance.getScales();
    for (int axis = 0; axis < 3; ++axis)
        if (now[axis] > 0)
            scales[axis] *= extent[axis] / now[axis];
    instance.setScales(scales);
}

// What has keys would go back to them in the next frame.
void keepPlace(SO& instance)
{
    for (AnimValue* const value :
         {&instance.animatedPosition(), &instance.animatedOrientation(), &instance.animatedScales()})
        if (value->getTrack())
            instance.getUniverse()->animation.setAnimatedValue(*value, value->get());
}

class ObjectDrop {
public:
    ObjectDrop(IQorinView& view, const MoveSODAD& payload, DropMode mode)
        : view_(view),
          camera_(view.getVisuParams()),
          settings_(view.getApplication().getSettings()),
          payload_(payload),
          holder_(camera_.getObject()),
          object_(payload.getObject()),
          isCheck_(mode == DropMode::Check)
    {
    }

    // Whether it can stand anywhere in what the view shows.
    bool isPossible() const
    {
        if (!holder_ || !object_)
            return false;
        if (payload_.so)
            return &payload_.so->getHolder() == holder_ && !payload_.so->isFrozen();
        return !holder_->getShape() && holder_->canShow(*object_);
    }

    bool dropAt(PixelPoint point)
    {
        const DragDropMode mode = settings_.dragDropMode;
        if (mode == DragDropMode::Versatile && holder_->getSOs().isEmpty())
            return stand({});
        // The user means what lies behind the thing in hand.
        const std::optional<Pick> pick = pickUnder(view_, point, {.ignored = payload_.so});
        if (pick && pick->instance && hangUnderPointer(*pick))
            return true;
        if (mode == DragDropMode::Hooks ||
            (mode == DragDropMode::Auto && !object_->getChildHooks().isEmpty()))
            return false;
        const std::optional<Vect3> place = pick ? toScene(camera_, *pick) : findGround(point);
        return place && stand(*place);
    }

    bool dropAt(const Vect3& place)
    {
        const auto nearest = findNearestParent(*holder_, *object_, place, {1, 1, 1});
        return nearest ? hang(*nearest->parent, nearest->hooks, place) : stand(place);
    }

private:
    bool hangUnderPointer(const Pick& pick)
    {
        const auto hooks =
            findSnapTargetInFrame(*pick.instance, *object_, camera_.viewTransform(), pick.point);
        return hooks && hang(*pick.instance, *hooks, toScene(camera_, pick));
    }

    bool hang(SO& parent, const HookPair& hooks, const Vect3& place)
    {
        if (payload_.so && !payload_.so->canAttachTo(parent, *hooks.parentHook, *hooks.childHook))
            return false;
        if (isCheck_)
            return true;
        SO& instance = takeInstance();
        const Vect3 extent = getExtent(instance, *hooks.childHook);
        instance.attachTo(parent, *hooks.parentHook, *hooks.childHook);
        instance.setOrientation({});
        if (payload_.so)
            setExtent(instance, *hooks.childHook, extent);
        if (settings_.dragDropDefaultPosition)
            instance.setPosition({});
        else
            layOnHook(instance, place, true);
        finish(instance);
        return true;
    }

    bool stand(const Vect3& place)
    {
        if (isCheck_)
            return true;
        SO& instance = takeInstance();
        instance.detachFromParent();
        const InstancePlace before(instance);
        instance.setPosition(place);
        finish(instance, payload_.so ? &before : nullptr);
        return true;
    }

    SO& takeInstance() { return payload_.so ? *payload_.so : *holder_->createSO(object_); }

    // Where the user sees the plane z = 0. Near the horizon nobody can tell the place.
    std::optional<Vect3> findGround(PixelPoint point) const
    {
        const Vect2 seen = toViewPoint(view_, point);
        const float scale = camera_.getScale(),
                    focalLength = camera_.scaledFocalLength(static_cast<float>(view_.getPlace().size.width));
        const Mat4 toScene = inverse(camera_.viewTransform());
        const bool hasPerspective = camera_.hasPerspective();
        const Vect3 eye = (hasPerspective ? Vect3() : Vect3{seen.x / scale, seen.y / scale, 0}) * toScene,
                    look = normalised((hasPerspective ? Vect3{seen.x, seen.y, focalLength} : Vect3{0, 0, 1}) *
                                      toScene.linear);
        if (std::abs(look.z) < 0.01f || eye.z / look.z > 0)
            return std::nullopt;
        Vect3 place = eye - look * (eye.z / look.z);
        place.z = 0;
        const float depth = (place * camera_.viewTransform()).z;
        if (isBehindBackPlane(*camera_.getObject(), camera_.getShading(), camera_, depth))
            return std::nullopt;
        return place;
    }

    // What has moved from one place in the scene to another gets keys, as from other tools. A change of the
    // tool may tell the host, which may do anything: last.
    void finish(SO& instance, const InstancePlace* before = nullptr)
    {
        camera_.setCurrentSO(&instance, VisuParamsX::ClearSelection);
        if (settings_.snapDragDrop)
            snapCurrentSO(view_);
        if (before)
            before->keepChange(instance);
        else
            keepPlace(instance);
        const ToolEntry* const tool = view_.getInput().getTool();
        if (payload_.switchToMoveTool && tool && !tool->worksOnSceneObjects)
            view_.getInput().setActivity(ToolId::InstanceHorizontalPlaneMove);
    }

    IQorinView& view_;
    VisuParamsX& camera_;
    const PlayerSettings& settings_;
    const MoveSODAD& payload_;
    QorObject* const holder_;
    QorObject* const object_;
    const bool isCheck_;
};

} // namespace

bool dropObjectAt(IQorinView& view, const MoveSODAD& payload, PixelPoint point, DropMode mode)
{
    ObjectDrop drop(view, payload, mode);
    return drop.isPossible() && drop.dropAt(point);
}

bool dropSOPayload(IQorinView& view, const MoveSODAD& payload, const Vect3& place)
{
    ObjectDrop drop(view, payload, DropMode::Drop);
    const bool isDropped = drop.isPossible() && drop.dropAt(place);
    if (!isDropped)
        explainRefusal(view);
    return isDropped;
}

void explainRefusal(IQorinView& view)
{
    const QorObject* const shown = view.getVisuParams().getObject();
    if (shown && shown->getShape())
        view.getApplication().log("Nothing can be dropped on \"" + shown->getName() +
                                  "\", which is a mesh: show it in another object first");
}

} // namespace qorin
