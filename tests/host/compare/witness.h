// Writes down what a player shows while a story is played: its answers, its events, its log, its dialogs, the
// files that it writes, and whatever has changed in what it says about its scenes.
#pragma once

#include "tests/host/crossing/stage.h"

#include <QFile>

namespace compare {

class Witness : public crossing::Audience {
public:
    Witness(); // before there are players, whose log it reads

private:
    void hear(const QString& statement, const QString& answer) override;
    void see(const QWidget& dialog) override;
    void lineEnds(crossing::Scene& main, crossing::Scene& other) override;

    void tellEvents(crossing::Scene& scene, const QString& whose);
    void tellLog();
    void tellFiles();
    void tellChanges(crossing::Scene& scene, const QString& whose);

    const QTemporaryDir folder_;
    QFile trace_{folder_.filePath("trace.txt")};
    QMap<QString, QString> known_; // what each question was answered last
    QMap<QString, QByteArray> files_;
};

} // namespace compare
