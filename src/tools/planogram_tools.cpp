#include "tools/planogram_tools.h"

#include "objects/qor_object.h"
#include "plano/bays.h"
#include "plano/elements.h"
#include "plano/item_places.h"
#include "plano/mounting.h"
#include "plano/seating.h"
#include "plano/shelf_geometry.h"
#include "player/i_qorin_application.h"
#include "scene/qor_universe.h"
#include "tools/instance_move.h"
#include "tools/snap_current_so.h"
#include "tools/under_pointer.h"
#include "view/i_qorin_view.h"
#include "view/view_settings.h"
#include "view/visu_params_x.h"

namespace qorin {

namespace {

constexpr Vect3 None, X{1, 0, 0}, Y{0, 1, 0}, Z{0, 0, 1};

bool isItem(const SO* instance)
{
    const QorObject* const object = instance ? instance->getObject() : nullptr;
    return object && (hasType(*object, "ProductColumn") || hasType(*object, "TesterStub") ||
                      hasType(*object, "ToolStub") || hasType(*object, "tool"));
}

// What an instance belongs to: itself, or what it hangs on, directly or over others.
template <class IsWanted>
SO* findHolder(SO* instance, IsWanted isWanted)
{
    while (instance && !(instance->getObject() && isWanted(*instance->getObject())))
        instance = instance->getHookParent();
    return instance;
}

SO* findShelf(SO* instance)
{
    return findHolder(instance, [](const QorObject& object) { return hasType(object, "shelf"); });
}

SO* findBay(SO* instance)
{
    return findHolder(instance, [](const QorObject& object) { return hasType(object, "BayBack"); });
}

// The items in the user's hand, the current one first.
std::vector<NodeWatch<SO>> takeSelected(SO& current)
{
    std::vector<NodeWatch<SO>> items{NodeWatch<SO>(&current)};
    for (SO& instance : current.getHolder().getSOs())
        if (instance.isSelected() && &instance != &current && isItem(&instance))
            items.emplace_back(&instance);
    return items;
}

class ItemDrag final : public TravelDrag {
public:
    ItemDrag(IQorinView& view, PixelPoint press, SO& current, const SeenMove& move)
        : TravelDrag(view, press, TravelUnit::Pixels),
          before_(view.getApplication().takeSnapshot()),
          planogram_(&current.getHolder()),
          places_(current.getHolder()),
          items_(takeSelected(current)),
          move_(move)
    {
        for (const SO* const item : items_)
            starts_.push_back(item->getAbsolutePosition());
        if (inputDevices().isKeyDown(key::Control))
            leaveCopies();
    }

private:
    // Every step begins with the planogram as it was, so that those who gave way come back.
    void travel(IQorinView& view, Vect2& way) override
    {
        if (!planogram_)
            return;
        places_.putBack();
        const Vect3 step = move_.stepFor(way);
        for (std::size_t i = 0; i < items_.size(); ++i) {
            if (!items_[i])
                continue;
            items_[i]->detachFromParent();
            items_[i]->setPosition(starts_[i] + step);
        }
        if (view.getSettings().antiCollision && copies_.empty() && step != Vect3())
            for (SO* const item : items_)
                if (item)
                    seatOnShelf(*planogram_, *item, Seating::KeepItem);
    }

    bool drop(IQorinView& view) override
    {
        for (SO* const item : items_)
            if (item && !hookToNearest(*item))
                return false;
        for (SO* const item : items_)
            if (item && !seatOnShelf(*planogram_, *item, Seating::MoveItem))
                return false;
        if (view.getVisuParams().getCurrentSO() == items_.front().get())
            snapCurrentSO(view);
        view.getApplication().pushUndo(std::move(before_));
        return true;
    }

    void putBack(IQorinView&) override
    {
        for (SO* const copy : copies_)
            if (copy)
                destroySOTree(*copy);
        places_.putBack();
    }

    // Columns of their own, which can be filled and turned apart from these.
    void leaveCopies()
    {
        UniList<QorObject>& objects = planogram_->getUniverse()->objects;
        for (SO* const item : items_) {
            const QorObject& column = *item->getObject();
            SO& copy = *planogram_->createSO(&objects.add(objects.makeUniqueName(column.getName()), &column));
            copy.setPosition(item->getAbsolutePosition());
            copies_.emplace_back(&copy);
        }
    }

    std::shared_ptr<QorUniMemento> before_;
    const NodeWatch<QorObject> planogram_;
    const ItemPlaces places_;
    const std::vector<NodeWatch<SO>> items_;
    const SeenMove move_;
    std::vector<Vect3> starts_;
    std::vector<NodeWatch<SO>> copies_;
};

class ItemTool final : public Activity {
public:
    bool takesClicks() const override { return true; }

