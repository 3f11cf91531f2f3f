#include "tests/host/compare/witness.h"

#include "tests/host/compare/record.h"
#include "tests/host/crossing/description.h"

#include <QDirIterator>
#include <QFileDialog>
#include <QLabel>
#include <QRegularExpression>

#include <cstdio>

namespace compare {

using crossing::Scene;

namespace {

// These take long, and are asked again only when the scene has changed.
const QStringList OfScene = {"Background",     "ChildHook",         "Color",  "HotSpot",    "Instance",
                             "LightSource",    "Material",          "Object", "ParentHook", "Picture",
                             "RealisticLight", "RealisticLighting", "Script", "WorkLight",  "WorkLighting"};
const QStringList Others = {"Animation", "Camera", "Model", "Plano", "Renderer", "ToolsPreferences", "View"};

// What no property tells.
const QStringList Questions = {
    "Object GetCount",   "Instance GetCount",       "Instance GetCurrent", "Material GetCount",
    "Picture GetCount",  "Object GetDimensions",    "Tool GetName",        "UI GetActivity",
    "Plano GetProdName", "Plano GetShelfThickness", "Plano GetShelfDist",  "Plano GetGenericProduct"};

void tell(QString fact)
{
    static const QRegularExpression server("http://127\\.0\\.0\\.1:\\d+"); // each has another port
    fact.remove(QDir::currentPath() + '/').replace(server, "SERVER").replace('\n', ' ').replace('\t', ' ');
    std::printf("%c%s\n", FactMark, qPrintable(fact));
    std::fflush(stdout);
}

// Until the player has done what it does by itself after a statement or a gesture.
void settle(Scene& scene)
{
    scene.ask("Player RefreshPeriod 5");
    qorin::waitFor([&, before = scene.refreshes] { return scene.refreshes > before + 2; }, 200);
}

// Coarse, since edges may lie differently.
QString describePicture(Scene& scene)
{
    const QImage coarse = scene.snapshot()
                              .scaled(PictureSize, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
                              .convertToFormat(QImage::Format_RGB888);
    QByteArray pixels;
    for (int y = 0; y < coarse.height(); ++y)
        pixels.append(reinterpret_cast<const char*>(coarse.constScanLine(y)), 3 * coarse.width());
    return PictureMark + QString::fromLatin1(pixels.toHex());
}

// The words of a page, without what they look like.
QStringList linesOf(const QByteArray& text)
{
    static const QRegularExpression tags("<[^>]*>|&nbsp;");
    QStringList lines = QString::fromUtf8(text).replace(tags, "\n").split('\n');
    lines.removeIf([](const QString& line) { return line.trimmed().isEmpty(); });
    return lines;
}

} // namespace

Witness::Witness() { qputenv("QORIN_TRACE", trace_.fileName().toUtf8()); }

void Witness::hear(const QString& statement, const QString& answer)
{
    constexpr int Long = 300; // such as a model in a text, which may be written in several ways
    if (answer.size() < Long)
        tell(statement.left(Long) + " -> " + answer);
}

void Witness::see(const QWidget& dialog)
{
    QStringList texts = {dialog.windowTitle()};
    if (!qobject_cast<const QFileDialog*>(&dialog)) // which is Qt's
        for (const QLabel* const label : dialog.findChildren<QLabel*>())
            texts += label->text();
    tell("a box: " + texts.join(' '));
}

void Witness::lineEnds(Scene& main, Scene& other)
{
    settle(main);
    tellEvents(main, "");
    tellEvents(other, "the other window: ");
    tellLog();
    tellFiles();
    tellChanges(main, "");
    tellChanges(other, "the other window: ");
    trace_.seek(trace_.size()); // past the questions
}

void Witness::tellEvents(Scene& scene, const QString& whose)
{
    QMap<QString, int> times;
    for (const std::string& event : std::exchange(scene.events, {}))
        if (const QString text = QString::fromStdString(event); ++times[text] <= 3)
            tell(whose + "the event " + text);
        else if (times[text] == 4)
            tell(whose + "the event " + text + " again and again");
}

void Witness::tellLog()
{
    if (!trace_.isOpen() && !trace_.open(QIODevice::ReadOnly))
        qFatal("The players write no log");
    static const QRegularExpression others("^[^\n]* (\\d+ (IN|OUT) t=.*?\"|(Signal|Event) [^\n]*)$\n",
                                           QRegularExpression::MultilineOption |
                                               QRegularExpression::DotMatchesEverythingOption);
    for (const QString& line :
         QString::fromUtf8(trace_.readAll()).remove(others).split('\n', Qt::SkipEmptyParts))
        tell("the log: " + line);
}

void Witness::tellFiles()
{
    for (QDirIterator all(".", QDir::Files, QDirIterator::Subdirectories); all.hasNext();) {
        QFile file(all.next());
        const QString name = file.fileName().mid(2);
        if (name.startsWith("qorin") || !file.open(QIODevice::ReadOnly)) // the cache
            continue;
        const QByteArray content = file.readAll();
        if (std::exchange(files_[name], content) == content)
            continue;
        const bool isText = name.endsWith(".html") || name.endsWith(".txt");
        tell("the file " + name);
        if (isText)
            for (const QString& line : linesOf(content))
                tell(name + ": " + line);
    }
}

void Witness::tellChanges(Scene& scene, const QString& whose)
{
    QStringList answers = crossing::describe(scene, Others);
    for (const QString& question : Questions)
        answers << question + " -> " + scene.ask(question);
    const QString version = scene.ask("Model GetVersion") + '/' + scene.ask("Camera GetVersion");
    if (std::exchange(known_[whose], version) != version)
        answers << crossing::describe(scene, OfScene);
    answers << describePicture(scene);
    for (const QString& answer : answers) {
        const QString question = whose + answer.section(" -> ", 0, 0);
        if (std::exchange(known_[question], answer) != answer)
            tell(whose + answer);
    }
}

} // namespace compare
