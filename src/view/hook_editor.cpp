#include "view/hook_editor.h"

#include "core/angles.h"
#include "platform/message_box.h"
#include "scene/qor_object.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/undo.h"
#include "workspace/view_settings.h"
#include "workspace/visu_params_x.h"

namespace qorin {

namespace {

// Where the items of a kind are, and which of them is current.
template <class Point>
struct Items {
    VisuParamsX& camera;
    NodeWatch<Point> VisuParamsX::*current;
    const List<Point>& (QorObject::*list)() const;
    Point& (QorObject::*addNew)(const Point*);

    QorObject& object() const { return *camera.getObject(); }
    const List<Point>& all() const { return (object().*list)(); }
    Point* getCurrent() const { return camera.*current; }
    void select(Point* point) const { camera.*current = point; }
    Point& add(const Point* model = nullptr) const { return (object().*addNew)(model); }
};

// Nothing happens without an object or a kind.
template <class Do>
void withItems(IQorinView& view, Do act)
{
    using V = VisuParamsX;
    using O = QorObject;
    V& camera = view.getVisuParams();
    if (!camera.getObject())
        return;
    switch (view.getSettings().hookKind) {
    case HookKind::None:
        return;
    case HookKind::ParentHooks:
        return act(
            Items<ParentHookReference>{camera, &V::currentParentHook, &O::getParentHooks, &O::newParentHook});
    case HookKind::ChildHooks:
        return act(
            Items<ChildHookReference>{camera, &V::currentChildHook, &O::getChildHooks, &O::newChildHook});
    case HookKind::HotSpots:
        return act(Items<HotSpot>{camera, &V::currentHotSpot, &O::getHotSpots, &O::newHotSpot});
    case HookKind::HotSegments:
        return act(Items<HotSegment>{camera, &V::currentHotSegment, &O::getHotSegments, &O::newHotSegment});
    }
}

// A face of the box around an object, with the two axes that it lies along.
class Face {
public:
    Face(const QorObject& object, BoxFace face)
        : box_(object.getBox()),
          face_(face),
          u_((face.axis + 1) % 3),
          v_((face.axis + 2) % 3),
          tolerance_(length(box_.size()) * 0.001f)
    {
    }

    // From 0 to 1 along each of them.
    Vect3 at(float u, float v) const
    {
        Vect3 point;
        point[u_] = box_.min[u_] + u * box_.size()[u_];
        point[v_] = box_.min[v_] + v * box_.size()[v_];
        point[face_.axis] = (face_.side == BoxFace::Max ? box_.max : box_.min)[face_.axis];
        return point;
    }

    // Parent hooks look away from the object, and child hooks into it.
    Vect3 orientationOf(const ParentHookReference&) const { return lookingOut(face_.side == BoxFace::Max); }
    Vect3 orientationOf(const ChildHookReference&) const { return lookingOut(face_.side == BoxFace::Min); }

    void addTo(const Items<HotSpot>& spots) const
    {
        for (const float u : {0.0f, 0.5f, 1.0f})
            for (const float v : {0.0f, 0.5f, 1.0f})
                if ((u != 0.5f || v != 0.5f) && !spots.object().findHotSpotNear(at(u, v), tolerance_))
                    spots.add().setPosition(at(u, v));
        spots.select(spots.all().getFirst());
    }

    void addTo(const Items<HotSegment>& segments) const
    {
        const auto add = [&](const Vect3& end, const Vect3& start) {
            if (segments.object().findHotSegmentNear(end, start, tolerance_))
                return;
            HotSegment& segment = segments.add();
            segment.setEnd(end);
            segment.setStart(start);
        };
        add(at(0, 0), at(0, 1));
        add(at(1, 0), at(1, 1));
        add(at(0, 0), at(1, 0));
        add(at(0, 1), at(1, 1));
        segments.select(segments.all().getFirst());
    }

    template <class Hook>
    void addTo(const Items<Hook>& hooks) const
    {
        Hook& hook = hooks.add();
        hook.setPosition(at(0.5f, 0.5f));
        hook.setOrientation(orientationOf(hook));
        hooks.select(&hook);
    }

private:
    Vect3 lookingOut(bool isUp) const
    {
        constexpr float Quarter = Pi / 2;
        switch (face_.axis) {
        case 0:
            return {isUp ? 0 : Pi, -Quarter, 0};
        case 1:
            return {isUp ? Quarter : -Quarter, -Quarter, 0};
        default:
            return {0, isUp ? 0 : Pi, 0};
        }
    }

    const Box3 box_;
    const BoxFace face_;
    const int u_, v_;
    const float tolerance_;
};

} // namespace

void selectNextHookItem(IQorinView& view)
{
    withItems(view, [](const auto& items) {
        auto* const current = items.getCurrent();
        if (auto* const next = current ? items.all().next(*current) : nullptr)
            items.select(next);
    });
}

void selectPreviousHookItem(IQorinView& view)
{
    withItems(view, [](const auto& items) {
        auto* const current = items.getCurrent();
        if (auto* const previous = current ? items.all().previous(*current) : nullptr)
            items.select(previous);
    });
}

void addHookItemsOnFace(IQorinView& view, BoxFace face)
{
    withItems(view, [&](const auto& items) {
        changeWithUndo(view.getApplication(), [&] { Face(items.object(), face).addTo(items); });
    });
}

void duplicateHookItem(IQorinView& view)
{
    withItems(view, [&](const auto& items) {
        if (const auto* const current = items.getCurrent())
            changeWithUndo(view.getApplication(), [&] { items.select(&items.add(current)); });
    });
}

void deleteHookItem(IQorinView& view)
{
    withItems(view, [&](const auto& items) {
        auto* const current = items.getCurrent();
        if (!current)
            return;
        if (current->latestUser()) {
            view.getApplication().showMessageBox(
                {MessageBox::Warning, "Qorin 3D", "Can't delete this hook.\nIt is used by another object."});
            return;
        }
        changeWithUndo(view.getApplication(), [&] { items.object().removePoint(*current); });
        items.select(items.all().getFirst());
    });
}

} // namespace qorin
