// The class "Player".
#include "api/command_classes.h"
#include "api/node_commands.h"
#include "player/version.h"
#include "view/i_qorin_view.h"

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

void setRefreshDisplay(IQorinApplication& player, bool refresh)
{
    player.getSettings().refreshDisplay = refresh;
    player.getView().setRenderingEnabled(refresh);
}

// A switch among the settings that nobody has to be told of.
auto setting(std::string_view word, bool PlayerSettings::*value)
{
    return property(
        word, as::boolean, [value](IQorinApplication& player) { return player.getSettings().*value; },
        [value](IQorinApplication& player, bool on) { player.getSettings().*value = on; });
}

Str getNumber(Call& call)
{
    if (restOfStatement(call).empty())
        return intToText(call.player.getNumber());
    call.reportTooManyArguments();
    return {};
}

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
    call.player.setUndoEnabled(textToInt(restOfStatement(call)) != 0);
    return {};
}

Str setPlanoEnabled(Call& call)
{
    call.player.setPlanoEnabled(textToInt(restOfStatement(call)) > 0);
    return {};
}

// A switch of the view that takes "0" and "1", and ignores all else.
auto deprecatedSwitch(std::string_view word, void (IQorinView::*set)(bool))
{
    return function(word, [set](Call& call) {
        call.reportDeprecatedFunction();
        const std::string_view on = restOfStatement(call);
        if (on == "0" || on == "1")
            (call.player.getView().*set)(on == "1");
        return Str();
    });
}

Str setRefreshPeriodByNumber(Call& call)
{
    call.reportDeprecatedFunction();
    setRefreshPeriod(call.player, textToInt(restOfStatement(call)));
    return {};
}

} // namespace

const CommandClass& playerCommands()
{
    static const ClassCommands<IQorinApplication> commands = {
        "Player",
        [](Call& call) { return &call.player; },
        {
            property(
                "Name", as::text, [](IQorinApplication& player) { return player.getSettings().name; },
                setName),
            property("RefreshPeriod", as::integer, refreshPeriod, setRefreshPeriod),
            property(
                "Visible", as::boolean,
                [](IQorinApplication& player) { return player.getSettings().visible; }, setVisible),
            property(
                "RefreshDisplay", as::boolean,
                [](IQorinApplication& player) { return player.getSettings().refreshDisplay; },
                setRefreshDisplay),
            setting("ContextMenu", &PlayerSettings::contextMenu),
            setting("InquiryOnly", &PlayerSettings::inquiryOnly),
            function("GetCount", [](Call&) { return intToText(countPlayers()); }),
            function("GetUID", getNumber),
            function("GetVersion", getVersion),
            function("GetPerformance", getPerformance),
            function("ClearPerformance", clearPerformance),
            function("SetFocus", setFocus),
            function("Tell", tell),
            function("SetUndoEnabled", setUndoEnabled),
            function("SetPlanoEnabled", setPlanoEnabled),
            deprecatedSwitch("SetFullScreen", &IQorinView::setFullScreen),
            function("SetRefreshPeriod", setRefreshPeriodByNumber),
            deprecatedSwitch("SetUsePanoramas", &IQorinView::setUsePanoramas),
        },
    };
    return commands;
}

} // namespace qorin
