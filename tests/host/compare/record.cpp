#include "tests/host/compare/record.h"

#include <QColor>
#include <QPoint>
#include <QRegularExpression>

#include <algorithm>
#include <optional>

namespace compare {

namespace {

class Picture {
public:
    // Takes the picture out of the facts, where there is one.
    void takeFrom(QStringList& facts)
    {
        const auto isPicture = [](const QString& fact) { return fact.startsWith(PictureMark); };
        if (const auto fact = std::ranges::find_if(facts, isPicture); fact != facts.end())
            pixels_ = QByteArray::fromHex(fact->section(" -> ", 1).toLatin1());
        facts.removeIf(isPicture);
    }

    // Where the two look different, if they do.
    std::optional<int> findDifference(const Picture& other) const
    {
        constexpr int Clear = 120; // of 765, between black and white
        if (pixels_.size() != other.pixels_.size())
            return 0;
        int greatest = Clear;
        std::optional<int> place;
        for (int i = 0; i + 2 < pixels_.size(); i += 3) {
            int difference = 0;
            for (int part = i; part < i + 3; ++part)
                difference += std::abs(valueAt(part) - other.valueAt(part));
            if (difference > greatest) {
                greatest = difference;
                place = i;
            }
        }
        return place;
    }

    QString describe(int place) const
    {
        if (place + 2 >= pixels_.size())
            return "no picture";
        const int cell = place / 3;
        return QString("the picture, %1 % from the left and %2 % from above -> %3")
            .arg(100 * (cell % PictureSize.width()) / PictureSize.width())
            .arg(100 * (cell / PictureSize.width()) / PictureSize.height())
            .arg(QColor(valueAt(place), valueAt(place + 1), valueAt(place + 2)).name());
    }

private:
    int valueAt(int place) const { return static_cast<unsigned char>(pixels_[place]); }

    QByteArray pixels_;
};

QStringList without(QStringList facts, const QStringList& others)
{
    for (const QString& other : others)
        facts.removeOne(other);
    return facts;
}

// Numbers and names are left out: "Plano SetShelfDist 60" and "Plano SetShelfDist 20" are of one kind.
QString kindOf(const QString& text)
{
    static const QRegularExpression details("'[^']*'|-?[0-9][0-9.,e+]*");
    return QString(text).remove(details).section(" -> ", 0, 0).simplified();
}

QString kindOf(const Difference& difference)
{
    const QStringList& facts = difference.now.isEmpty() ? difference.before : difference.now;
    return kindOfStory({difference.line}) + ": " + kindOf(facts[0]);
}

} // namespace

void Difference::keepCommon(const Difference& other)
{
    before.removeIf([&](const QString& fact) { return !other.before.contains(fact); });
    now.removeIf([&](const QString& fact) { return !other.now.contains(fact); });
}

QString kindOfStory(const QStringList& lines)
{
    QStringList words;
    for (const QString& line : lines)
        for (const QString& deed : line.split("; "))
            words << kindOf(deed).section(' ', 0, deed[0].isUpper() ? 1 : 0);
    return words.join("; ");
}

Record readRecord(const QStringList& story, const QString& output, const QString& fault)
{
    Record record;
    for (const QString& line : story)
        record.push_back({line, {}});
    auto next = record.begin();
    for (const QString& line : output.split('\n'))
        if (next != record.end() && line == next->line)
            ++next;
        else if (line.startsWith(FactMark) && next != record.begin())
            std::prev(next)->facts << line.mid(1);
    if (!fault.isEmpty() && next != record.begin())
        std::prev(next)->facts << fault;
    return record;
}

std::vector<Difference> findDifferences(const Record& before, const Record& now)
{
    std::vector<Difference> differences;
    Picture pictureBefore, pictureNow;
    bool wereAlike = true;
    for (std::size_t i = 0; i < std::min(before.size(), now.size()); ++i) {
        QStringList factsBefore = before[i].facts, factsNow = now[i].facts;
        pictureBefore.takeFrom(factsBefore);
        pictureNow.takeFrom(factsNow);
        Difference difference{
            i, now[i].line, without(factsBefore, factsNow), without(factsNow, factsBefore), {}};
        const auto place = pictureBefore.findDifference(pictureNow);
        if (std::exchange(wereAlike, !place) && place) {
            difference.before << pictureBefore.describe(*place);
            difference.now << pictureNow.describe(*place);
        }
        if (!difference.isAny())
            continue;
        difference.kind = kindOf(difference);
        differences.push_back(difference);
    }
    return differences;
}

} // namespace compare
