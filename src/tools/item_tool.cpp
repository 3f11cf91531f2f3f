#include "tools/item_tool.h"

#include "plano/elements.h"
#include "plano/mounting.h"
#include "plano/outlook.h"
#include "plano/planogram_change.h"
#include "scene/qor_universe.h"
#include "tools/instance_changes.h"
#include "tools/instance_move.h"
#include "tools/snap_current_so.h"
#include "tools/under_pointer.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/player_settings.h"
#include "workspace/view_settings.h"
#include "workspace/visu_params_x.h"

#include <algorithm>

namespace qorin {

namespace {

SO* findItem(IQorinView& view, PixelPoint point)
{
    const std::optional<Pick> pick = pickUnder(view, point);
    SO* const instance = pick ? pick->instance : nullptr;
    return instance && instance->getObject() && isPlanoItem(*instance->getObject()) ? instance : nullptr;
}

SO* selectItem(IQorinView& view, PixelPoint point, Selecting how)
{
    return findItem(view, point) ? selectUnder(view, point, how) : nullptr;
}

// The items in the user's hand, the current one first.
std::vector<SO*> takeSelected(SO& current)
{
    std::vector<SO*> items{&current};
    for (SO& instance : current.getHolder().getSOs())
        if (instance.isSelected() && &instance != &current && !instance.isFrozen() && instance.getObject() &&
            isPlanoItem(*instance.getObject()))
            items.push_back(&instance);
    return items;
}

class ItemDrag final : public TravelDrag {
public:
    ItemDrag(IQorinView& view, PixelPoint press, const std::vector<SO*>& items, const SeenMove& move)
        : TravelDrag(view, press, TravelUnit::Pixels),
          planogram_(&items.front()->getHolder()),
          change_(items),
          items_(items.begin(), items.end()),
          move_(move),
          start_(items.front()->getAbsolutePosition())
    {
    }

    bool hasChangedScene() const override
    {
        constexpr float Tolerance = 1; // by which it may have come back
        return items_.front() && !vectorsNear(items_.front()->getAbsolutePosition(), start_, Tolerance);
    }

private:
    void begin(IQorinView&) override
    {
        if (inputDevices().isKeyDown(key::Control))
            leaveCopies();
    }

    // Copies stand where the items were, and would only be pushed about.
    void travel(IQorinView& view, Vect2& way) override
    {
        step_ = move_.stepFor(way);
        carry();
        if (view.getSettings().antiCollision && copies_.empty() && step_ != Vect3())
            change_.makeRoom();
        change_.endStep();
    }

    // Begins with the planogram as it was, so that those who made room come back.
    void carry()
    {
        change_.beginStep();
        const std::vector<SO*> items = present(items_);
        std::vector<Vect3> places;
        for (const SO* const item : items) // before the one moves on which another one stands
            places.push_back(item->getAbsolutePosition() + step_);
        for (std::size_t i = 0; i < items.size(); ++i) {
            items[i]->takeOffHook();
            items[i]->setPosition(places[i]);
        }
    }

    bool drop(IQorinView& view) override
    {
        carry();
        if (!std::all_of(copies_.begin(), copies_.end(), hangCopy) || !change_.settle())
            return false;
        if (view.getApplication().getSettings().snapMoves && items_.front())
            snap(view, present(items_));
        change_.tidy();
        return true;
    }

    void putBack(IQorinView&) override { change_.takeBack(); }

    // To a neighbour or the end of the shelf, but not where somebody stands, and not away from each other.
    void snap(IQorinView& view, const std::vector<SO*>& items) const
    {
        PlanogramChange snapped(items);
        if (snapTogether(view, items))
            snapped.settleInPlace();
    }

