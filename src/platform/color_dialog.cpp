#include "platform/color_dialog.h"

#include "platform/cursor.h"
#include "platform/host_window.h"

#include <QColorDialog>

#include <utility>

namespace qorin {

namespace {

ColorDialogAnswerer replacement;

std::optional<Color24> run(Color24 now, void* hostWindow)
{
    QColorDialog window(QColor(now.red, now.green, now.blue));
    window.setOption(QColorDialog::DontUseNativeDialog); // the desktop's own may load a toolkit into the host
    const DialogCursor cursor;
    window.setModal(true);
    showAboveHost(window, reinterpret_cast<WId>(hostWindow));
    if (window.exec() != QDialog::Accepted)
        return std::nullopt;
    const QRgb chosen = window.selectedColor().rgb();
    return Color24::rgb(static_cast<std::uint8_t>(qRed(chosen)), static_cast<std::uint8_t>(qGreen(chosen)),
                        static_cast<std::uint8_t>(qBlue(chosen)));
}

} // namespace

std::optional<Color24> askForColor(Color24 now, void* hostWindow)
{
    const ColorDialogAnswerer answerer = replacement; // may replace itself
    return answerer ? answerer(now) : run(now, hostWindow);
}

ColorDialogAnswerer replaceColorDialogs(ColorDialogAnswerer answerer)
{
    return std::exchange(replacement, std::move(answerer));
}

} // namespace qorin
