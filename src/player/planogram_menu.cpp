#include "player/planogram_menu.h"

#include "core/angles.h"
#include "core/base64.h"
#include "core/numbers.h"
#include "os/files.h"
#include "plano/alignment.h"
#include "plano/measure_bay.h"
#include "plano/mounting.h"
#include "plano/perspective_match.h"
#include "plano/planogram.h"
#include "plano/selected_items.h"
#include "plano/shelf_geometry.h"
#include "platform/file_dialog.h"
#include "platform/input_devices.h"
#include "platform/message_box.h"
#include "platform/pane.h"
#include "player/context_menu.h"
#include "player/menu_builder.h"
#include "reports/assortment_analysis.h"
#include "reports/batch_export.h"
#include "reports/planogram_stats.h"
#include "reports/project_stats.h"
#include "reports/projects_report.h"
#include "scene/background.h"
#include "scene/qor_animation.h"
#include "scene/qor_color.h"
#include "scene/qor_picture.h"
#include "scene/qor_universe.h"
#include "tools/tool_table.h"
#include "tools/view_input.h"
#include "view/anim_generation.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/player_settings.h"
#include "workspace/undo.h"
#include "workspace/view_settings.h"
#include "workspace/visu_params_x.h"

namespace qorin {

namespace {

const std::vector<FileDialog::Kind> pictureFileFilter{
    {"All Picture Files", "bmp gif ico jpg jpeg jpe jfif png tga tif tiff mpg mpeg mp4"},
    {"BMP", "bmp"},
    {"GIF", "gif"},
    {"ICO", "ico"},
    {"JPEG", "jpg jpeg jpe jfif"},
    {"PNG", "png"},
    {"TGA", "tga"},
    {"TIFF", "tif tiff"},
    {"MPEG-1/MPEG-2", "mpg mpeg"},
    {"MPEG-4", "mp4"},
};

// One of these is made for each menu, and lives as long as that is open.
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

    // An item that is a line of the command language.
    void addStatement(Str text, Str statement, Menu::State state = {})
    {
        menu_.add(
            std::move(text), [&player = player_, statement] { player.runScript(statement); }, state);
    }

    // One that can be undone. `change` gets the object that the view shows, and answers whether it did
    // anything.
    void addChange(Str text, std::function<bool(QorObject&)> change, Menu::State state)
    {
        const auto run = [&player = player_, change = std::move(change)] {
            QorObject* const object = player.getView().getVisuParams().getObject();
            auto before = takeSnapshot(player);
            if (object && change(*object))
                pushUndo(player, std::move(before));
        };
        menu_.add(std::move(text), run, state);
    }

    void addViewItems()
    {
        addFullScreenItem(menu_, player_);
        addQualityItem(menu_, player_);
        addStatement("Schematic View\tV", "Plano ToggleSchematicView",
                     Menu::checkedWhen(player_.getView().getSettings().isSchematic));
        addStatement("Orthographic View\tH", "Plano ToggleOrthographicView",
                     Menu::checkedWhen(!camera_.hasPerspective()));
        menu_.add(
            "Stereo Vision",
            [&camera = camera_] {
                camera.setStereoMode(hasStereo(camera) ? VisuParamsX::CenterEye : VisuParamsX::BothEyes);
            },
            Menu::checkedWhen(hasStereo(camera_)));
    }

    static bool hasStereo(const VisuParamsX& camera)
    {
        return camera.getStereoMode() == VisuParamsX::BothEyes;
    }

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
        menu_.add(
            Str(text), [&player = player_, id] { player.getView().getInput().setActivity(id); }, state);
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
        addTool("Stereo Effect Strength\tE", ToolId::CameraStereoStrength, hasStereo(camera_));
        if (planogram_.isDeveloper)
            addTool("View Width", ToolId::CameraViewWidthActivity, hasStereo(camera_));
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
        SO* const current = camera_.getCurrentSO();
        const bool isColumn = selectedProductColumn(player_);
        addStatement("Delete\tDelete", "SO Destroy; Plano EnforceConstraints", {current != nullptr});
        addStatement("Add Bay", "Plano AddBay");
        addStatement("Add Generic Product\tG", "Plano AddGenericProduct", {hasScene_});
        menu_.add("Undo\tCtrl-Z", [&player = player_] { player.undo(); }, {canUndo(player_)});
        addStatement("Rotate Product Left\t<-", "Plano RotateProductLeft", {isColumn});
        addStatement("Rotate Product Right\t->", "Plano RotateProductRight", {isColumn});
        const QorObject* const item =
            current && current->getObject() ? productInside(*current->getObject(), Tools::Included) : nullptr;
        const auto fit = [&camera = camera_](QorObject& planogram) {
            SO* const chosen = camera.getCurrentSO();
            return chosen && fitToBayWidth(planogram, *chosen);
        };
        addChange("Fit Bay Width", fit, {item && isStretchItem(*item)});
        menu_.add("Use for New Bays",
                  [&player = player_] {
                      const SO* const bay = player.getView().getVisuParams().getCurrentSO();
                      if (Planogram* const planogram = player.getPlanogram(); planogram && bay)
                          prefsFromBay(*bay, planogram->prefs);
                  },
                  {isBay(current)});
    }

