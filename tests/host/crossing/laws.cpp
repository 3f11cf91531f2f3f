#include "tests/host/crossing/laws.h"

#include "tests/host/crossing/guide.h"
#include "tests/host/crossing/user.h"

#include <QRegularExpression>

#include <set>

namespace crossing {

namespace {

using qorin::waitFor;

constexpr int Patience = 5000; // milliseconds

// Of two pixels in the same place: from 0 to 765, between black and white.
int greatestDifference(const QImage& a, const QImage& b)
{
    int greatest = 0;
    for (int y = 0; y < a.height(); ++y)
        for (int x = 0; x < a.width(); ++x) {
            const QColor one = a.pixelColor(x, y), other = b.pixelColor(x, y);
            greatest =
                std::max(greatest, std::abs(one.red() - other.red()) + std::abs(one.green() - other.green()) +
                                       std::abs(one.blue() - other.blue()));
        }
    return greatest;
}

// Files round places, which shifts edges a little, and may bring another one of two faces in one plane to the
// front.
bool areAlike(const QImage& a, const QImage& b)
{
    const auto coarse = [](const QImage& image) {
        return image.scaled(image.size() / 8, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    };
    return greatestDifference(coarse(a), coarse(b)) < 100;
}

bool showsWhatSnapshotShows(Scene& scene, Scene& /*reader*/)
{
    return waitFor(
        [&] {
            const QImage snapshot = scene.snapshot();
            return snapshot.isNull() || scene.look() == snapshot;
        },
        Patience);
}

bool tellsNoEndWithoutBeginning(Scene& scene, Scene& /*reader*/)
{
    std::multiset<std::string> begun;
    for (const std::string& event : scene.events)
        for (const std::string action : {"ToolAction", "ToolClick"}) {
            if (event == action + "Starting")
                begun.insert(action);
            else if (event == action + "Finished" && !begun.extract(action))
                return false;
        }
    scene.events.clear();
    return true;
}

bool hears(Scene& scene, const char* event)
{
    return waitFor([&] { return std::ranges::count(scene.events, event) > 0; }, Patience);
}

bool letsUserDrag(Scene& scene, Scene& /*reader*/)
{
    const QString tool = scene.ask("Tool GetCurrent");
    const QString before = scene.ask("Camera Orientation");
    scene.ask("Tool SetCurrent 'CameraRoll'");
    scene.events.clear();
    press(scene, Qt::LeftButton, {160, 120});
    moveTo(scene, {200, 160});
    release();
    const bool works = hears(scene, "ToolActionStarting") && hears(scene, "ToolActionFinished") &&
                       scene.ask("Camera Orientation " + before) != before;
    scene.ask("Tool SetCurrent " + tool);
    return works;
}

// How a view shows a scene, of which no file tells.
const QStringList& looks()
{
    static const QStringList all = [] {
        QStringList names;
        for (const QString& property : guide()["Property"])
            if (const QString name = property.section(' ', 0, 1);
                name.contains(QRegularExpression("^(Camera|Renderer|View) ")))
                names << name;
        return names;
    }();
    return all;
}

bool isAsItsFileShowsIt(Scene& scene, Scene& reader)
{
    if (scene.ask("Object Name").isEmpty()) // the host has deleted what it showed
        return true;
    scene.ask("Animation Recording 0"); // files open at rest
    for (const char* const symbols : {"ParentHooks", "ChildHooks", "HotSpots", "HotSegments"})
        scene.ask(QString("View %1Visible 0").arg(symbols)); // the current one looks different
    scene.ask("View RunCommand 'EditNoHooks'");
    scene.ask("View SelectionStyle None");
    if (scene.ask("Background Color") == "null") // the view's own shows, which no file has
        scene.ask("Background SetColor 1,1,1");
    if (scene.ask("Model Save 'saved.qmo'") != "1" || reader.ask("Model Open 'saved.qmo'") != "OK")
        return false;
    reader.ask("Object SetCurrent '" + scene.ask("Object Name") + '\'');
    for (const QString& look : looks())
        reader.ask(look + ' ' + scene.ask(look));
    bool isAlike = areAlike(reader.snapshot(), scene.snapshot());
    // What a view goes by when it looks for the whole scene.
    for (Scene* const shown : {&scene, &reader})
        shown->ask("Camera DefaultView");
    isAlike = isAlike && areAlike(reader.snapshot(), scene.snapshot());
    scene.ask("View SelectionStyle Highlight");
    return isAlike;
}

// What somebody who looks at a scene does first. No snapshot has these, or waits for them.
constexpr const char* Preparations[] = {
    "View FullScreen 0",           "View AxesStyle None",           "Renderer Antialiasing Auto",
    "View RunCommand 'ClearMove'", "View RunCommand 'ClearRotate'", "View RunCommand 'FlybyOffCmd'"};

constexpr struct {
    const char* text;
    bool (*holds)(Scene& scene, Scene& reader);
} Laws[] = {
    {"The window shows what a snapshot shows", showsWhatSnapshotShows},
    {"No event tells of an end without its beginning", tellsNoEndWithoutBeginning},
    {"The user can drag, and the host hears of it", letsUserDrag},
    {"The scene looks as another player shows its file", isAsItsFileShowsIt},
};

} // namespace

QString findBrokenLaw(Scene& scene, Scene& reader)
{
    for (const char* const statement : Preparations)
        scene.ask(statement);
    for (const auto& law : Laws)
        if (!law.holds(scene, reader))
            return law.text;
    return {};
}

} // namespace crossing
