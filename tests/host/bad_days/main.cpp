// Crosses the good and bad days of a web server with what hosts do to show a catalogue from there, at random.
// Whatever has happened, each thing appears at last, or is told to be missing for a reason of its own, what
// the cache has is there, and no statement holds the host for long.
//
//     bad_days                tells some stories
//     bad_days 7              tells the seventh
//
// It tells more of them, with more things, with QORIN_BAD_DAYS_STORIES=500 QORIN_BAD_DAYS_THINGS=300.
#include "tests/host/bad_days/story.h"

#include <QTemporaryDir>

#include <cstdio>
#include <cstdlib>
#include <cstring>

namespace bad_days {

namespace {

bool tell(const Catalogue& catalogue, const QString& folder, std::uint32_t seed)
{
    Story story(catalogue, folder, seed);
    try {
        story.play();
        return true;
    } catch (const Fault& fault) {
        std::printf("Story %u:\n    %s\n    %s\n", seed, qPrintable(story.text().join("\n    ")),
                    fault.what());
        std::fflush(stdout);
        return false;
    }
}

int tellStories(std::uint32_t first, std::uint32_t count)
{
    const QTemporaryDir folder;
    Host maker(folder.path());
    const Catalogue catalogue(maker, folder.path(),
                              static_cast<int>(qorin::numberFromOutside("QORIN_BAD_DAYS_THINGS", 20)));
    maker.end();
    std::uint32_t good = 0;
    for (std::uint32_t seed = first; seed < first + count; ++seed)
        good += tell(catalogue, folder.path(), seed);
    std::printf("%u of %u stories went well\n", good, count);
    return good == count ? 0 : 1;
}

} // namespace

} // namespace bad_days

int main(int argumentCount, char** arguments)
{
    if (argumentCount == 1)
        return bad_days::tellStories(1, qorin::numberFromOutside("QORIN_BAD_DAYS_STORIES", 12));
    if (std::strcmp(arguments[1], "--host") == 0)
        return bad_days::liveAsHost(argumentCount, arguments);
    return bad_days::tellStories(static_cast<std::uint32_t>(std::atoi(arguments[1])), 1);
}
