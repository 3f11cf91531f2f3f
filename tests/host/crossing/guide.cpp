#include "tests/host/crossing/guide.h"

#include <QFile>
#include <QRegularExpression>

namespace crossing {

namespace {

QString readAll(const char* path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Text))
        qFatal("%s cannot be read", path);
    return QString::fromUtf8(file.readAll());
}

QStringList findAll(const QString& text, const char* pattern)
{
    QStringList found;
    for (auto match = QRegularExpression(pattern, QRegularExpression::MultilineOption).globalMatch(text);
         match.hasNext();)
        found << match.next().captured(1);
    return found;
}

Words readGuide()
{
    const QString guide = readAll(REFERENCE);
    const QStringList lists = findAll(guide, "^## (\\w+)\\[");
    const auto valueOf = [&](const QString& type) -> QString {
        if (type.contains(':')) // of another player
            return "null";
        if (lists.contains(type))
            return "{index}";
        const bool isLiteral = type[0].isUpper() || type[0].isDigit() || type == "null";
        return isLiteral ? type : '{' + type + '}';
    };

    Words words;
    for (const QString& line : guide.section("## A shelf", 1).section("\n## ", 0, 0).split('\n'))
        if (line.startsWith("    ") && !line.contains(" -> "))
            words["Shelf"] += line.trimmed().split("; ");
    QString heading, table;
    for (const QString& line : guide.split('\n')) {
        if (line.startsWith("## "))
            heading = line.mid(3).replace(QRegularExpression("\\[.*"), "[{index}]");
        const QStringList cells = line.split(" | ");
        if (!line.startsWith("| ") || cells.size() < 2)
            continue;
        const QStringList names = findAll(cells[0], "`([^`]+)`");
        if (names.isEmpty())
            table = cells[0].mid(2);
        else if (table != "Property")
            words[table] += names;
        else {
            QStringList values;
            for (const QString& part : cells[1].split(',')) {
                values << '{' + part + '}';
                if (!words.contains(part) && part.contains(" or "))
                    for (const QString& type : part.split(" or "))
                        words[part] << valueOf(type);
                else if (lists.contains(part))
                    words[part] = {valueOf(part)};
            }
            words[table] << heading + ' ' + names[0] + ' ' + values.join(',');
        }
    }
    return words;
}

} // namespace

const Words& guide()
{
    static const Words words = readGuide();
    return words;
}

} // namespace crossing
