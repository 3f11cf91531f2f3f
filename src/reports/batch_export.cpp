#include "reports/batch_export.h"

#include "pictures/picture24.h"
#include "plano/planogram.h"
#include "platform/picture_files.h"
#include "scene/preparation.h"
#include "scene/qor_universe.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/player_settings.h"

namespace qorin {

BatchExport::BatchExport(IQorinApplication& player)
    : ProjectsTour(player),
      folder_(player.resolvePath(player.getPlanogram()->prefs->defaultFolder))
{
    begin();
}

bool BatchExport::isReady(QorUniverse& project) { return finishWithPictures(project); }

void BatchExport::visit(QorUniverse& project, const Str& name)
{
    const Str path = folder_ + '/' + names_.make(name) + ".jpg";
    SchematicView().update(*project.firstTopObject(), chooseSchematicStyle(player_), true);
    const auto picture = player_.getView().renderModel(project, player_.getPlanogram()->prefs->picDims);
    if (!picture ||
        !savePicture(picture->pixels(), path, ImageFormat::Jpeg, player_.getSettings().snapshotQuality))
        player_.log("The picture \"" + path + "\" cannot be written");
}

} // namespace qorin
