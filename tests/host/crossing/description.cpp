#include "tests/host/crossing/description.h"

#include "tests/host/crossing/guide.h"

namespace crossing {

QStringList describe(Scene& scene, const QStringList& classes)
{
    QStringList lines;
    const auto ask = [&](const QString& question) { lines << question + " -> " + scene.ask(question); };
    for (const QString& property : guide()["Property"]) {
        const QString element = property.section(' ', 0, 0), word = property.section(' ', 1, 1);
        const QString className = element.section('[', 0, 0);
        if (!classes.contains(className))
            continue;
        if (element == className)
            ask(className + ' ' + word);
        else
            for (int i = 0; i < scene.ask(className + " GetCount").toInt(); ++i)
                ask(QString("%1[%2] %3").arg(className).arg(i).arg(word));
    }
    return lines;
}

} // namespace crossing
