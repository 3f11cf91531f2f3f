// The class "Player".
#include "api/command_classes.h"
#include "api/node_commands.h"
#include "core/version.h"
#include "workspace/i_qorin_view.h"
#include "workspace/player_settings.h"
#include "workspace/undo.h"

#include <algorithm>

namespace qorin {

namespace {

// A colon separates a player from an element in the statements of others.
void setName(IQorinApplication& player, Str name)
{
    replaceChar(name, ':', '_');
    player.getSettings().name = std::move(name);
}

int refreshPeriod(IQorinApplication& player) { return static_cast<int>(player.getSettings().refreshPeriod); }

void setRefreshPeriod(IQorinApplication& player, int milliseconds)
{
    player.getSettings().refreshPeriod = static_cast<float>(std::clamp(milliseconds, 10, 10000));
}

void setVisible(IQorinApplication& player, bool visible)
{
    player.getSettings().visible = visible;
    player.getView().setVisible(visible);
}

// A switch among the settings that nobody has to be told of.
auto setting(const char* word, bool PlayerSettings::*value, const char* sentence = "")
{
    return property(
        word, as::boolean, [value](IQorinApplication& player) { return player.getSettings().*value; },
        [value](IQorinApplication& player, bool on) { player.getSettings().*value = on; }, sentence);
}

Str getNumber(Call& call) { return intToText(call.player.getNumber()); }

Str getVersion(Call& call)
{
    const Str part = parseEnumerator(call).value_or("Full");
    if (part == "Full")
        return intToText(MajorVersion) + '.' + intToText(MinorVersion);
    if (part == "High" || part == "Low")
        return intToText(part == "High" ? MajorVersion : MinorVersion);
    call.reportUnknownEnumerator(part);
    return {};
}

Str getPerformance(Call& call)
{
    const std::optional<Str> measure = parseEnumerator(call);
    if (measure == "AverageRenderingDelay")
        return floatToText(call.player.getView().getAverageRenderingDelay());
    if (measure == "AverageRefreshDelay")
        return floatToText(call.player.getAverageRefreshDelay());
    if (measure)
        call.reportUnknownEnumerator(*measure);
    return {};
}

Str clearPerformance(Call& call)
{
    const std::optional<Str> measure = parseEnumerator(call);
    if (measure == "AverageRenderingDelay")
        call.player.getView().clearRenderingDelays();
    else if (measure == "AverageRefreshDelay")
        call.player.clearRefreshDelays();
    else {
        if (measure)
            call.reportUnknownEnumerator(*measure);
        return "0";
    }
    return "1";
}

Str setFocus(Call& call)
{
    call.player.getView().setFocus();
    return "1";
}

// The host takes events of the database for genuine, so no statement may make one up.
Str tell(Call& call)
{
    const std::optional<Str> event = as::text.parse(call);
    if (!event)
        return "0";
    if (event->starts_with("ExecuteDB")) {
        call.report("Prohibited event", *event);
        return "0";
    }
    call.player.fireEvent(*event, IQorinApplication::Synchronous);
    return "1";
}

Str setUndoEnabled(Call& call)
{
    enableUndo(call.player, textToInt(restOfStatement(call)) != 0);
    return {};
}

Str setPlanoEnabled(Call& call)
{
    constexpr float PlannersWalkSpeed = 5; // whatever the size of the shop
    const bool isEnabled = textToInt(restOfStatement(call)) > 0;
    call.player.setPlanoEnabled(isEnabled);
    if (isEnabled)
        call.player.getSettings().maxWalkSpeed = PlannersWalkSpeed;
    return {};
}

// A switch of the view that takes "0" and "1", and ignores all else.
auto deprecatedSwitch(const char* usage, void (IQorinView::*change)(bool))
{
    return deprecatedSetter(usage, [change](Call& call, IQorinApplication& player) {
        const std::string_view on = restOfStatement(call);
        if (on == "0" || on == "1")
            (player.getView().*change)(on == "1");
    });
}

void setRefreshPeriodByNumber(Call& call, IQorinApplication& player)
{
    setRefreshPeriod(player, textToInt(restOfStatement(call)));
}

} // namespace

const CommandClass& playerCommands()
{
    static const CommandClass commands = ClassCommands<IQorinApplication>(
        "Player", [](Call& call) { return &call.player; },
        {
            property(
                "Name", as::text, [](IQorinApplication& player) { return player.getSettings().name; },
                setName,
                "By it other players of your program reach materials and pictures of this one, as in "
                "`Instance Material shop:'Oak'`."),
            property("RefreshPeriod", as::integer, refreshPeriod, setRefreshPeriod,
                     "Milliseconds from one event Refresh to the next. A program with many players rests "
                     "with 1000."),
            property(
                "Visible", as::boolean,
                [](IQorinApplication& player) { return player.getSettings().visible; }, setVisible,
                "0 leaves your window as it is without a player."),
            setting("RefreshDisplay", &PlayerSettings::refreshDisplay,
                    "0 keeps the picture as it is, for instance while you build a scene."),
            setting("ContextMenu", &PlayerSettings::contextMenu,
                    "Whether the right button opens a menu, for the full screen and a few other things."),
            setting(
                "InquiryOnly", &PlayerSettings::inquiryOnly,
                "While it is 1, what deletes, simplifies or drops something, `View RunCommand`, the "
                "functions of `Animation` and those for videos only answer whether they could. All others "
                "work."),
            function(
                "GetCount", [](Call&) { return intToText(countPlayers()); },
                "How many players your program has."),
            withoutArguments(
                "", function("GetUID", getNumber, "The first player of your program has 1, the next one 2.")),
            function("GetVersion Full or High or Low", getVersion,
                     "The version of the library: all of it, or what is before or behind the point."),
            function("GetPerformance AverageRenderingDelay or AverageRefreshDelay", getPerformance,
                     "Milliseconds that a picture takes the player, or the event Refresh takes you."),
            function("ClearPerformance AverageRenderingDelay or AverageRefreshDelay", clearPerformance,
                     "Begins that average anew."),
            function("SetFocus", setFocus, "Makes the keys go to the player, which tells you of them."),
            function("Tell 'event'", tell,
                     "Sends the text to your event callback. So a script can tell you something."),
            function("SetUndoEnabled 0 or 1", setUndoEnabled,
                     "Whether \"Model Undo\" can take changes back: those from now on, until another model "
                     "is opened."),
            function("SetPlanoEnabled 0 or 1", setPlanoEnabled,
                     "Brings the class Plano, and another menu of the right button. 1 also sets "
                     "`ToolsPreferences MaxWalkSpeed` to 5."),
            deprecatedSwitch("SetFullScreen 0 or 1", &IQorinView::setFullScreen),
            deprecatedSetter("SetRefreshPeriod milliseconds", setRefreshPeriodByNumber),
            deprecatedSwitch("SetUsePanoramas 0 or 1", &IQorinView::setUsePanoramas),
        });
    return commands;
}

} // namespace qorin
