#include "plano/planogram.h"

#include "os/files.h"
#include "plano/host_database.h"
#include "platform/message_box.h"
#include "scene/qor_animation.h"
#include "scene/qor_universe.h"
#include "workspace/host_events.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/undo.h"
#include "workspace/view_settings.h"
#include "workspace/visu_params_x.h"

namespace qorin {

bool takeAdded(IQorinApplication& player, const SO& part)
{
    NodeWatch<SO>& added = player.getPlanogram()->added;
    const bool isAdded = added == &part && !part.getHookParent();
    if (isAdded)
        added = nullptr;
    return isAdded;
}

void removeAdded(IQorinApplication& player, SO& part)
{
    destroySOTree(part); // with an object that was copied for it
    dropStep(player, player.getPlanogram()->addedStep);
}

std::unique_ptr<Planogram> makePlanogram(const IQorinApplication& player)
{
    constexpr std::size_t LargestCatalogue = 1'000'000;
    auto planogram = std::make_unique<Planogram>();
    const auto tools = readWholeFile(player.resolvePath("planogram_tools.txt"), LargestCatalogue);
    planogram->tools = ToolCatalogue(tools.value_or(""));
    return planogram;
}

void updatePlanogram(IQorinApplication& player, PlanogramUpdate mode)
{
    if (!player.getPlanogram())
        return;
    if (const std::optional<Str> batch = player.getDatabase().commands.takeBatch())
        player.fireEvent(Str(host_event::ExecuteDBNonQueryCommandsUpdateMaster) + ' ' + *batch,
                         IQorinApplication::Queued);
    updateSchematicView(player, mode);
}

void tellPlanner(IQorinApplication& player, const Str& reason)
{
    player.showMessageBox({MessageBox::Warning, "Gondolux", reason});
}

void leaveClipEnd(IQorinApplication& player)
{
    const Planogram* const planogram = player.getPlanogram();
    if (!planogram || !planogram->isDeveloper)
        return;
    if (QorAnimation& animation = player.getUniverse()->animation; animation.getCurrentFrame() == ClipEnd)
        animation.setRecording(false);
}

SchematicStyle chooseSchematicStyle(IQorinApplication& player)
{
    const ViewSettings& settings = player.getView().getSettings();
    const PlanoPrefs& prefs = player.getPlanogram()->prefs;
    return {.isOn = settings.isSchematic,
            .products = prefs->schematicViewStyle,
            .bays = prefs->schematicViewBaysStyle,
            .fontName = prefs->schematicViewFontName,
            .fontSize = prefs->schematicViewFontSize * 10 * settings.fontScale};
}

// Nobody has to save a scene because its labels are others now.
void updateSchematicView(IQorinApplication& player, PlanogramUpdate mode)
{
    IQorinView& view = player.getView();
    QorObject* const object = view.getVisuParams().getObject();
    if (!object)
        return;
    Planogram& planogram = *player.getPlanogram();
    QorUniverse& universe = *player.getUniverse();
    const ViewSettings& settings = view.getSettings();
    const PlanoPrefs& prefs = planogram.prefs;
    const auto look = [&] {
        return Planogram::Shown{universe.getChangeId(), prefs.getVersion(), settings.isSchematic,
                                settings.fontScale};
    };
    Planogram::Shown now = look();
    // With thousands of products this takes longer than a step of a drag may. Only the names of bays go
    // along.
    const bool hasBayNames = settings.isSchematic && prefs->schematicViewBaysStyle == SchematicStyle::Named;
    if (view.isDragging() && !hasBayNames)
        now.scene = planogram.shown.scene;
    if (mode == PlanogramUpdate::WhenChanged && now == planogram.shown)
        return;
    const QorUniverse::OnlyShown onlyShown;
    const SchematicStyle style = chooseSchematicStyle(player);
    const auto update = [&] { planogram.schematicView.update(*object, style); };
    const SchematicStyle* const last = planogram.schematicView.findStyle(*object);
    if (!last || *last == style || view.isDragging()) {
        update();
    } else {
        planogram.schematicView.update(*object, SchematicStyle(*last)); // goes back with the latest steps
        changeBesideSteps(player, update);
    }
    planogram.shown = look();
}

} // namespace qorin
