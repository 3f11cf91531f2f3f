#include "tools/planogram_tools.h"

#include "plano/elements.h"
#include "plano/free_room.h"
#include "plano/shelf_geometry.h"
#include "plano/working_sets.h"
#include "tools/instance_move.h"
#include "tools/picture_of.h"
#include "tools/selection_box_tool.h"
#include "tools/under_pointer.h"
#include "workspace/i_qorin_view.h"
#include "workspace/visu_params_x.h"

namespace qorin {

namespace {

constexpr Vect3 X{1, 0, 0}, Y{0, 1, 0}, Z{0, 0, 1};

// Works on the parts of one role, one at a time.
class PartTool : public InstanceTool {
public:
    void update(IQorinView& view) override { takeCurrent(view); }

    // One on something else is over, too, and selects nothing.
    bool click(IQorinView& view, PixelPoint point) final
    {
        return InstanceTool::click(view, point) || pickUnder(view, point);
    }

    Cursor getCursor(IQorinView& view, PixelPoint point) const override
    {
        const std::optional<Pick> pick = pickUnder(view, point);
        return pick && findPart(pick->instance) ? Cursor::Hand : Cursor::Arrow;
    }

protected:
    explicit PartTool(ElementRole role) : role_(role) {}

private:
    // A part is more than its instance, which is all that would be copied.
    bool leavesCopies() const final { return false; }

    SO* select(IQorinView& view, PixelPoint point) final
    {
        return selectUnder(view, point) ? takeCurrent(view) : nullptr;
    }

    // A statement may have made something else the current one, too.
    SO* takeCurrent(IQorinView& view) const
    {
        VisuParamsX& camera = view.getVisuParams();
        SO* const part = findPart(camera.getCurrentSO());
        if (part != camera.getCurrentSO())
            camera.setCurrentSO(part);
        return part;
    }

    // Itself, or what it hangs on, directly or over others.
    SO* findPart(SO* instance) const
    {
        while (instance && !(instance->getObject() && isFor(*instance->getObject())))
            instance = instance->getHookParent();
        return instance;
    }

    bool isFor(const QorObject& object) const
    {
        const ElementEntry& part = object.getElement();
        return part.role == role_ && !part.isBuiltIn;
    }

    const ElementRole role_;
};

// The products stand on their shelves again in the end, or nothing has moved.
class PartDrag : public InstanceDrag {
protected:
    PartDrag(IQorinView& view, PixelPoint press, TravelUnit unit, SO& part)
        : InstanceDrag(view, press, unit, part, Room::InPlanogram)
    {
    }

private:
    bool settle(IQorinView& view, SO& part) final
    {
        // Behind the eye is where nobody has dropped it.
        if (!PictureOf(view, part.getBox().center()).isThere())
            return false;
        beforeSettling(part);
        return true;
    }
    virtual void beforeSettling(SO& /*part*/) {}
};

class ShelfDrag final : public PartDrag {
public:
    ShelfDrag(IQorinView& view, PixelPoint press, SO& shelf, const SeenMove& move)
        : PartDrag(view, press, TravelUnit::Pixels, shelf),
          move_(move)
    {
    }

private:
    void change(SO& shelf, const InstancePlace& start, Vect2 way) override
    {
        const Vect3 step{0, 0, freeWayOf(shelf).clamp(move_.stepFor(way).z)};
        shelf.setPosition(clampShelfZ(shelf, start.position + step));
    }

    SeenMove move_;
};

class ShelfTool final : public PartTool {
public:
    ShelfTool() : PartTool(ElementRole::Shelf) {}

private:
    std::unique_ptr<InstanceDrag> beginDragOf(IQorinView& view, PixelPoint press, SO& shelf) override
    {
        const auto move = SeenMove::along(view, press, shelf, Z);
        return move ? std::make_unique<ShelfDrag>(view, press, shelf, *move) : nullptr;
    }
};

enum class Place { InRow, Free };

// The other bays close up when one has left the row, and make room when one comes into it.
class BayDrag : public PartDrag {
protected:
    BayDrag(IQorinView& view, PixelPoint press, TravelUnit unit, SO& bay, Place place)
        : PartDrag(view, press, unit, bay),
          place_(place)
    {
    }

private:
    void beforeSettling(SO& bay) final
    {
        QorObject& object = *bay.getObject();
        if (standsFree(bay) == (place_ == Place::Free) || !hasChangedScene())
            return;
        object.setUserDataValue("free", place_ == Place::Free ? "1" : "0");
    }
    bool isFilmed() const final { return false; }

    const Place place_;
};

class BayMoveDrag final : public BayDrag {
public:
    BayMoveDrag(IQorinView& view, PixelPoint press, SO& bay, Place place, const SeenMove& move)
        : BayDrag(view, press, TravelUnit::Pixels, bay, place),
          move_(move)
    {
    }

private:
    // Seen from a low place, a few pixels below the horizon are a long way. Within a kilometre, products
    // still stand where they are put.
    void change(SO& bay, const InstancePlace& start, Vect2 way) override
    {
        constexpr Range Premises{-5e5f, 5e5f};
        bay.setPosition(clampEach(start.position + move_.stepFor(way), Premises));
    }

    SeenMove move_;
};

class BayTurnDrag final : public BayDrag {
public:
    BayTurnDrag(IQorinView& view, PixelPoint press, SO& bay)
        : BayDrag(view, press, TravelUnit::Radians, bay, Place::Free)
    {
    }

private:
    void change(SO& bay, const InstancePlace& start, Vect2 way) override
    {
        bay.setOrientation(start.orientation + Vect3{way.x, 0, 0});
    }
};

class BayMoveTool final : public PartTool {
public:
    explicit BayMoveTool(Place place) : PartTool(ElementRole::Bay), place_(place) {}

    // The menu matches the camera to a bay and the box while this tool is there.
    void update(IQorinView& view) override
    {
        PartTool::update(view);
        if (place_ == Place::InRow)
            showSelectionBox(view);
    }

private:
    std::unique_ptr<InstanceDrag> beginDragOf(IQorinView& view, PixelPoint press, SO& bay) override
    {
        const auto move = place_ == Place::InRow ? SeenMove::along(view, press, bay, Y)
                                                 : SeenMove::along(view, press, bay, X, Y);
        return move ? std::make_unique<BayMoveDrag>(view, press, bay, place_, *move) : nullptr;
    }

    const Place place_;
};

class BayTurnTool final : public PartTool {
public:
    BayTurnTool() : PartTool(ElementRole::Bay) {}

private:
    std::unique_ptr<InstanceDrag> beginDragOf(IQorinView& view, PixelPoint press, SO& bay) override
    {
        return std::make_unique<BayTurnDrag>(view, press, bay);
    }
};

} // namespace

std::unique_ptr<Activity> makeShelfMove() { return std::make_unique<ShelfTool>(); }
std::unique_ptr<Activity> makeBayMove() { return std::make_unique<BayMoveTool>(Place::InRow); }
std::unique_ptr<Activity> makeFreeBayMove() { return std::make_unique<BayMoveTool>(Place::Free); }
std::unique_ptr<Activity> makeBayTurn() { return std::make_unique<BayTurnTool>(); }

} // namespace qorin