    static bool isBay(const SO* instance)
    {
        return instance && instance->getObject() && hasType(*instance->getObject(), "BayBack");
    }

    void addCameraItems()
    {
        addStatement("View All", "Camera DefaultView", {hasScene_});
        addStatement("Fit to View", "Camera FitViewToScene", {hasScene_});
        menu_.add("Perspective Match", [&player = player_] { matchToBay(player); },
                  {player_.getView().getInput().hasTool(ToolId::PlanoMoveBay) && canMatch(player_)});
    }

    static bool canMatch(IQorinApplication& player)
    {
        const SO* const bay = player.getView().getVisuParams().getCurrentSO();
        return isBay(bay) && bay->getOrientation() == Vect3() && player.getUniverse()->getSelectionBox();
    }

    static void matchToBay(IQorinApplication& player)
    {
        if (!canMatch(player))
            return;
        VisuParamsX& camera = player.getView().getVisuParams();
        const auto match = matchPerspective(*camera.getCurrentSO(), *player.getUniverse()->getSelectionBox(),
                                            player.getView().getPlace().size);
        if (!match) {
            player.showMessageBox({MessageBox::Warning, "Gondolux", "No good match found."});
            return;
        }
        camera.setPosition(match->position);
        camera.setOrientation(match->orientation);
        camera.setFocalLength(match->focalLength);
    }

    void addBackgroundItems()
    {
        menu_.add("Set Background Color", [&player = player_] {
            const QorColor* const shown = player.getUniverse()->background.getColor();
            const Vect3 now = shown ? shown->getRGB() : player.getView().getSettings().background;
            if (const auto color = player.askForColor(Color24::fromFloats(now)))
                player.getUniverse()->background.showColor(color->toFloats());
        });
        menu_.add("Set Background Picture", [&player = player_] {
            const QorPicture* const shown = player.getUniverse()->background.getPicture();
            const Str now = shown ? shown->findPlace() : Str();
            const Str file = player.askForFile({"Open", pictureFileFilter, FileDialog::ExistingFile, now});
            if (!file.empty())
                player.getUniverse()->background.showPicture(file);
        });
    }

    void addArranging()
    {
        const int selected = camera_.getObject() ? countSelectedItems(*camera_.getObject()) : 0;
        addBehavior();
        for (const auto& [text, edge] :
             {std::pair("Align Left", Edge::Left), std::pair("Align Right", Edge::Right),
              std::pair("Align Top", Edge::Top), std::pair("Align Bottom", Edge::Bottom)})
            addChange(text, [edge](QorObject& planogram) { return alignSelected(planogram, edge); },
                      {selected >= 2});
        for (const auto& [text, along] :
             {std::pair("Space Horizontally", Along::Shelf), std::pair("Space Vertically", Along::Height)})
            addChange(text, [along](QorObject& planogram) { return spaceSelected(planogram, along); },
                      {selected >= 3});
    }

    static std::vector<SO*> chosenColumns(const QorObject& planogram, const SO* current)
    {
        std::vector<SO*> columns;
        for (SO& instance : planogram.getSOs())
            if ((instance.isSelected() || &instance == current) && instance.getObject() &&
                getMount(*instance.getObject()) != Mount::None)
                columns.push_back(&instance);
        return columns;
    }

