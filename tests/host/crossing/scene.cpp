#include "tests/host/crossing/scene.h"

#include <QClipboard>

namespace crossing {

Scene::Scene(const char* name, QPoint place)
{
    setGeometry({place, Size});
    show();
    ask(QString("Player Name '%1'").arg(name));
    ask("Player SetUndoEnabled 1");
    ask("ToolsPreferences DragDropMode Versatile");
}

QImage Scene::snapshot()
{
    ask(QString("Snapshot Dimensions %1,%2").arg(width()).arg(height()));
    if (ask("Snapshot RenderToClipboard") != "1")
        return {};
    return QApplication::clipboard()->image().convertToFormat(QImage::Format_RGB32);
}

} // namespace crossing
