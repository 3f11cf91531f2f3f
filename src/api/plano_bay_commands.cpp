// The class "Plano": projects, bays, and how new bays are built.
#include "api/plano_values.h"
#include "api/viewed_items.h"
#include "files/incomplete_files.h"
#include "plano/append_project.h"
#include "plano/planogram_change.h"
#include "plano/working_sets.h"
#include "scene/background.h"
#include "scene/lighting.h"
#include "workspace/model_opening.h"
#include "workspace/undo.h"

namespace qorin {

namespace {

PlanoPrefs& prefsOf(Call& call) { return planogramOf(call).prefs; }

template <class Type, class T>
auto getPreference(const char* word, const Type& type, T V::*field)
{
    return getter(word, type, [field](Call& call) { return (*prefsOf(call)).*field; });
}

auto setLength(const char* usage, float V::*field)
{
    return setter(usage, [field](Call& call, std::string_view text) {
        prefsOf(call).set(field, lengthArgument(call, text));
    });
}

auto setFlag(const char* usage, bool V::*field)
{
    return setter(
        usage, [field](Call& call, std::string_view text) { prefsOf(call).set(field, flagArgument(text)); });
}

auto getColor(const char* word, Vect3 V::*field)
{
    return function(
        word, [field](Call& call) { return formatColor(Color24::fromFloats((*prefsOf(call)).*field)); });
}

auto pickColor(const char* word, Vect3 V::*field)
{
    return function(word, [field](Call& call) {
        const auto chosen = call.player.askForColor(Color24::fromFloats((*prefsOf(call)).*field));
        if (Planogram* const planogram = call.player.getPlanogram(); chosen && planogram)
            planogram->prefs.set(field, chosen->toFloats());
        return Str();
    });
}

Str makeProject(Call& call)
{
    auto universe = std::make_unique<QorUniverse>(call.player.resolvePath({}));
    universe->workLighting.setAmbientIntensity(0.5f);
    universe->workLighting.setSaturation(1.05f);
    QorDirLight& sun = universe->workLighting.addLight();
    sun.setSunDirection({6, 2, 4});
    sun.setIntensity(0.8f);
    universe->objects.add("scene").setFlag(QorObject::Pickable, true);
    universe->background.showColor({0.5f, 0.5f, 0.5f});
    call.player.setUniverse(std::move(universe));
    return {};
}

void initViewPoint(Call& call) { call.player.getView().runCommandByName("InitViewPt", IQorinView::Run); }

// The end of its text is missing.
bool hasLostItsBays(const QorUniverse& project, std::string_view text)
{
    const QorObject* const planogram = project.firstTopObject();
    return findLoss(text) == Loss::Damage && planogram && baysOf(*planogram).empty();
}

Str appendFromString(Call& call)
{
    const std::string_view text = restOfStatement(call);
    const auto added = readModelText(call.player, text);
    QorObject* const planogram = viewedHolder(call);
    if (!added || !planogram)
        return {};
    if (hasLostItsBays(*added, text)) {
        call.report("The project is damaged, and has lost its bays");
        return {};
    }
    auto before = takeSnapshot(call.player);
    if (appendProject(*planogram, *added)) {
        updatePlanogram(call.player, PlanogramUpdate::Anew);
        initViewPoint(call);
        pushUndo(call.player, std::move(before));
    }
    return {};
}

Str addBay(Call& call)
{
    if (QorObject* const planogram = viewedHolder(call))
        addBayToRow(call, *planogram, prefsOf(call).getBayDesign());
    return {};
}

const Planogram* otherPlanogram(Call& call)
{
    const std::optional<int> number = as::integer.parse(call);
    IQorinApplication* const player = number ? findPlayerByNumber(*number) : nullptr;
    return player ? player->getPlanogram() : nullptr;
}

// Unlike addBay, it lines up no bays, on purpose: those that are there stay where the host has them.
Str addBayOfOther(Call& call)
{
    QorObject* const planogram = viewedHolder(call);
    if (const Planogram* const other = otherPlanogram(call); other && planogram)
        changeWithUndo(call.player, [&] { makeBay(*planogram, other->prefs.getBayDesign()); });
    return {};
}

// No step of undo: it completes the change before it.
Str lineUp(Call& call)
{
    if (QorObject* const planogram = viewedHolder(call))
        PlanogramChange::lineUp(*planogram);
    return {};
}

float totalWidth(Call& call) { return prefsOf(call).getBayDesign().totalWidth() / Millimetres; }
float totalHeight(Call& call) { return prefsOf(call).getBayDesign().totalHeight() / Millimetres; }

} // namespace

void addBayToRow(Call& call, QorObject& planogram, const BayDesign& design, QorObject* model)
{
    changeWithUndo(call.player, [&] {
        PlanogramChange change(planogram);
        makeBay(planogram, design, model);
        change.settle();
        initViewPoint(call);
    });
}

std::vector<CommandWord> planoBayWords()
{
    using as::boolean, as::integer, as::planoLength;
    return commandsFor<Planogram>({
        function("DebugMsg", answerNothing),
        function("NewProject", makeProject, "An empty planogram in place of the scene that is there."),
        function("AppendProjectFromString model", appendFromString,
                 "Puts the bays of another planogram, in Base64, behind those of this one, and all else that "
                 "it has where it was there."),
        function("AddBay", addBay,
                 "Adds a bay that is built as the functions and properties here say, at the end of the row. "
                 "Others stay as they are. Where one stands free there, the new one comes behind it."),
        function(
            "AddBayExternalConfig player", addBayOfOther,
            "Adds a bay by the choices of another player, whom `Player GetUID` numbers. The camera stays."),
        function("GetExternalConfigVersion player",
                 [](Call& call) {
                     const Planogram* const other = otherPlanogram(call);
                     return other ? intToText(other->prefs.getVersion()) : Str();
                 }),
        function(
            "GetUserPrefsVersion", [](Call& call) { return intToText(prefsOf(call).getVersion()); },
            "Rises with each change of what GetUserPreferences answers."),
        function("EnforceConstraints", lineUp, "Puts the bays side by side."),
        getter("GetBayTotalWidth", planoLength, totalWidth),
        getter("GetBayTotalHeight", planoLength, totalHeight),
        getPreference("GetBayNumberOfShelves", integer, &V::nrOfShelves),
        getPreference("GetBayDistanceBetweenShelves", planoLength, &V::deltaShelfHeight),
        getColor("GetBayMainColor", &V::bayCol),
        getPreference("GetShelvesWidth", planoLength, &V::bayWidth),
        getPreference("GetShelvesDepth", planoLength, &V::bayDepth),
        getPreference("GetShelvesThickness", planoLength, &V::shelfHeight),
        getPreference("GetShelvesFrontMargin", planoLength, &V::productsFrontMargin),
        getColor("GetShelvesColor", &V::shelvesCol),
        getPreference("GetTransparentShelves", boolean, &V::transparentShelves),
        getPreference("GetBase", boolean, &V::base),
        getPreference("GetBackPanel", boolean, &V::backPanel),
        getPreference("GetLateralSides", boolean, &V::lateralSides),
        getPreference("GetShowcase", boolean, &V::showcase),
        setter("SetBayTotalWidth length",
               [](Call& call, std::string_view text) {
                   prefsOf(call).setBayTotalWidth(lengthArgument(call, text));
               }),
        setter("SetBayTotalHeight length",
               [](Call& call, std::string_view text) {
                   prefsOf(call).setBayTotalHeight(lengthArgument(call, text));
               }),
        setter(
            "SetBayNumberOfShelves integer",
            [](Call& call, std::string_view text) { prefsOf(call).set(&V::nrOfShelves, textToInt(text)); }),
        setLength("SetBayDistanceBetweenShelves length", &V::deltaShelfHeight),
        setLength("SetShelvesWidth length", &V::bayWidth),
        setLength("SetShelvesDepth length", &V::bayDepth),
        setLength("SetShelvesThickness length", &V::shelfHeight),
        setLength("SetShelvesFrontMargin length", &V::productsFrontMargin),
        setFlag("SetTransparentShelves 0 or 1", &V::transparentShelves),
        setFlag("SetBase 0 or 1", &V::base),
        setFlag("SetBackPanel 0 or 1", &V::backPanel),
        setFlag("SetLateralSides 0 or 1", &V::lateralSides),
        setFlag("SetShowcase 0 or 1", &V::showcase),
        pickColor("PickBayMainColor", &V::bayCol),
        pickColor("PickShelvesColor", &V::shelvesCol),
    });
}

} // namespace qorin
