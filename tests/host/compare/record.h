// What two versions of a player have shown while the same story was played, and where they differ.
#pragma once

#include <QSize>
#include <QStringList>

#include <vector>

namespace compare {

// What a witness writes down begins with this, and what else a program says does not.
constexpr char FactMark = '\t';
// The colours of a picture of that size.
constexpr const char* PictureMark = "the picture -> ";
constexpr QSize PictureSize{32, 24};

struct Step {
    QString line; // of the story
    QStringList facts;
};
using Record = std::vector<Step>;

// Of a program that has played these lines, as far as it came. The fault is how it ended, if not well.
Record readRecord(const QStringList& story, const QString& output, const QString& fault);

struct Difference {
    std::size_t step;        // how many lines of the story had been played
    QString line;            // that was played there
    QStringList before, now; // what only the one has shown
    QString kind;            // those of one kind are probably one difference

    // Where both tell of the same story, played again.
    void keepCommon(const Difference& other);
    bool isAny() const { return !before.isEmpty() || !now.isEmpty(); }
};

// The same for lines that do the same to other things.
QString kindOfStory(const QStringList& lines);

std::vector<Difference> findDifferences(const Record& before, const Record& now);

} // namespace compare
