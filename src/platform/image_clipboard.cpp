#include "platform/image_clipboard.h"

#include "platform/qt_images.h"

#include <QClipboard>
#include <QGuiApplication>

namespace qorin {

void copyToClipboard(const ConstPixelView& picture)
{
    if (qGuiApp)
        QGuiApplication::clipboard()->setImage(toQImage(picture).copy());
}

} // namespace qorin
