// The classes "Tool" and "ToolsPreferences", and "UI", which is older than both.
#include "api/command_classes.h"
#include "api/commands.h"
#include "tools/tool_table.h"
#include "tools/view_input.h"
#include "workspace/i_qorin_view.h"
#include "workspace/player_settings.h"
#include "workspace/view_settings.h"

#include <algorithm>

namespace qorin {

namespace {

// A tool as an element that statements name.
struct Tool : Node {
    explicit Tool(const ToolEntry& tool) : Node(tool.name), entry(tool) {}
    const ToolEntry& entry;
};

const List<Tool>& getTools()
{
    static const List<Tool>& tools = [&]() -> const List<Tool>& {
        auto* const list = new List<Tool>; // for as long as the process lives, whatever goes first at its end
        for (const ToolEntry& tool : allTools())
            if (!tool.name.empty())
                list->addTail(std::make_unique<Tool>(tool));
        return *list;
    }();
    return tools;
}

ViewInput& inputOf(Call& call) { return call.player.getView().getInput(); }

Tool* currentTool(Call& call)
{
    const ToolEntry* const current = inputOf(call).getTool();
    for (Tool& tool : getTools())
        if (&tool.entry == current)
            return &tool;
    return nullptr;
}

void chooseTool(Call& call, Tool* tool)
{
    if (tool)
        inputOf(call).setActivity(tool->entry.id);
    else
        inputOf(call).releaseActivity();
}

Str selectByName(Call& call)
{
    Tool* const tool = getTools().findName(as::text.parse(call).value_or(""));
    if (tool)
        chooseTool(call, tool);
    return success(tool);
}

Str getChangeFlags(Call& call)
{
    if (const ToolEntry* const tool = inputOf(call).getTool())
        return intToText(tool->changes);
    call.reportNoCurrentElement();
    return {};
}

Str setAxis(Call& call)
{
    const std::optional<int> axis = as::axis.parse(call);
    if (axis)
        inputOf(call).setAxis(*axis);
    return success(axis.has_value());
}

const as::Choice<OrbitMode> orbitModes = {
    {"ObjectCenter", OrbitMode::ObjectCenter}, {"Pick", OrbitMode::Pick}, {"Position", OrbitMode::Position}};

const as::Choice<DragDropMode> dragDropModes = {
    {"Hooks", DragDropMode::Hooks}, {"Auto", DragDropMode::Auto}, {"Versatile", DragDropMode::Versatile}};

constexpr Range SnapDistances{0, 1e12f};
constexpr Range OrbitCenters{-1e13f, 1e13f}; // each coordinate
constexpr Range WalkLengths{0, 1e12f};
constexpr Range NaturalMoveDistances{1e-9f, 1e9f};

void setMaxWalkSpeed(PlayerSettings& settings, float speed)
{
    settings.maxWalkSpeed = WalkLengths.clamp(speed);
}

void setSnapDistance(PlayerSettings& settings, float distance)
{
    settings.snapDistance = SnapDistances.clamp(distance);
}

void setWalkDistanceToGround(PlayerSettings& settings, float height)
{
    settings.walkDistanceToGround = WalkLengths.clamp(height);
}

void setNaturalMoveRange(PlayerSettings& settings, Vect2 range)
{
    const float near = NaturalMoveDistances.clamp(range.x);
    settings.naturalMoveRange = {near, std::max(near, NaturalMoveDistances.clamp(range.y))};
}

// The functions of the class "UI".

// The planner's tools have no other names than these.
void reportUnlessPlanners(Call& call, const ToolEntry* tool)
{
    if (!tool || !tool->name.empty())
        call.reportDeprecatedFunction();
}

Str getActivity(Call& call)
{
    const ToolEntry* const tool = inputOf(call).getTool();
    reportUnlessPlanners(call, tool);
    return tool ? Str(tool->formerName) : Str();
}

Str setActivity(Call& call)
{
    const std::string_view name = restOfStatement(call);
    for (const ToolEntry& tool : allTools()) {
        if (name.empty() || tool.formerName != name)
            continue;
        reportUnlessPlanners(call, &tool);
        inputOf(call).setActivity(tool.id);
        return {};
    }
    if (!name.empty())
        call.explain("No tool has this name");
    call.reportDeprecatedFunction();
    return {};
}

// By its word or its number. Others change nothing.
auto setStyle(std::string_view shown, bool& (*style)(ViewSettings&))
{
    return [=](Call& call, PlayerSettings&) {
        const std::string_view word = restOfStatement(call);
        if (word == shown || word == "1")
            style(call.player.getView().getSettings()) = true;
        else if (word == "None" || word == "0")
            style(call.player.getView().getSettings()) = false;
    };
}

template <class Type, class Value>
auto formerSetter(const char* usage, const Type& type, void (*set)(PlayerSettings&, Value))
{
    return deprecatedSetter(usage, [set, type = &type](Call& call, PlayerSettings& settings) {
        if (const auto value = type->parse(call))
            set(settings, *value);
    });
}

Str setWaitCursor(Call& call)
{
    call.player.showBusy(textToInt(restOfStatement(call)) == 1);
    return {};
}

} // namespace

const CommandClass& toolCommands()
{
    static const CommandClass commands =
        ClassCommands<Tool>(
            "Tool[index]", selectByPosition,
            {
                elementFunction(
                    "GetName", "", [](Call&, Tool& tool) { return tool.getName(); },
                    "By the name you choose a tool: `Tool SetCurrent 'CameraOrbit'`."),
                function("GetChangeFlags", getChangeFlags,
                         "What the current tool changes, as a sum: 1 focal length, 2 clip distance, 4 and 8 "
                         "orientation and position of the camera, 16 its scale, 32, 64 and 128 orientation, "
                         "position and size of an instance, 256 the distance of the eyes."),
                function(
                    "GetAxis", [](Call& call) { return as::axis.format(inputOf(call).getAxis()); },
                    "Which of its own axes an instance is moved along or turned about by "
                    "InstanceMoveSingleAxis and InstanceRotateSingleAxis: X, Y or Z."),
                function("SetAxis axis", setAxis,
                         "Chooses it, as the user does by a click on the axis while `View AxesStyle` is "
                         "Reference."),
                deprecated(function("Select 'name'", selectByName)),
            })
            .withList([](Call&) -> const ListBase& { return getTools(); }, currentTool, chooseTool);
    return commands;
}

const CommandClass& toolsPreferencesCommands()
{
    using S = PlayerSettings;
    static const CommandClass commands = ClassCommands<PlayerSettings>(
        "ToolsPreferences", [](Call& call) { return &call.player.getSettings(); },
        {
            property(
                "AssignMaterialAutoOrientation", as::boolean, &S::assignMaterialAutoOrientation,
                "Whether the textures of a material that is dropped on an instance lie along the surface "
                "there. 0 fits them to the size of the object."),
            property("AssignMaterialGlobalReference", as::boolean, &S::assignMaterialGlobalReference,
                     "Whether the textures of a material that is dropped on an instance keep their place in "
                     "the scene when that moves. AssignMaterialAutoOrientation then means nothing."),
            property(
                "DragDropDefaultPosition", as::boolean, &S::dragDropDefaultPosition,
                "Puts what is dropped right at the hook that it hangs on. With 0 it stays where the pointer "
                "is."),
            property(
                "DragDropMode", dragDropModes, &S::dragDropMode,
                "Where objects and instances may be dropped: on fitting hooks only; also anywhere else when "
                "they have no child hooks; or anywhere, on a hook where there is one."),
            property(
                "Experiencing", as::boolean, &S::experiencing,
                "Whether the scene runs its scripts, at clicks and when it is opened. 0 also lets the user "
                "select what is not `Selectable`."),
            property("DebugExperiencing", as::boolean, &S::debugExperiencing,
                     "1 lets tooltips also show the scripts that the mouse would run under the pointer."),
            property(
                "MaxWalkSpeed", as::real, &S::maxWalkSpeed, setMaxWalkSpeed,
                "How far the tools CameraWalk and CameraFreeWalk go in a millisecond at most. 0 suits the "
                "size of the scene."),
            property("NaturalMoveFBRange", as::vector2, &S::naturalMoveRange, setNaturalMoveRange,
                     "How near the tool CameraNaturalMove comes to its target, and how far it goes back."),
            property(
                "OrbitCenter", as::vector3, &S::orbitCenter,
                [](S& settings, const Vect3& point) {
                    settings.orbitCenter = clampEach(point, OrbitCenters);
                },
                "The point that the tool CameraOrbit turns around while OrbitMode is Position."),
            property("OrbitMode", orbitModes, &S::orbitMode,
                     "What the tool CameraOrbit turns around: the middle of the scene, what the user presses "
                     "on, or the point `OrbitCenter`."),
            property("PanoramaFixedsize", as::boolean, &S::panoramaFixedSize,
                     "1 makes panoramas as large as `PanoramaSize` says. Else their size suits the window. "
                     "See `UsePanoramas`."),
            property("PanoramaMaxQuality", as::boolean, &S::panoramaMaxQuality,
                     "1 smooths panoramas as well as can be, which takes longer."),
            property(
                "PanoramaSize", as::integer, &S::panoramaSize,
                [](S& settings, int pixels) { settings.panoramaSize = std::clamp(pixels, 100, 4000); },
                "How many pixels each of the six sides of a panorama is wide and high."),
            property("SnapDistance", as::real, &S::snapDistance, setSnapDistance,
                     "How far an instance goes by itself for one of its hot spots to meet another one. In a "
                     "planogram, no farther than 10."),
            property("SnapDragDrop", as::boolean, &S::snapDragDrop,
                     "Whether an instance snaps to its neighbours when it is dropped."),
            property("SnapMoves", as::boolean, &S::snapMoves,
                     "Whether an instance snaps to its neighbours while a tool moves it."),
            property("UsePanoramas", as::boolean, &S::usesPanoramas,
                     "1 lets a tool that turns the camera where it is, as CameraLookAt does, draw all around "
                     "it once, and then turn without waiting. It takes a colour behind the scene, and "
                     "perspective."),
            property(
                "WalkDistanceToGround", as::real, &S::walkDistanceToGround, setWalkDistanceToGround,
                "How high above the ground the tool CameraWalk keeps the camera. 0 suits the size of the "
                "scene."),
        });
    return commands;
}

const CommandClass& uiCommands()
{
    static const CommandClass commands = ClassCommands<PlayerSettings>(
        "UI", [](Call& call) { return &call.player.getSettings(); },
        {
            function("GetActivity", getActivity, "The tool of a planner that is chosen."),
            function("SetActivity name", setActivity, "Chooses a tool of a planner. All others: `Tool`."),
            deprecatedSetter(
                "SetAxesStyle style",
                setStyle("Reference", [](ViewSettings& view) -> bool& { return view.symbols.axes; })),
            deprecatedSetter(
                "SetSelectionStyle style",
                setStyle("Highlight", [](ViewSettings& view) -> bool& { return view.highlightsCurrent; })),
            formerSetter("SetMaxWalkSpeed real", as::real, setMaxWalkSpeed),
            formerSetter("SetSnapDistance real", as::real, setSnapDistance),
            formerSetter("SetWalkDistanceToGround real", as::real, setWalkDistanceToGround),
            formerSetter("SetNaturalMoveFBRange real,real", as::vector2, setNaturalMoveRange),
            function("SetWaitCursor 0 or 1", setWaitCursor,
                     "1 shows the user that your program is busy, until it says 0."),
        });
    return commands;
}

} // namespace qorin