    bool click(IQorinView& view, PixelPoint point) override
    {
        const std::optional<Pick> pick = pickUnder(view, point);
        if (pick && isItem(pick->instance))
            return selectUnder(view, point, {.several = true});
        view.getVisuParams().setCurrentSO(nullptr, VisuParamsX::ClearSelection);
        return false;
    }

    std::unique_ptr<Drag> beginDrag(IQorinView& view, PixelPoint press) override
    {
        const std::optional<Pick> pick = pickUnder(view, press);
        SO* const item = pick && isItem(pick->instance)
                             ? selectUnder(view, press, {.several = true, .keepGroup = true})
                             : nullptr;
        const auto move = item && !item->isFrozen() ? SeenMove::inScene(view, *item, Y, Z) : std::nullopt;
        return move ? std::make_unique<ItemDrag>(view, press, *item, *move) : nullptr;
    }
};

// Shelves and bays: one at a time, whatever of them was pressed.
struct PartKind {
    SO* (*find)(SO* instance);
    Vect3 firstAxis, secondAxis;
    Vect3 (*limit)(const SO& part, const Vect3& position);
    void (*finish)(SO& part);
};

class PartDrag final : public InstanceDrag {
public:
    PartDrag(IQorinView& view, PixelPoint press, SO& part, const PartKind& kind, const SeenMove& move)
        : InstanceDrag(view, press, TravelUnit::Pixels, part),
          kind_(kind),
          move_(move)
    {
    }

private:
    void change(SO& part, const InstancePlace& start, Vect2 way) override
    {
        const Vect3 position = start.position + move_.stepFor(way);
        part.setPosition(kind_.limit ? kind_.limit(part, position) : position);
    }
    void finish(SO& part) override
    {
        if (kind_.finish)
            kind_.finish(part);
    }

    const PartKind& kind_;
    const SeenMove move_;
};

class BayTurn final : public InstanceDrag {
public:
    BayTurn(IQorinView& view, PixelPoint press, SO& bay, const PartKind& kind)
        : InstanceDrag(view, press, TravelUnit::Radians, bay),
          kind_(kind)
    {
    }

private:
    void change(SO& bay, const InstancePlace& start, Vect2 way) override
    {
        bay.setOrientation(start.orientation + Vect3{way.x, 0, 0});
    }
    void finish(SO& bay) override { kind_.finish(bay); }

    const PartKind& kind_;
};

class PartTool final : public InstanceTool {
public:
    explicit PartTool(const PartKind& kind) : kind_(kind) {}

    void update(IQorinView& view) override { takeCurrent(view); }

private:
    SO* select(IQorinView& view, PixelPoint point) override
    {
        return selectUnder(view, point) ? takeCurrent(view) : nullptr;
    }

    // A statement may have made something else the current one, too.
    SO* takeCurrent(IQorinView& view) const
    {
        VisuParamsX& camera = view.getVisuParams();
        SO* const part = kind_.find(camera.getCurrentSO());
        if (part != camera.getCurrentSO())
            camera.setCurrentSO(part);
        return part;
    }

    std::unique_ptr<InstanceDrag> beginDragOf(IQorinView& view, PixelPoint press, SO& part) override
    {
        if (kind_.firstAxis == Vect3())
            return std::make_unique<BayTurn>(view, press, part, kind_);
        const auto move = SeenMove::along(view, part, kind_.firstAxis, kind_.secondAxis);
        return move ? std::make_unique<PartDrag>(view, press, part, kind_, *move) : nullptr;
    }

    const PartKind& kind_;
};

template <bool isFree>
void finishBay(SO& bay)
{
    if (!bay.getObject()->getUserData().empty())
        bay.getObject()->setUserDataValue("free", isFree ? "1" : "0");
    lineUpBays(bay.getHolder());
}

constexpr PartKind Shelf{findShelf, Z, None, clampShelfZ, nullptr},
    Bay{findBay, Y, None, nullptr, finishBay<false>}, FreeBay{findBay, X, Y, nullptr, finishBay<true>},
    TurnedBay{findBay, None, None, nullptr, finishBay<true>};

} // namespace

std::unique_ptr<Activity> makeItemDrag() { return std::make_unique<ItemTool>(); }
std::unique_ptr<Activity> makeShelfMove() { return std::make_unique<PartTool>(Shelf); }
std::unique_ptr<Activity> makeBayMove() { return std::make_unique<PartTool>(Bay); }
std::unique_ptr<Activity> makeFreeBayMove() { return std::make_unique<PartTool>(FreeBay); }
std::unique_ptr<Activity> makeBayTurn() { return std::make_unique<PartTool>(TurnedBay); }

} // namespace qorin
