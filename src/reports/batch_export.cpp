#include "reports/batch_export.h"

#include "core/new_file_names.h"
#include "pictures/picture24.h"
#include "plano/planogram.h"
#include "platform/picture_files.h"
#include "reports/projects_tour.h"
#include "scene/preparation.h"
#include "scene/qor_universe.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/player_settings.h"

namespace qorin {

namespace {

class BatchExport final : public ProjectsTour {
public:
    explicit BatchExport(IQorinApplication& player)
        : ProjectsTour(player),
          folder_(player.resolvePath(player.getPlanogram()->prefs->defaultFolder))
    {
        begin();
    }

private:
    bool isReady(QorUniverse& project) override { return finishWithPictures(project); }

    void visit(QorUniverse& project, const Str& name) override
    {
        const Str path = folder_ + '/' + names_.make(name) + ".jpg";
        SchematicView().update(*project.firstTopObject(), chooseSchematicStyle(player_), true);
        const auto picture = player_.getView().renderModel(project, player_.getPlanogram()->prefs->picDims);
        if (!picture ||
            !savePicture(picture->pixels(), path, ImageFormat::Jpeg, player_.getSettings().snapshotQuality))
            player_.log("The picture \"" + path + "\" cannot be written");
    }

    const Str folder_;
    NewFileNames names_;
};

} // namespace

void startBatchExport(IQorinApplication& player)
{
    Planogram* const planogram = player.getPlanogram();
    if (planogram && !planogram->prefs->defaultFolder.empty())
        planogram->dialogues.start(DBDialogues::PicturesExport, std::make_unique<BatchExport>(player));
}

} // namespace qorin
