// The classes "ParentHook", "ChildHook", "HotSpot" and "HotSegment": the points of the object that the view
// shows.
#include "api/command_classes.h"
#include "api/list_commands.h"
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
bool deletePoint(Call& call, ObjectPoint& point)
{
    const bool isFree = !point.latestUser();
    if (isFree && !call.isInquiryOnly())
        point.getObject().removePoint(point);
    return isFree;
}

template <class Point>
ClassCommands<Point> pointClass(std::string_view word, const Points<Point>& points,
                                std::type_identity_t<std::vector<Command<Point>>> commands)
{
    const auto current = [=](Call& call) -> NodeWatch<Point>& { return shownIn(call).*points.current; };
    const auto all = [=](Call& call) -> const List<Point>& { return (viewedObject(call)->*points.items)(); };
    const auto add = [=](Call& call, const Point* model) {
        const Point& point = (viewedObject(call)->*points.add)(model);
        return formatElement(&point, all(call));
    };
    commands.insert(commands.begin(), property("Class", as::integer, &Point::getClass, &Point::setClass));
    commands.insert(commands.begin(), property("Name", as::text, &Point::getName, &Point::setName));
    commands.push_back(
        elementFunction("Copy", "null", [=](Call& call, const Point& point) { return add(call, &point); }));
    commands.push_back(deletion(deletePoint));
    commands.push_back(function("New", [=](Call& call) { return add(call, nullptr); }));
    return ClassCommands<Point>(
               Str(word) + "[element]",
               [=](Call& call) { return selectItem(call, points.items, current(call).get()); },
               std::move(commands),
               listFunctions<Point>(
                   all, [=](Call& call) { return current(call).get(); },
                   [=](Call& call, Point* point) { current(call) = point; }))
        .onlyWhen(viewedObject);
}

} // namespace

const CommandClass& parentHookCommands()
{
    using Hook = ParentHookReference;
    static const auto commands = pointClass<Hook>(
        "ParentHook",
        {&QorObject::getParentHooks, &VisuParamsX::currentParentHook, &QorObject::newParentHook},
        {
            property("Orientation", as::degrees3, &Hook::getOrientation, &Hook::setOrientation),
            property("Position", as::vector3, &Hook::getPosition, &Hook::setPosition),
        });
    return commands;
}

const CommandClass& childHookCommands()
{
    using Hook = ChildHookReference;
    static const auto commands = pointClass<Hook>(
        "ChildHook", {&QorObject::getChildHooks, &VisuParamsX::currentChildHook, &QorObject::newChildHook},
        {
            property("Orientation", as::degrees3, &Hook::getOrientation, &Hook::setOrientation),
            property("Position", as::vector3, &Hook::getPosition, &Hook::setPosition),
            property("XMoves", as::boolean, &Hook::getXMoves, &Hook::setXMoves),
            property("YMoves", as::boolean, &Hook::getYMoves, &Hook::setYMoves),
        });
    return commands;
}

const CommandClass& hotSpotCommands()
{
    static const auto commands = pointClass<HotSpot>(
        "HotSpot", {&QorObject::getHotSpots, &VisuParamsX::currentHotSpot, &QorObject::newHotSpot},
        {
            property("Position", as::vector3, &HotSpot::getPosition, &HotSpot::setPosition),
        });
    return commands;
}

const CommandClass& hotSegmentCommands()
{
    static const auto commands = pointClass<HotSegment>(
        "HotSegment",
        {&QorObject::getHotSegments, &VisuParamsX::currentHotSegment, &QorObject::newHotSegment},
        {
            property("End", as::vector3, &HotSegment::getEnd, &HotSegment::setEnd),
            property("Start", as::vector3, &HotSegment::getStart, &HotSegment::setStart),
        });
    return commands;
}

} // namespace qorin
