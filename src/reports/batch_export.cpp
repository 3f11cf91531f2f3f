#include "reports/batch_export.h"

#include "core/new_file_names.h"
#include "pictures/picture24.h"
#include "plano/host_database.h"
#include "plano/planogram.h"
#include "platform/picture_files.h"
#include "reports/projects_tour.h"
#include "reports/replace_files.h"
#include "scene/preparation.h"
#include "scene/qor_universe.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/player_settings.h"

namespace qorin {

namespace {

class BatchExport final : public ProjectsTour {
public:
    BatchExport(IQorinApplication& player, Str folder) : ProjectsTour(player), folder_(std::move(folder))
    {
        begin();
    }

private:
    bool isWanted(const std::vector<Project>& projects) override
    {
        if (projects.empty())
            tellPlanner(player_, "There is no project whose name matches \"" +
                                     player_.getPlanogram()->prefs->projectNamePattern + "\".");
        NewFileNames names;
        std::vector<Str> paths;
        for (const Project& project : projects)
            paths.push_back(paths_[project.number] = folder_ + '/' + names.make(project.name) + ".jpg");
        return mayReplaceFiles(player_, paths);
    }

    bool isReady(QorUniverse& universe) override { return finishWithPictures(universe); }

    void visit(QorUniverse& universe, const Project& project) override
    {
        const Str& path = paths_[project.number];
        SchematicView().update(*universe.firstTopObject(), chooseSchematicStyle(player_));
        const auto picture = player_.getView().renderModel(universe, player_.getPlanogram()->prefs->picDims);
        if (!picture ||
            !savePicture(picture->pixels(), path, ImageFormat::Jpeg, player_.getSettings().snapshotQuality))
            player_.log("The picture \"" + path + "\" cannot be written");
    }

    const Str folder_;
    std::map<int, Str> paths_; // by the numbers of the projects
};

} // namespace

void startBatchExport(IQorinApplication& player)
{
    if (const std::optional<Str> folder = findPicturesFolder(player))
        player.getDatabase().dialogues.start(DBDialogues::PicturesExport,
                                             std::make_unique<BatchExport>(player, *folder));
}

} // namespace qorin
