#include "player/planogram_menu.h"

#include "core/numbers.h"
#include "plano/alignment.h"
#include "plano/database_files.h"
#include "plano/perspective_match.h"
#include "plano/planogram.h"
#include "plano/selected_items.h"
#include "platform/input_devices.h"
#include "platform/message_box.h"
#include "player/context_menu.h"
#include "player/menu_builder.h"
#include "reports/assortment_analysis.h"
#include "reports/batch_export.h"
#include "reports/planogram_stats.h"
#include "reports/project_stats.h"
#include "reports/projects_report.h"
#include "tools/tool_table.h"
#include "tools/view_input.h"
#include "view/background_choice.h"
#include "view/planogram_clip.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/own_scene.h"
#include "workspace/player_settings.h"
#include "workspace/undo.h"
#include "workspace/view_settings.h"
#include "workspace/visu_params_x.h"

namespace qorin {

namespace {

// One of these is made for each menu, and has gone when the user chooses.
class PlanogramMenu {
public:
    PlanogramMenu(MenuBuilder& menu, IQorinApplication& player)
        : menu_(menu),
          player_(player),
          planogram_(*player.getPlanogram()),
          camera_(player.getView().getVisuParams()),
          hasScene_(camera_.getObject() && camera_.getObject()->getCounts().polygons > 0)
    {
    }

    void fill()
    {
        if (inputDevices().isKeyDown(key::Control)) {
            menu_.add(playerVersion() + buildText(), [] {});
            menu_.addLine();
        }
        addViewItems();
        menu_.addLine();
        menu_.addSubmenu("Task", [this] { addTasks(); }, {!planogram_.hasProjects});
        menu_.addSubmenu("Tool", [this] { addTools(); });
        menu_.addLine();
        addEditing();
        menu_.addLine();
        addCameraItems();
        menu_.addLine();
        addBackgroundItems();
        menu_.addLine();
        addArranging();
        menu_.addLine();
        addReports();
        if (planogram_.isDeveloper)
            addDeveloperItems();
    }

private:
    using Menu = MenuBuilder;

    void addCall(Str text, std::function<void(IQorinApplication&)> call, Menu::State state = {})
    {
        menu_.add(
            std::move(text), [&player = player_, call = std::move(call)] { call(player); }, state);
    }

    void addStatement(Str text, Str statement, Menu::State state = {})
    {
        addCall(
            std::move(text), [statement](auto& player) { player.runScript(statement); }, state);
    }

    // One that can be undone. `change` gets the object that the view shows, and answers whether it did
    // anything.
    void addChange(Str text, std::function<bool(QorObject&)> change, Menu::State state)
    {
        const auto run = [change = std::move(change)](IQorinApplication& player) {
            QorObject* const object = player.getView().getVisuParams().getObject();
            if (object && showsOwnScene(player.getView()))
                tryWithUndo(player, [&] { return change(*object); });
        };
        addCall(std::move(text), run, state);
    }

    void addViewItems()
    {
        addFullScreenItem(menu_, player_);
        addQualityItem(menu_, player_);
        addStatement("Schematic View\tV", "Plano ToggleSchematicView",
                     Menu::checkedWhen(player_.getView().getSettings().isSchematic));
        addStatement("Orthographic View\tH", "Plano ToggleOrthographicView",
                     Menu::checkedWhen(!camera_.hasPerspective()));
        addStatement("Stereo Vision", hasStereo() ? "Camera Stereo 0" : "Camera Stereo 1",
                     Menu::checkedWhen(hasStereo()));
    }

    bool hasStereo() const { return camera_.getStereoMode() == VisuParamsX::BothEyes; }

    void addTasks()
    {
        constexpr std::pair<std::string_view, int> Tasks[] = {{"Create Bays\t1", 0},
                                                              {"Edit Shelves\t2", 5},
                                                              {"Product Catalog\t3", 1},
                                                              {"Shelf Tool Catalog\t4", 8},
                                                              {"Individual SKU Properties\t5", 6},
                                                              {"Export Data\t6", 2},
                                                              {"Assortment Analysis\t7", 4},
                                                              {"Profitability Study\t8", 3}};
        constexpr int EditDatabase = 9;
        for (const auto& [text, task] : Tasks)
            addTask(text, task);
        if (planogram_.isDBAdmin)
            addTask("Edit Database", EditDatabase);
    }

    void addTask(std::string_view text, int task)
    {
        addStatement(Str(text), "Plano SetTask " + intToText(task),
                     Menu::chosenWhen(planogram_.task == task));
    }

    void addTool(std::string_view text, ToolId id, bool isEnabled = true)
    {
        Menu::State state = Menu::chosenWhen(player_.getView().getInput().hasTool(id));
        state.isEnabled = isEnabled;
        addCall(
            Str(text), [id](auto& player) { player.getView().getInput().setActivity(id); }, state);
    }

