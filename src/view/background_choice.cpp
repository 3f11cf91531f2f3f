#include "view/background_choice.h"

#include "core/color24.h"
#include "platform/file_dialog.h"
#include "scene/background.h"
#include "scene/qor_color.h"
#include "scene/qor_picture.h"
#include "scene/qor_universe.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/undo.h"
#include "workspace/view_settings.h"

namespace qorin {

void chooseBackgroundColor(IQorinApplication& player)
{
    const QorColor* const shown = player.getUniverse()->background.getColor();
    const Vect3 now = shown ? shown->getRGB() : player.getView().getSettings().background;
    if (const auto color = player.askForColor(Color24::fromFloats(now)))
        changeWithUndo(player, [&] { player.getUniverse()->background.showColor(color->toFloats()); });
}

void chooseBackgroundPicture(IQorinApplication& player)
{
    static const std::vector<FileDialog::Kind> PictureFiles{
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
    const QorPicture* const shown = player.getUniverse()->background.getPicture();
    const Str now = shown ? shown->findPlace() : Str();
    const Str file = player.askForFile({"Open", PictureFiles, FileDialog::ExistingFile, now});
    if (file.empty())
        return;
    changeWithUndo(player, [&] {
        QorBackgroundSettings& background = player.getUniverse()->background;
        if (background.showPicture(file))
            background.setPictureInterpolation(true);
    });
}

} // namespace qorin
