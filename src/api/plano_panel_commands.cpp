// The class "Plano": what the host's panels keep in the player, and how a planogram is seen.
#include "api/plano_values.h"
#include "api/viewed_items.h"
#include "platform/message_box.h"
#include "workspace/view_settings.h"

namespace qorin {

namespace {

template <class Type, class T>
auto remember(const char* usage, const Type& type, T Planogram::*field, const char* sentence = "")
{
    return function(
        usage,
        [field, type = &type](Call& call) {
            if (const auto value = type->parse(call))
                planogramOf(call).*field = *value;
            return Str();
        },
        sentence);
}

void setTask(Call& call, int task)
{
    if (!planogramOf(call).hasProjects)
        planogramOf(call).task = task;
}

Str setUIParams(Call& call)
{
    Planogram& planogram = planogramOf(call);
    const std::optional<Str> text = as::text.parse(call);
    if (!text)
        return {};
    planogram.uiParams = *text;
    for (int& number : planogram.uiNumbers) {
        const bool isThere = !restOfStatement(call).empty() && expectComma(call);
        const std::optional<int> value = isThere ? as::integer.parse(call) : std::nullopt;
        if (!value)
            break;
        number = *value;
    }
    return {};
}

Str ask(Call& call)
{
    std::string_view question = restOfStatement(call);
    const bool canCancel = flagArgument(cutAt(question, ','));
    switch (call.player.showMessageBox(
        {canCancel ? MessageBox::YesNoCancel : MessageBox::YesNo, "Gondolux", Str(question)})) {
    case Answer::Yes:
        return "1";
    case Answer::Cancel:
        return "2";
    default:
        return "0";
    }
}

Str toggleSchematicView(Call& call)
{
    bool& isSchematic = call.player.getView().getSettings().isSchematic;
    isSchematic = !isSchematic;
    return {};
}

Str toggleOrthographicView(Call& call)
{
    VisuParamsX& camera = shownIn(call);
    camera.setPerspective(!camera.hasPerspective());
    return {};
}

Str setAntiCollision(Call& call)
{
    if (const std::optional<bool> on = as::boolean.parse(call))
        call.player.getView().getSettings().antiCollision = *on;
    return {};
}

} // namespace

std::vector<CommandWord> planoPanelWords()
{
    using P = Planogram;
    return commandsFor<Planogram>({
        remember("SetDBAdminEnabled 0 or 1", as::boolean, &P::isDBAdmin,
                 "Whether the menu of the right button has what changes the database."),
        remember("SetDevEnabled 0 or 1", as::boolean, &P::isDeveloper,
                 "Whether the menu of the right button has what is for the makers of planograms."),
        remember("SetProjectsMode 0 or 1", as::boolean, &P::hasProjects,
                 "While it is on, SetTask does nothing."),
        setter("SetSessionUsername text",
               [](Call& call, std::string_view text) { planogramOf(call).userName = text; }),
        function("GetTask", [](Call& call) { return intToText(planogramOf(call).task); }),
        function("SetTask integer",
                 [](Call& call) {
                     if (const std::optional<int> task = as::integer.parse(call))
                         setTask(call, *task);
                     return Str();
                 }),
        function("SetUIParams text,integer,integer", setUIParams),
        function("QuestionBox 0 or 1,question", ask,
                 "1 for yes, 0 for no, and 2 for cancel where the 1 in front offers it."),
        function("ToggleSchematicView", toggleSchematicView,
                 "Shows products as boxes with their names, or as they look."),
        function(
            "ToggleOrthographicView", toggleOrthographicView,
            "Shows the shelves without perspective, or with it. `Camera FitViewToScene` then shows all of "
            "them."),
        function("SetAntiCollision 0 or 1", setAntiCollision,
                 "Whether products give way while another one is still dragged."),
        function("Test", answerNothing),
    });
}

} // namespace qorin
