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
#include "tests/host/crossing/laws.h"
#include "tests/host/crossing/playing.h"
#include "tests/host/crossing/stage.h"

#include <QDeadlineTimer>
#include <malloc.h>

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <limits>

namespace crossing {

namespace {

class Judge : public Audience {
    QString check(Scene& scene, Scene& reader) override { return findBrokenLaw(scene, reader); }
};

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
        Judge judge;
        if (const QString fault = Stage(judge).play(story); !fault.isEmpty())
            return fault;
        leastGrowth = std::min(leastGrowth, bytesInUse() - before);
    }
    return leastGrowth > Unsteady ? "It keeps more memory each time" : QString();
}

int playFile(const char* path, int times)
{
    const OffscreenProgram program;
    const QString fault = play(readStory(path), times);
    std::printf("%s\n", qPrintable(fault));
    return fault.isEmpty() ? 0 : 1;
}

int tellStories()
{
    const QDeadlineTimer end(1000 * qorin::numberFromOutside("QORIN_CROSSING_SECONDS", 20));
    const std::uint32_t first = qorin::numberFromOutside("QORIN_CROSSING_SEED", 1);
    std::uint32_t seed = first;
    for (; !end.hasExpired(); ++seed) {
        const Story story = tellStory(allThatMayHappen(), seed);
        const int times = seed % 8 == 0 ? 4 : 1;
        const auto faultOf = [=](const Story& told) { return playApart(told, QString::number(times)).fault; };
        const QString fault = faultOf(story);
        if (fault.isEmpty())
            continue;
        std::printf("%s. QORIN_CROSSING_SEED=%u leads there, and so do these lines:\n", qPrintable(fault),
                    seed);
        std::fflush(stdout);
        const Story shortest = shorten(story, [&](const Story& part) { return faultOf(part) == fault; });
        for (const Line& line : shortest)
            std::printf("    %s\n", qPrintable(line.text));
        std::printf("\nPlayed once more:\n%s\n",
                    qPrintable(playApart(shortest, QString::number(times)).output));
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
