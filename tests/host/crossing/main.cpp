// Crosses what a player can be in with what a host and its user can do, at random, and asks after each scene
// of a story what must always hold. It would find what no list of cases has.
//
//     crossing            tells stories for some time, and shortens the first one that goes wrong
//     crossing FILE       plays the lines of a file: stage.h says what they mean
//     crossing FILE 4     plays them four times, and looks whether memory is lost
//
// It goes on for longer, or tells others, with QORIN_CROSSING_SECONDS=3600 QORIN_CROSSING_SEED=7.
//
// Each story has a process of its own, so one that crashes or hangs can be played again and shortened, too.
#include "tests/host/crossing/stage.h"
#include "tests/host/crossing/story.h"

#include <QProcess>
#include <QTemporaryFile>
#include <malloc.h>

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <limits>

namespace crossing {

namespace {

// Milliseconds without a new line until a story hangs, and for which one that goes wrong is shortened.
constexpr int LongestSilence = 20'000, TimeToShorten = 120'000;

std::int64_t bytesInUse()
{
    const struct mallinfo2 memory = mallinfo2();
    return static_cast<std::int64_t>(memory.uordblks + memory.hblkhd);
}

// Several times in a row, when it is also to show what is never given back.
QString play(const QStringList& story, int times)
{
    constexpr std::int64_t Unsteady = 100'000; // what Qt and others keep for the next time
    std::int64_t leastGrowth = times > 1 ? std::numeric_limits<std::int64_t>::max() : 0;
    for (int time = 0; time < times; ++time) {
        const std::int64_t before = bytesInUse();
        if (const QString fault = Stage().play(story); !fault.isEmpty())
            return fault;
        leastGrowth = std::min(leastGrowth, bytesInUse() - before);
    }
    return leastGrowth > Unsteady ? "It keeps more memory each time" : QString();
}

int playFile(const char* path, int times)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Text))
        qFatal("%s cannot be read", path);
    QStringList story = QString::fromUtf8(file.readAll()).split('\n', Qt::SkipEmptyParts);
    for (QString& line : story)
        line = line.trimmed();
    qputenv("QT_QPA_PLATFORM", "offscreen");
    int count = 1;
    char name[] = "crossing";
    char* arguments[] = {name, nullptr};
    const QApplication application(count, arguments);
    const QString fault = play(story, times);
    std::printf("%s\n", qPrintable(fault));
    return fault.isEmpty() ? 0 : 1;
}

struct Outcome {
    QString fault; // nothing when all went well, and without what is behind a colon
    QString output;
};

Outcome playApart(const Story& story, int times)
{
    QTemporaryFile file;
    if (!file.open())
        qFatal("There is no room for a story");
    for (const Line& line : story)
        file.write(line.text.toUtf8() + '\n');
    file.close();

    QProcess process;
    process.setProcessChannelMode(QProcess::MergedChannels);
    process.start("/proc/self/exe", {file.fileName(), QString::number(times)});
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

Story without(const Story& story, int firstDeed, int count)
{
    Story rest;
    std::ranges::copy_if(story, std::back_inserter(rest), [=](const Line& line) {
        return line.deed < firstDeed || line.deed >= firstDeed + count;
    });
    return rest;
}

// One that ends with the same fault.
Story shorten(Story story, const QString& fault, int times)
{
    const QDeadlineTimer limit(TimeToShorten);
    const int deeds = story.back().deed + 1;
    for (int count = deeds / 2; count > 0; count /= 2)
        for (int deed = 0; deed < deeds && !limit.hasExpired(); deed += count)
            if (const Story shorter = without(story, deed, count);
                shorter.size() < story.size() && playApart(shorter, times).fault == fault)
                story = shorter;
    return story;
}

int tellStories()
{
    const QDeadlineTimer end(1000 * qorin::numberFromOutside("QORIN_CROSSING_SECONDS", 20));
    const std::uint32_t first = qorin::numberFromOutside("QORIN_CROSSING_SEED", 1);
    std::uint32_t seed = first;
    for (; !end.hasExpired(); ++seed) {
        const Story story = tellStory(seed);
        const int times = seed % 8 == 0 ? 4 : 1;
        const QString fault = playApart(story, times).fault;
        if (fault.isEmpty())
            continue;
        std::printf("%s. QORIN_CROSSING_SEED=%u leads there, and so do these lines:\n", qPrintable(fault),
                    seed);
        std::fflush(stdout);
        const Story shortest = shorten(story, fault, times);
        for (const Line& line : shortest)
            std::printf("    %s\n", qPrintable(line.text));
        std::printf("\nPlayed once more:\n%s\n", qPrintable(playApart(shortest, times).output));
        return 1;
    }
    std::printf("%u stories went well\n", seed - first);
    return 0;
}

} // namespace

} // namespace crossing

int main(int argumentCount, char** arguments)
{
    if (argumentCount == 1)
        return crossing::tellStories();
    return crossing::playFile(arguments[1], argumentCount > 2 ? std::atoi(arguments[2]) : 1);
}
