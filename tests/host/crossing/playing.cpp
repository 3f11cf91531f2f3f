#include "tests/host/crossing/playing.h"

#include <QFile>
#include <QProcess>
#include <QTemporaryFile>

namespace crossing {

namespace {

constexpr int LongestSilence = 20'000; // milliseconds without a new line until a story hangs

} // namespace

Outcome playApart(const Story& story, const QString& how, const QString& inFront)
{
    QTemporaryFile file;
    if (!file.open())
        qFatal("There is no room for a story");
    for (const Line& line : story)
        file.write(line.text.toUtf8() + '\n');
    file.close();

    QProcess process;
    process.setProcessChannelMode(QProcess::MergedChannels);
    if (!inFront.isEmpty()) {
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("LD_PRELOAD", inFront);
        process.setProcessEnvironment(environment);
    }
    process.start("/proc/self/exe", {file.fileName(), how});
    Outcome outcome;
    while (process.waitForReadyRead(LongestSilence))
        outcome.output += QString::fromUtf8(process.readAll());
    if (process.state() != QProcess::NotRunning && !process.waitForFinished(1000)) {
        process.kill();
        process.waitForFinished();
        outcome.fault = "It hangs";
    } else if (process.exitStatus() == QProcess::CrashExit || process.exitCode() > 1)
        outcome.fault = "It crashes";
    else if (process.exitCode() == 1)
        outcome.fault = outcome.output.trimmed().section('\n', -1).section(':', 0, 0);
    return outcome;
}

QStringList readStory(const char* path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Text))
        qFatal("%s cannot be read", path);
    QStringList story = QString::fromUtf8(file.readAll()).split('\n', Qt::SkipEmptyParts);
    for (QString& line : story)
        line = line.trimmed();
    return story;
}

} // namespace crossing
