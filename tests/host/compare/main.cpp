// Sends the same statements and gestures to another version of the library and to this one, and prints where
// they differ: what was done, as few lines as lead there, and what only the one or the other has shown.
// Somebody reads that before a large change lands. scripts/compare builds the other version, and starts this.
//
//     compare LIBRARY         the cases that are there, and then stories at random for some time
//     compare LIBRARY FILE    the lines of a file, which tests/host/crossing/stage.h explains
//
// It goes on for longer with QORIN_COMPARE_SECONDS=3600. With QORIN_COMPARE_SEED=7 it leaves out the cases
// that are there, and begins with that story.
#include "tests/host/compare/cases.h"
#include "tests/host/compare/record.h"
#include "tests/host/compare/witness.h"
#include "tests/host/crossing/playing.h"

#include <QDeadlineTimer>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <mutex>
#include <ranges>
#include <set>
#include <thread>

namespace compare {

using crossing::Line;
using crossing::Story;

namespace {

constexpr const char* AsWitness = "witness";

int playAsWitness(const char* path)
{
    Witness witness;
    const crossing::OffscreenProgram program;
    crossing::Stage(witness).play(crossing::readStory(path));
    return 0;
}

QStringList linesOf(const Story& story)
{
    QStringList lines;
    for (const Line& line : story)
        lines << line.text;
    return lines;
}

class Comparison {
public:
    explicit Comparison(const QString& other) : other_(other) {}

    void compareAll()
    {
        std::vector<std::thread> workers;
        for (unsigned i = 0; i < std::max(1U, std::thread::hardware_concurrency()); ++i)
            workers.emplace_back([this] { work(); });
        for (std::thread& worker : workers)
            worker.join();
    }

    void compareOnly(const Story& story)
    {
        ++stories_;
        compare(story);
    }

    int sumUp() const
    {
        if (!consequences_.isEmpty())
            std::printf("\nAfter one of these, and perhaps because of it:\n%s", qPrintable(consequences_));
        std::printf("\nStories: %u, differences: %d\n", stories_, differences_);
        return differences_;
    }

private:
    void work()
    {
        while (const auto story = nextStory())
            compare(*story);
    }

    void compare(const Story& story)
    {
        for (const Difference& difference : play(story))
            if (isNew(difference))
                lookInto(story, difference);
    }

    std::optional<Story> nextStory()
    {
        const std::lock_guard lock(mutex_);
        if (stories_ < written_.size())
            return written_[stories_++];
        if (stories_ == written_.size())
            end_.setRemainingTime(1000 * qorin::numberFromOutside("QORIN_COMPARE_SECONDS", 300));
        if (end_.hasExpired())
            return std::nullopt;
        return tellStory(firstSeed_ + stories_++ - static_cast<unsigned>(written_.size()));
    }

    // Several causes may lead to one kind, but not hundreds.
    bool isNew(const Difference& difference)
    {
        constexpr int Enough = 3;
        const std::lock_guard lock(mutex_);
        return ++seen_[difference.kind] <= Enough;
    }

    // Both versions play the story. Then they may open what either has saved at its end.
    std::vector<Difference> play(const Story& story, bool openFiles = true) const
    {
        const QTemporaryDir folder;
        const auto statement = [&](const char* word, const char* file) {
            return QString("Model %1 '%2'").arg(word, folder.filePath(file));
        };
        const auto playAndSave = [&](const QString& library, const char* file) {
            Story all = story;
            all.push_back({statement("Save", file), 0}); // where nothing is looked for
            Record shown = record(all, library, folder);
            shown.pop_back();
            return shown;
        };
        Record before = playAndSave(other_, "before.qmo"), now = playAndSave({}, "now.qmo");
        if (!openFiles)
            return findDifferences(before, now);
        const Story opening = toStory({statement("Open", "before.qmo"), statement("Open", "now.qmo")});
        std::ranges::copy(record(opening, other_, folder) | std::views::drop(1), std::back_inserter(before));
        std::ranges::copy(record(opening, {}, folder) | std::views::drop(1), std::back_inserter(now));
        return findDifferences(before, now);
    }