    void addTools()
    {
        const bool hasPerspective = camera_.hasPerspective();
        addTool("Edit Item\tI", ToolId::PlanoSODragWorldYZ);
        addTool("Resize Item", ToolId::InstanceSizing);
        addTool("Edit Shelf\tS", ToolId::PlanoMoveShelfWorldZ);
        addTool("Edit Bay\tB", ToolId::PlanoMoveBay);
        if (planogram_.isDeveloper) {
            addTool("Move Bay", ToolId::PlanoPlaneMoveBay);
            addTool("Rotate Bay", ToolId::PlanoRotateBay);
        }
        addTool("Lighting Intensity", ToolId::WorkLightingSaturation);
        addTool("Lighting Direction", ToolId::WorkLightOrbit);
        menu_.addLine();
        addTool("Orbit\tO", ToolId::CameraOrbit);
        addTool("Pan\tP", ToolId::CameraPan);
        addTool("Zoom\tZ", ToolId::CameraNaturalMove);
        addTool("Field of View\tF", ToolId::CameraSmartPerspective, hasPerspective);
        addTool("Walk\tW", ToolId::CameraFreeWalk, hasPerspective);
        addTool("Stereo Effect Strength\tE", ToolId::CameraStereoStrength, hasStereo());
        if (planogram_.isDeveloper)
            addTool("View Width", ToolId::CameraViewWidthActivity, hasStereo());
        addTool("Font Size", ToolId::PlanoFontSize);
        menu_.addLine();
        addTool("Define Bounding Box", ToolId::PlanoEditSelBox);
        if (planogram_.isDBAdmin) {
            menu_.addLine();
            addTool("Pick Color", ToolId::PlanoPick);
        }
    }

    void addEditing()
    {
        const bool isColumn = selectedProductColumn(player_);
        addStatement("Delete\tDelete", "SO Destroy; Plano EnforceConstraints",
                     {!camera_.getChosenSOs().empty()});
        addStatement("Add Bay", "Plano AddBay");
        addStatement("Add Generic Product\tG", "Plano AddGenericProduct", {hasScene_});
        addCall("Undo\tCtrl-Z", &IQorinApplication::undo, {canUndo(player_)});
        addStatement("Rotate Product Left\t<-", "Plano RotateProductLeft", {isColumn});
        addStatement("Rotate Product Right\t->", "Plano RotateProductRight", {isColumn});
        addCall("Fit Bay Width", fitBayWidth, {canFitBayWidth(player_)});
        addCall("Use for New Bays", useForNewBays, {selectedBay(player_) != nullptr});
    }

    void addCameraItems()
    {
        addStatement("View All", "Camera DefaultView", {hasScene_});
        addStatement("Fit to View", "Camera FitViewToScene", {hasScene_});
        addCall("Perspective Match", matchPerspective,
                {player_.getView().getInput().hasTool(ToolId::PlanoMoveBay) && canMatchPerspective(player_)});
    }

    void addBackgroundItems()
    {
        addCall("Set Background Color", chooseBackgroundColor);
        addCall("Set Background Picture", chooseBackgroundPicture);
    }

    void addArranging()
    {
        const int selected = camera_.getObject() ? countSelectedItems(*camera_.getObject()) : 0;
        addBehavior();
        for (const auto& [text, edge] :
             {std::pair("Align Left", Edge::Left), std::pair("Align Right", Edge::Right),
              std::pair("Align Top", Edge::Top), std::pair("Align Bottom", Edge::Bottom)})
            addChange(text, [edge = edge](QorObject& planogram) { return alignSelected(planogram, edge); },
                      {selected >= 2});
        for (const auto& [text, along] :
             {std::pair("Space Horizontally", Along::Shelf), std::pair("Space Vertically", Along::Height)})
            addChange(text, [along = along](QorObject& planogram) { return spaceSelected(planogram, along); },
                      {selected >= 3});
    }

    void addBehavior()
    {
        const std::set<Mount> mounts = selectedMounts(player_);
        const auto addMount = [&](Str text, Mount mount) {
            addCall(
                std::move(text), [mount](auto& player) { mountSelectedColumns(player, mount); },
                Menu::chosenWhen(mounts == std::set{mount}));
        };
        menu_.addSubmenu("Product(s) Behavior",
                         [&] {
                             addMount("Hanging on Pegs", Mount::OnPegs);
                             addMount("Resting on Shelves", Mount::OnShelf);
                         },
                         {!mounts.empty()});
    }

    void addReports()
    {
        addCall("New Generation Report", savePlanogramStatsReport, {hasScene_});
        for (const auto& [text, subject] :
             {std::pair("Assigned Products Report", ProjectsSubject::AssignedProducts),
              std::pair("EOL Products List", ProjectsSubject::EolProducts)})
            addCall(text, [subject = subject](auto& player) { startProjectsReport(player, subject); });
        addCall("Batch Export", startBatchExport, {hasFolder()});
        addCall("Assortment Analysis", runAssortmentAnalysis);
    }

    // For the pictures that are written.
    bool hasFolder() const { return !planogram_.prefs->defaultFolder.empty(); }

    void addDeveloperItems()
    {
        menu_.addLine();
        for (const auto& [text, frame] :
             {std::pair("Start Key", 0), std::pair("Mid Key", 100), std::pair("End Key", ClipEnd)})
            addCall(text, [frame = frame](auto& player) { editClip(player, frame); });
        addCall("Preview Clip", previewClip);
        addCall("Generate Clip", generateClip, {hasFolder()});
        menu_.addLine();
        addCall("Import DB Tests", importDatabase);
        addCall("Debug Info", [](auto& player) {
            if (const QorObject* const planogram = player.getView().getVisuParams().getObject())
                player.showMessageBox({MessageBox::Info, {}, projectStatsText(*planogram)});
        });
    }

    MenuBuilder& menu_;
    IQorinApplication& player_;
    const Planogram& planogram_;
    const VisuParamsX& camera_;
    const bool hasScene_;
};

} // namespace

void fillPlanogramMenu(MenuBuilder& menu, IQorinApplication& player) { PlanogramMenu(menu, player).fill(); }

} // namespace qorin