    void addBehavior()
    {
        bool areOnShelves = false, areOnPegs = false;
        if (const QorObject* const planogram = camera_.getObject())
            for (const SO* const column : chosenColumns(*planogram, camera_.getCurrentSO()))
                (getMount(*column->getObject()) == Mount::OnPegs ? areOnPegs : areOnShelves) = true;
        const auto addMount = [this](Str text, Mount mount, bool isChosen) {
            const auto hang = [&camera = camera_, mount](QorObject& planogram) {
                return setProductColumnMount(chosenColumns(planogram, camera.getCurrentSO()), mount);
            };
            addChange(std::move(text), hang, Menu::chosenWhen(isChosen));
        };
        menu_.addSubmenu("Product(s) Behavior",
                         [&] {
                             addMount("Hanging on Pegs", Mount::OnPegs, areOnPegs && !areOnShelves);
                             addMount("Resting on Shelves", Mount::OnShelf, areOnShelves && !areOnPegs);
                         },
                         {areOnShelves || areOnPegs});
    }

    void addReports()
    {
        menu_.add("New Generation Report", [&player = player_] { savePlanogramStatsReport(player); },
                  {hasScene_});
        addProjectsReport("Assigned Products Report", ProjectsReport::AssignedProducts);
        addProjectsReport("EOL Products List", ProjectsReport::EolProducts);
        const auto exportPictures = [&player = player_] {
            Planogram* const planogram = player.getPlanogram();
            if (planogram && !planogram->prefs->defaultFolder.empty())
                planogram->dialogues.start(DBDialogues::PicturesExport,
                                           std::make_unique<BatchExport>(player));
        };
        menu_.add("Batch Export", exportPictures, {!planogram_.prefs->defaultFolder.empty()});
        menu_.add("Assortment Analysis", [&player = player_] { runAssortmentAnalysis(player); });
    }

    void addProjectsReport(std::string_view text, ProjectsReport::Subject subject)
    {
        menu_.add(Str(text), [&player = player_, subject] {
            if (Planogram* const planogram = player.getPlanogram())
                planogram->dialogues.start(DBDialogues::ProductsReport,
                                           std::make_unique<ProjectsReport>(player, subject));
        });
    }

    void addDeveloperItems()
    {
        menu_.addLine();
        for (const auto& [text, frame] :
             {std::pair("Start Key", 0), std::pair("Mid Key", 100), std::pair("End Key", 200)})
            menu_.add(text, [&player = player_, frame] {
                prepareClip(player);
                player.getUniverse()->animation.setCurrentFrame(frame);
            });
        menu_.add("Preview Clip", [&player = player_] {
            prepareClip(player);
            player.getView().runCommandByName("PlayAnimCmd", IQorinView::Run);
        });
        menu_.add("Generate Clip", [&player = player_] { generateClip(player); },
                  {!planogram_.prefs->defaultFolder.empty()});
        menu_.addLine();
        menu_.add("Import DB Tests", [&player = player_] { importDB(player); });
        menu_.add("Debug Info", [&player = player_] {
            if (const QorObject* const planogram = player.getView().getVisuParams().getObject())
                player.showMessageBox({MessageBox::Info, {}, projectStatsText(*planogram)});
        });
    }

    static void prepareClip(IQorinApplication& player)
    {
        VisuParamsX& camera = player.getView().getVisuParams();
        camera.setFieldOfView(static_cast<float>(player.getView().getPlace().size.width), toRadians(55));
        camera.setEyesSeparation(0.0375f);
        QorAnimation& animation = player.getUniverse()->animation;
        animation.setRecording(true);
        animation.setFrameRate(20);
    }

    static void generateClip(IQorinApplication& player)
    {
        prepareClip(player);
        const Planogram* const planogram = player.getPlanogram();
        if (!planogram)
            return;
        player.getSettings().snapshotSize = planogram->prefs->picDims;
        IQorinView& view = player.getView();
        view.setRunningCommand(std::make_unique<AnimGeneration>(view, planogram->prefs->defaultFolder));
    }

    static void importDB(IQorinApplication& player)
    {
        constexpr std::size_t LargestFile = std::size_t{1} << 30;
        const Str path =
            player.askForFile({"Open", {{"TAB separated values", "txt"}}, FileDialog::ExistingFile});
        if (const auto file = readWholeFile(path, LargestFile))
            queueGenCommand(player, "ImportDB", base64Encode(*file), "Importing DB");
    }

    MenuBuilder& menu_;
    IQorinApplication& player_;
    const Planogram& planogram_;
    VisuParamsX& camera_;
    const bool hasScene_;
};

} // namespace

void fillPlanogramMenu(MenuBuilder& menu, IQorinApplication& player) { PlanogramMenu(menu, player).fill(); }

} // namespace qorin
