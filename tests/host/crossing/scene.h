// A host's window with a player.
#pragma once

#include "tests/host/player_host.h"

#include <QImage>

namespace crossing {

class Scene : public PlayerWindow {
public:
    static constexpr QSize Size{320, 240};

    Scene(const char* name, QPoint place);

    QString ask(const QString& statement) { return QString::fromStdString(run(statement.toStdString())); }

    // What somebody sees in it, and what a snapshot of the same size shows. There is none of a wireframe.
    QImage look() { return grab().toImage().convertToFormat(QImage::Format_RGB32); }
    QImage snapshot();
};

} // namespace crossing