    // Its first step is what a player shows before anybody does something.
    static Record record(Story story, const QString& library, const QTemporaryDir& folder)
    {
        story.insert(story.begin(), {"turn", 0});
        const crossing::Outcome outcome = playApart(story, AsWitness, library);
        const auto withoutFolder = [&](QString text) { return text.remove(folder.path() + '/'); };
        return readRecord(withoutFolder(linesOf(story).join('\n')).split('\n'), withoutFolder(outcome.output),
                          outcome.fault);
    }

    void lookInto(const Story& story, const Difference& difference)
    {
        const bool isInFile = difference.step > story.size();
        bool isFirst = true;
        const auto findAgain = [&](const Story& part) -> std::optional<Difference> {
            const std::vector<Difference> all = play(part, isInFile);
            const auto first = std::ranges::find_if(all, &Difference::step);
            isFirst = first == all.end() || first->kind == difference.kind;
            const auto same = std::ranges::find(all, difference.kind, &Difference::kind);
            return same == all.end() ? std::nullopt : std::optional(*same);
        };
        const Story whole(story.begin(),
                          isInFile ? story.end() : story.begin() + static_cast<int>(difference.step));
        const auto isSame = [&](const Story& part) { return findAgain(part).has_value(); };
        if (!isSame(whole)) // what comes and goes by itself is no difference
            return;
        const Story shortest = crossing::shorten(whole, isSame);
        auto found = findAgain(shortest);
        for (int times = 0; found && times < 2; ++times)
            if (const auto again = findAgain(shortest))
                found->keepCommon(*again);
            else
                found.reset();
        if (found && found->isAny())
            tell(shortest, *found, isFirst);
    }

    void tell(const Story& story, const Difference& difference, bool isFirst)
    {
        const std::lock_guard lock(mutex_);
        const bool isOther = told_.insert(kindOfStory(linesOf(story)) + ": " + difference.kind).second;
        if (!told_.insert((difference.before + QStringList("now") + difference.now).join('\n')).second ||
            !isOther)
            return; // another way to the same
        ++differences_;
        if (isFirst) {
            std::printf("%s", qPrintable(describe(story, difference)));
            std::fflush(stdout);
        } else
            consequences_ += describe(story, difference);
    }

    static QString describe(const Story& story, const Difference& difference)
    {
        QString text = "\n" + linesOf(story).join('\n') + '\n';
        if (story.empty())
            text = "\nA new player\n";
        if (difference.step > story.size())
            text += difference.line + ", which " +
                    (difference.line.contains("before") ? "the old" : "the new") +
                    " library has saved then\n";
        return text + describe("before", difference.before) + describe("now", difference.now);
    }

    static QString describe(const QString& when, QStringList facts)
    {
        constexpr int Enough = 5, Width = 200;
        facts.removeDuplicates(); // an answer may also be one to a question of the witness
        if (facts.isEmpty())
            return QString("%1: nothing like that\n").arg(when, 10);
        QString text;
        for (const QString& fact : facts.first(std::min<qsizetype>(facts.size(), Enough)))
            text += QString("%1: ").arg(when, 10) + fact.left(Width) + '\n';
        if (facts.size() > Enough)
            text += QString("            and %1 more\n").arg(facts.size() - Enough);
        return text;
    }

    const QString other_;
    const std::vector<Story> written_ =
        std::getenv("QORIN_COMPARE_SEED") ? std::vector<Story>() : writtenStories();
    const std::uint32_t firstSeed_ = qorin::numberFromOutside("QORIN_COMPARE_SEED", 1);

    std::mutex mutex_; // of all below
    unsigned stories_ = 0;
    QDeadlineTimer end_; // of those at random
    std::map<QString, int> seen_;
    std::set<QString> told_;
    QString consequences_; // what shows only after another difference
    int differences_ = 0;
};

} // namespace

} // namespace compare

int main(int argumentCount, char** arguments)
{
    if (argumentCount == 3 && std::string_view(arguments[2]) == compare::AsWitness)
        return compare::playAsWitness(arguments[1]);
    if (argumentCount < 2)
        qFatal("Which library is to be compared?");
    compare::Comparison comparison(arguments[1]);
    if (argumentCount == 2)
        comparison.compareAll();
    else
        comparison.compareOnly(compare::toStory(crossing::readStory(arguments[2])));
    return comparison.sumUp() == 0 ? 0 : 1;
}