    // Columns of their own, which can be filled and turned apart from these.
    void leaveCopies()
    {
        UniList<QorObject>& objects = planogram_->getUniverse()->objects;
        for (const SO* const item : items_) {
            const QorObject& model = *item->getObject();
            QorObject& copy = objects.add(objects.makeUniqueName(model.getName()), &model);
            const HooksAssociation* const hooks = item->getAssociation();
            SO* const added = planogram_->createSOWithFrame(item->getMatrix(), &copy);
            change_.add(*added);
            copies_.push_back({NodeWatch<SO>(added), NodeWatch<SO>(item->getHookParent()),
                               NodeWatch<ParentHookReference>(hooks ? hooks->parentHook.get() : nullptr),
                               item->getPosition(), item->getOrientation()});
        }
    }

    struct Copy {
        NodeWatch<SO> item, parent; // of the model
        NodeWatch<ParentHookReference> hook;
        Vect3 position, orientation; // there
    };

    // The shelf or the bay that has had the model also takes the copy, be it full or not. Another item that
    // carried it may have been dragged away.
    static bool hangCopy(const Copy& copy)
    {
        if (!copy.item)
            return true;
        const bool staysThere =
            copy.parent && copy.parent->getObject() && !isPlanoItem(*copy.parent->getObject());
        ChildHookReference* const own =
            staysThere && copy.hook ? copy.item->getObject()->findChildHook(copy.hook->getClass()) : nullptr;
        if (!own || !copy.item->attachAsStored(*copy.parent, *copy.hook, *own))
            return hookToNearest(*copy.item);
        copy.item->setPosition(copy.position);
        copy.item->setOrientation(copy.orientation);
        return true;
    }

    const NodeWatch<QorObject> planogram_;
    PlanogramChange change_;
    const std::vector<NodeWatch<SO>> items_; // but for those that the host has deleted
    SeenMove move_;
    const Vect3 start_; // of the first one
    Vect3 step_;
    std::vector<Copy> copies_;
};

class ItemTool final : public SelectingTool {
public:
    Cursor getCursor(IQorinView& view, PixelPoint point) const override
    {
        return findItem(view, point) ? Cursor::Hand : Cursor::Arrow;
    }

    Str getTooltip(IQorinView& view, PixelPoint point) const override
    {
        const SO* const item = findItem(view, point);
        return item ? itemNameInside(*item->getObject()) : Str();
    }

    // Nobody wants copies by a trembling hand.
    float getDragThreshold() const override
    {
        return inputDevices().isKeyDown(key::Control) ? 20 : UsualDragThreshold;
    }

    std::unique_ptr<Drag> beginDrag(IQorinView& view, PixelPoint press) override
    {
        SO* const item = selectItem(view, press, Selecting::Group);
        if (!item || item->isFrozen())
            return nullptr;
        // Its bay may be turned.
        const Vect3 alongShelf = normalised(item->getMatrix().linear.y);
        const auto move = SeenMove::inScene(view, press, *item, alongShelf, {0, 0, 1});
        return move ? std::make_unique<ItemDrag>(view, press, takeSelected(*item), *move) : nullptr;
    }

private:
    SO* select(IQorinView& view, PixelPoint point) override
    {
        return selectItem(view, point, Selecting::Several);
    }
};

// What stands on an item keeps its own size.
void resizeItem(SO& item, const InstancePlace& start, Vect2 way)
{
    const float before = item.getSize();
    resizeInstance(item, start, way);
    for (SO* const hooked : item.getHookedInstances())
        hooked->setSize(hooked->getSize() * before / item.getSize());
}

// A planogram has items only that can grow: its shelves and bays are built in other sizes.
class SizingTool final : public InstanceTool {
private:
    std::unique_ptr<InstanceDrag> beginDragOf(IQorinView& view, PixelPoint press, SO& instance) override
    {
        const bool isPlanogram = view.getApplication().getPlanogram();
        if (isPlanogram && !(instance.getObject() && isPlanoItem(*instance.getObject())))
            return nullptr;
        return makeInstanceDrag(view, press, TravelUnit::Exponents, instance,
                                isPlanogram ? resizeItem : resizeInstance);
    }
};

} // namespace

std::unique_ptr<Activity> makeItemTool() { return std::make_unique<ItemTool>(); }
std::unique_ptr<Activity> makeSizing() { return std::make_unique<SizingTool>(); }

} // namespace qorin
