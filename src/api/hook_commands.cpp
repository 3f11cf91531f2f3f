// The classes "ParentHook", "ChildHook", "HotSpot" and "HotSegment": the points of the object that the view
// shows.
#include "api/command_classes.h"
#include "api/commands.h"
#include "api/viewed_items.h"

namespace qorin {

namespace {

// What the four classes differ in, apart from their properties.
template <class Point>
struct Points {
    ItemsOfObject<Point> items;
    NodeWatch<Point> VisuParamsX::*current;
    Point& (QorObject::*add)(const Point* model);
};

// An instance that hangs by a hook keeps it from being deleted. Nothing uses hot spots and hot segments.
bool isFree(const ObjectPoint& point) { return !point.latestUser(); }

void deletePoint(Call&, ObjectPoint& point) { point.getObject().removePoint(point); }

std::vector<CommandWord> commonCommands()
{
    return commandsFor<ObjectPoint>({
        nameProperty(),
        property("Class", as::integer, &ObjectPoint::getClass, &ObjectPoint::setClass,
                 "Only points of one class fit each other."),
        deletion(isFree, deletePoint, "Delete", "Deletes it. Only a hook by which an instance hangs stays."),
    });
}

template <class Point>
CommandClass pointClass(std::string_view word, const Points<Point>& points,
                        CommandsFor<std::type_identity_t<Point>> commands)
{
    const auto current = [of = points.current](Call& call) -> NodeWatch<Point>& { return shownIn(call).*of; };
    const auto add = [add = points.add](Call& call, const Point* model) {
        const Point& point = (viewedObject(call)->*add)(model);
        return formatElement(&point, call.list->getAll(call));
    };
    return ClassCommands<Point>(
               Str(word) + "[element]",
               [current, items = points.items](Call& call) {
                   return selectItem(call, items, current(call).get());
               },
               {
                   elementFunction(
                       "Copy", "null", [add](Call& call, const Point& point) { return add(call, &point); },
                       "The copy has no name."),
                   function(
                       "New", [add](Call& call) { return add(call, nullptr); },
                       "Adds one to the object that the view shows."),
               },
               joined(commonCommands(), commandsFor(commands)))
        .withList(
            [items = points.items](Call& call) -> const ListBase& { return (viewedObject(call)->*items)(); },
            [current](Call& call) { return current(call).get(); },
            [current](Call& call, Point* point) { current(call) = point; })
        .onlyWhen(showsObject);
}

} // namespace

const CommandClass& parentHookCommands()
{
    using Hook = ParentHookReference;
    static const CommandClass commands = pointClass<Hook>(
        "ParentHook",
        {&QorObject::getParentHooks, &VisuParamsX::currentParentHook, &QorObject::newParentHook},
        {
            property("Orientation", as::degrees3, &Hook::getOrientation, &Hook::setOrientation,
                     "What hangs here is turned as the hook is."),
            property("Position", as::vector3, &Hook::getPosition, &Hook::setPosition,
                     "The point of the object that others hang on."),
        });
    return commands;
}

const CommandClass& childHookCommands()
{
    using Hook = ChildHookReference;
    static const CommandClass commands = pointClass<Hook>(
        "ChildHook", {&QorObject::getChildHooks, &VisuParamsX::currentChildHook, &QorObject::newChildHook},
        {
            property("Orientation", as::degrees3, &Hook::getOrientation, &Hook::setOrientation,
                     "Its axes come to lie along those of the parent hook."),
            property("Position", as::vector3, &Hook::getPosition, &Hook::setPosition,
                     "The point of the object that comes to lie on the parent hook."),
            property("XMoves", as::boolean, &Hook::getXMoves, &Hook::setXMoves,
                     "Whether the x of an instance's position shifts it along the parent hook; otherwise it "
                     "counts as 0."),
            property("YMoves", as::boolean, &Hook::getYMoves, &Hook::setYMoves,
                     "Whether the y of an instance's position shifts it along the parent hook; otherwise it "
                     "counts as 0."),
        });
    return commands;
}

const CommandClass& hotSpotCommands()
{
    static const CommandClass commands = pointClass<HotSpot>(
        "HotSpot", {&QorObject::getHotSpots, &VisuParamsX::currentHotSpot, &QorObject::newHotSpot},
        {
            property("Position", as::vector3, &HotSpot::getPosition, &HotSpot::setPosition,
                     "The point of the object that is to meet a spot or a segment of another one."),
        });
    return commands;
}

const CommandClass& hotSegmentCommands()
{
    static const CommandClass commands = pointClass<HotSegment>(
        "HotSegment",
        {&QorObject::getHotSegments, &VisuParamsX::currentHotSegment, &QorObject::newHotSegment},
        {
            property("End", as::vector3, &HotSegment::getEnd, &HotSegment::setEnd,
                     "The line from Start to End is where hot spots of other objects may lie."),
            property("Start", as::vector3, &HotSegment::getStart, &HotSegment::setStart,
                     "Where the line begins on which hot spots of other objects may lie."),
        });
    return commands;
}

} // namespace qorin
