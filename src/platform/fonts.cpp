#include "platform/fonts.h"

#include <QFontDatabase>
#include <QStringList>

namespace qorin {

namespace {

// Qt tells families of one name apart by their makers, "Nimbus Sans [urw]". Documents know the name alone.
QString withoutMaker(const QString& family)
{
    const qsizetype maker = family.lastIndexOf(QStringLiteral(" ["));
    return maker > 0 && family.endsWith(u']') ? family.left(maker) : family;
}

// Qt also lists private fonts, bitmaps, and names such as "Sans Serif" that stand for the desktop's choice.
bool isForDocuments(const QString& family)
{
    return QFontDatabase::hasFamily(family) && QFontDatabase::isSmoothlyScalable(family) &&
           !QFontDatabase::isPrivateFamily(family);
}

} // namespace

std::vector<Str> fontFamilies()
{
    QStringList names;
    for (const QString& family : QFontDatabase::families())
        if (isForDocuments(family))
            names.append(withoutMaker(family));
    names.removeDuplicates();
    names.sort(Qt::CaseInsensitive);

    std::vector<Str> result;
    for (const QString& name : names)
        result.push_back(name.toStdString());
    return result;
}

bool fontExists(const Str& family) { return QFontDatabase::hasFamily(QString::fromStdString(family)); }

} // namespace qorin
