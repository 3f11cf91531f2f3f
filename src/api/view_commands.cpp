// The class "View".
#include "api/command_classes.h"
#include "api/commands.h"
#include "api/viewed_items.h"
#include "scene/qor_color.h"
#include "workspace/view_settings.h"

namespace qorin {

namespace {

const as::Choice<bool> axesStyles = {{"None", false}, {"Reference", true}};
const as::Choice<bool> selectionStyles = {{"None", false}, {"Highlight", true}};

std::optional<SelectionTint> parseTint(Call& call)
{
    const std::optional<Vect3> rgb = as::vector3.parse(call);
    const std::optional<float> amount =
        rgb && expectComma(call) ? as::real.parse(call) : std::optional<float>();
    if (!amount)
        return std::nullopt;
    const Vect3 color = dimmed(*rgb);
    return SelectionTint{{color.x, color.y, color.z}, *amount};
}

// Older hosts expect no more than the colour as an answer.
const ValueType<SelectionTint> tint = {
    "red,green,blue,amount", parseTint, [](const SelectionTint& value) {
        return as::vector3.format({value.color[0], value.color[1], value.color[2]});
    }};

// One of the settings as it is.
template <class Type, class Value>
auto setting(const char* word, const Type& type, Value ViewSettings::*value, const char* sentence)
{
    return property(
        word, type, [value](IQorinView& view) { return view.getSettings().*value; },
        [value](IQorinView& view, const Value& taken) { view.getSettings().*value = taken; }, sentence);
}

auto symbolSwitch(const char* word, const auto& type, bool ShownSymbols::*symbol, const char* sentence)
{
    return property(
        word, type, [symbol](IQorinView& view) { return view.getSettings().symbols.*symbol; },
        [symbol](IQorinView& view, bool on) { view.getSettings().symbols.*symbol = on; }, sentence);
}

Str runCommand(Call& call)
{
    const std::optional<Str> name = as::text.parse(call);
    const bool isKnown = name && runViewCommand(call, *name);
    if (name && !isKnown)
        call.report("Unknown command", *name);
    return success(isKnown);
}

} // namespace

const CommandClass& viewCommands()
{
    static const CommandClass commands = ClassCommands<IQorinView>(
        "View", [](Call& call) { return &call.player.getView(); },
        {
            symbolSwitch("AxesStyle", axesStyles, &ShownSymbols::axes,
                         "Reference shows where the axes of the scene point, or those of the current "
                         "instance: x is red, y green and z blue."),
            setting("LightsVisible", as::boolean, &ViewSettings::showsLights,
                    "1 shows the meshes of objects that are lights."),
            setting("SelectionStyle", selectionStyles, &ViewSettings::highlightsCurrent,
                    "Whether the current instance is highlighted while the user works on it. Selected ones "
                    "always are."),
            setting("SelectionTint", tint, &ViewSettings::highlight,
                    "The colour of what is highlighted, and how much of it there is, from 0 to 1. It answers "
                    "the colour alone."),
            symbolSwitch("ParentHooksVisible", as::boolean, &ShownSymbols::parentHooks,
                         "1 shows the points of the object in the window on which others can hang. Of all "
                         "such symbols, the current one of its kind is highlighted, and pictures of "
                         "`Snapshot` show them, too."),
            symbolSwitch(
                "ChildHooksVisible", as::boolean, &ShownSymbols::childHooks,
                "1 shows the points by which that object can hang on another one. They have feathers."),
            property("FullScreen", as::boolean, &IQorinView::isFullScreen, &IQorinView::setFullScreen,
                     "1 covers the whole screen, until the user presses Escape or goes to another window."),
            symbolSwitch("HotSpotsVisible", as::boolean, &ShownSymbols::hotSpots,
                         "1 shows the hot spots of that object, as balls."),
            symbolSwitch("HotSegmentsVisible", as::boolean, &ShownSymbols::hotSegments,
                         "1 shows the hot segments of that object, as bars."),
            function("RunCommand 'name'", runCommand,
                     "Does what users want of keys and menus: see [the commands](#commands-of-the-view)."),
        });
    return commands;
}

} // namespace qorin
