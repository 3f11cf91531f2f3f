#include "tests/host/crossing/stage.h"

#include "tests/host/crossing/description.h"
#include "tests/host/crossing/guide.h"
#include "tests/host/crossing/user.h"

#include <QDir>
#include <QRegularExpression>
#include <QScopedValueRollback>
#include <QTimer>

#include <algorithm>
#include <cstdio>
#include <functional>

namespace crossing {

namespace {

QPoint toPoint(const QString& text)
{
    const QStringList numbers = text.split(',');
    return {numbers[0].toInt(), numbers.value(1).toInt()};
}

// All that undo brings back.
QStringList describeScene(Scene& scene)
{
    return describe(scene, {"Background", "WorkLighting", "Object", "Instance", "Material", "Color",
                            "LightSource", "WorkLight", "ParentHook", "ChildHook"});
}

// What the things there wear, which may be materials of the other window.
QStringList describeMaterials(Scene& scene)
{
    QStringList materials;
    for (int i = 0; i < scene.ask("Instance GetCount").toInt(); ++i)
        materials << scene.ask(QString("Instance[%1] Material").arg(i));
    return materials;
}

Qt::Key toKey(const QString& name)
{
    static const QMap<QString, Qt::Key> keys = {{"Escape", Qt::Key_Escape},   {"Delete", Qt::Key_Delete},
                                                {"Space", Qt::Key_Space},     {"Up", Qt::Key_Up},
                                                {"Control", Qt::Key_Control}, {"Shift", Qt::Key_Shift}};
    return keys.value(name, Qt::Key_A);
}

// What the guide's shelf needs for all that may happen to it.
constexpr const char* More[] = {"Instance[1] CatchMaterial 1",
                                "Instance[3] CatchMaterial 1",
                                "ParentHook New",
                                "ParentHook[0] Position 0.05,0.05,0.22",
                                "ParentHook New",
                                "ParentHook[1] Position 0.05,0.05,0.72",
                                "Object SetCurrent 'Packets'",
                                "Instance[1] CatchMaterial 1",
                                "ChildHook New",
                                "Object['DUMMY'] Delete",
                                "Object['Packets'] Save 'part.qmo'",
                                "Model Save 'shelf.qmo'"};

// And not a dialog, a full screen, or the host's window without a view.
bool isViewAt(const Scene& scene, QPoint point)
{
    const QWidget* const widget = QApplication::widgetAt(scene.mapToGlobal(point));
    return !openDialog() && widget && widget != &scene && scene.isAncestorOf(widget);
}

bool showsTooltip(const Scene& scene)
{
    return std::ranges::any_of(scene.findChildren<QWidget*>(), [](const QWidget* widget) {
        return widget->windowType() == Qt::ToolTip && widget->isVisible();
    });
}

QPair<QString, QString> cutWord(const QString& text)
{
    return {text.section(' ', 0, 0), text.section(' ', 1)};
}

void write(const QString& fileAndText)
{
    auto [name, text] = cutWord(fileAndText);
    QFile file(name);
    if (!file.open(QIODevice::WriteOnly))
        qFatal("%s cannot be written", qPrintable(name));
    file.write(text.replace("\\t", "\t").replace("\\n", "\n").toUtf8());
}

} // namespace

Stage::Stage(Audience& audience) : audience_(audience)
{
    qputenv("XDG_CACHE_HOME", folder_.path().toUtf8());
    QDir::setCurrent(folder_.path());
    for (const char* const folder : {"pictures", "day/a", "day/b"})
        QDir().mkpath(folder);
    reader_ = std::make_unique<Scene>("Reader", QPoint(400, 400));
    for (const QString& statement : guide()["Shelf"])
        reader_->ask(statement);
    for (const char* const statement : More)
        reader_->ask(statement);
    QFile file("shelf.qmo");
    if (!file.open(QIODevice::ReadOnly))
        qFatal("There is no shelf to play with");
    const QByteArray shelf = file.readAll();
    for (const char* const statement : {"Script New", "Script[0] Code 'Model Open ''door.qmo'''",
                                        "Model OnMouseOverScript 0", "Model Save 'door.qmo'"})
        reader_->ask(statement);
    QFile cut("cut.qmo");
    if (!cut.open(QIODevice::WriteOnly) || cut.write(shelf.chopped(200)) < 0)
        qFatal("There is no cut shelf to play with");
    server_ = std::make_unique<qorin::Server>([this, model = shelf.toStdString()](const std::string&) {
        mayServe_.wait();
        return "HTTP/1.1 200 OK\r\n\r\n" + model;
    });

    replaceLost();
    list_.setGeometry(0, 400, 50, 50);
    list_.show();
}

Stage::~Stage() { mayServe_.raise(); }

// Players that the host has destroyed.
void Stage::replaceLost()
{
    const auto replace = [](std::unique_ptr<Scene>& scene, const char* name, QPoint place) {
        if (scene && !scene->ask("Player GetVersion").isEmpty())
            return;
        scene = std::make_unique<Scene>(name, place);
        scene->ask("Model Open 'shelf.qmo'");
        qorin::waitFor([&] { return std::ranges::count(scene->events, "ModelOpened") > 0; });
    };
    replace(main_, "Main", {0, 0});
    replace(other_, "Other", {400, 0});
}

QString Stage::play(const QStringList& story)
{
    story_ = story;
    playInDialogs();
    while (!story_.isEmpty() && fault_.isEmpty())
        playNext();
    return fault_;
}

void Stage::playNext()
{
    const QString deeds = story_.takeFirst();
    // For whoever wants to know where it ends.
    std::printf("%s\n", qPrintable(deeds));
    std::fflush(stdout);
    play(*main_, deeds);
    audience_.lineEnds(*main_, *other_);
}

void Stage::playInDialogs()
{
    if (QPointer<QWidget> dialog = QApplication::activeModalWidget(); dialog && dialog != dialog_) {
        const QScopedValueRollback now(dialog_, dialog);
        audience_.see(*dialog);
        QTimer::singleShot(1, &list_, [this] { playInDialogs(); }); // another one may open in front of it
        while (dialog && dialog->isVisible() && !isChecking_ && !isComparing_ && fault_.isEmpty() &&
               !story_.isEmpty() && story_[0] != "check")
            playNext();
        if (dialog && dialog->isVisible())
            closeDialogs();
    } else
        QTimer::singleShot(1, &list_, [this] { playInDialogs(); });
}

void Stage::play(Scene& scene, const QString& deeds)
{
    const auto [word, rest] = cutWord(deeds);
    if (word == "other")
        return play(*other_, rest);
    if (word == "on") {
        const auto [event, answer] = cutWord(rest);
        return playLater(scene, event, answer);
    }
    for (const QString& deed : deeds.split("; "))
        playDeed(scene, deed);
}

void Stage::playLater(Scene& scene, const QString& event, const QString& deeds)
{
    scene.onEvent = [=, this, &scene, done = false](const std::string& heard) mutable {
        if (heard == event.toStdString() && !std::exchange(done, true))
            play(scene, deeds);
    };
}

void Stage::playDeed(Scene& scene, const QString& deed)
{
    const auto [word, rest] = cutWord(deed);
    if (!word[0].isLower()) {
        run(scene, deed);
        return;
    }
    const QPoint point = toPoint(rest);
    const QMap<QString, std::function<void()>> verbs = {
        {"size", [&] { scene.resize(point.x(), point.y()); }},
        {"hide", [&] { scene.hide(); }},
        {"show", [&] { scene.showNormal(); }},
        {"minimise", [&] { scene.showMinimized(); }},
        {"press", [&] { press(scene, Qt::LeftButton, point); }},
        {"move", [&] { moveTo(scene, point); }},
        {"release", [] { release(); }},
        {"menu", [&] { press(scene, Qt::RightButton, point), release(); }},
        {"right", [&] { clickRight(scene, point); }},
        {"choose", [&] { choose(rest); }},
        {"type", [&] { type(rest); }},
        {"take", [&] { take(scene, rest); }},
        {"box", [&] { saveBox(rest); }},
        {"write", [&] { write(rest); }},
        {"key", [&] { keyDown(toKey(rest)), keyUp(toKey(rest)); }},
        {"hold", [&] { keyDown(toKey(rest)); }},
        {"lift", [&] { keyUp(toKey(rest)); }},
        {"paint", [&] { paint(scene, point); }},
        {"stock", [&] { stock(scene, point); }},
        {"turn", [&] { turn(); }},
        {"rest", [&] { letRest(scene); }},
        {"serve", [&] { serve(scene); }},
        {"remember", [&] { remember(scene); }},
        {"undo", [&] { undo(scene); }},
        {"same", [&] { expectRemembered(scene, "Something changes that nobody has touched"); }},
        {"quit", [&] { DestroyQorinPlayer(scene.player); }},
        {"check", [&] { check(); }},
    };
    const auto verb = verbs.find(word);
    if (verb == verbs.end())
        qFatal("Nobody knows what this means: %s", qPrintable(deed));
    (*verb)();
}

void Stage::run(Scene& scene, QString statement)
{
    static const QRegularExpression question("<([A-Z][^>]+)>");
    if (const auto asked = question.match(statement); asked.hasMatch())
        statement.replace(asked.capturedStart(), asked.capturedLength(),
                          besideOf(scene).ask(asked.captured(1)));
    audience_.hear(statement, scene.ask(statement.replace("SERVER", nextAddress())));
}

// Each time another one, or the second load would find it in the cache.
QString Stage::nextAddress() { return QString("%1/%2").arg(server_->address().c_str()).arg(++addresses_); }

void Stage::take(Scene& scene, const QString& statement)
{
    press(list_, Qt::LeftButton, list_.rect().center());
    run(scene, statement);
}

void Stage::saveBox(const QString& description)
{
    const auto [file, rest] = cutWord(description);
    const auto [size, properties] = cutWord(rest);
    const QStringList lengths = size.split(',');
    const QString half = QString("%1,%2,%3").arg(lengths[0].toInt() / -2.).arg(lengths[1].toInt() / -2.);
    for (const QString& statement :
         {QString("Model Open 'shelf.qmo'"), QString("Object New"), QString("Object SetCurrent 'OBJECT'"),
          QString("Instance New 'Box'"), "Instance[0] Scales " + size,
          "Instance[0] Position " + half.arg(lengths[2].toInt() / -2.),
          "Object['OBJECT'] UserData '" + properties + '\'',
          "Object['OBJECT'] Name '" + file.chopped(4) + '\'', "Object Save '" + file + '\''})
        reader_->ask(statement);
}

void Stage::turn()
{
    // An event that the host deals with keeps "Refresh" away, so there is no better sign.
    const QDeadlineTimer end(30);
    qorin::waitFor([&] { return end.hasExpired(); });
    for (const Scene* const scene : {main_.get(), other_.get()})
        if (scene && (!scene->isVisible() || scene->isMinimized()) && showsTooltip(*scene))
            fault_ = "A tooltip stays without its window";
}

void Stage::paint(Scene& scene, QPoint point)
{
    release(); // of what may be in hand
    turn();    // a scene that nobody has seen yet still moves when the window gets another size
    if (!isViewAt(scene, point))
        return;
    const QString material = "Material[" + scene.ask("Material New") + ']'; // that nothing has yet
    scene.ask(material + " DragDrop");
    press(scene, Qt::RightButton, point);
    release();
    moveTo(scene, {scene.width() - point.x(), scene.height() - point.y()});
    turn();
    press(list_, Qt::LeftButton, list_.rect().center());
    release();
    turn();
    remember(scene);
    scene.ask(material + QString(" Drop %1,%2").arg(point.x()).arg(point.y()));
    expectRemembered(scene, "A click drops something elsewhere than a statement");
}

void Stage::stock(Scene& scene, QPoint point)
{
    scene.onEvent = nullptr;
    release();
    turn();
    scene.ask("Plano AddGenericProduct");
    if (!isViewAt(scene, point) ||
        scene.ask("UI GetActivity") != "PlanoSODragWorldYZ") // there is no planogram
        return;
    const int before = scene.ask("Instance GetCount").toInt();
    press(scene, Qt::LeftButton, point);
    release();
    turn();
    if (const int now = scene.ask("Instance GetCount").toInt();
        now > before && scene.ask("Instance GetCurrent").toInt() != now - 1)
        fault_ = "What has been dropped is not the current thing";
}

void Stage::letRest(Scene& scene)
{
    scene.onEvent = nullptr;
    constexpr int Most = 10; // that a busy machine may still have on the way
    for (int turns = 0; turns < Most; ++turns) {
        scene.events.clear();
        turn();
        if (std::ranges::count(scene.events, "ModelOpened") == 0)
            return;
    }
    fault_ = "Scenes open while nobody does anything";
}

void Stage::serve(Scene& scene)
{
    const auto countLoads = [&] {
        return std::ranges::count_if(scene.events, [](const std::string& event) {
            return event == "ModelOpened" || event == "ModelLoadAsyncFailed";
        });
    };
    turn(); // an event of an earlier load may still wait
    mayServe_.raise();
    // Nothing tells that a load has been given up.
    qorin::waitFor([&, before = countLoads()] { return countLoads() > before; }, 3000);
    mayServe_.clear();
}

void Stage::remember(Scene& scene)
{
    scene.onEvent = nullptr;                            // it could do more than the user
    for (const char* const motion : {"Move", "Rotate"}) // takes along what is dragged
        scene.ask(QString("View RunCommand 'Clear%1'").arg(motion));
    remembered_ = describeScene(scene);
    isComparing_ = true;
    worn_ = describeMaterials(besideOf(scene));
}

void Stage::undo(Scene& scene)
{
    if (describeScene(scene) != remembered_)
        scene.ask("Model Undo");
    expectRemembered(scene, "Undo does not lead back");
}

Scene& Stage::besideOf(const Scene& scene) { return &scene == main_.get() ? *other_ : *main_; }

void Stage::expectRemembered(Scene& scene, const QString& otherwise)
{
    isComparing_ = false;
    if (describeMaterials(besideOf(scene)) != worn_)
        fault_ = "Things in the other window look different";
    const QStringList now = describeScene(scene);
    if (const auto change = std::ranges::mismatch(now, remembered_); now != remembered_)
        fault_ = otherwise + ": " + (change.in1 == now.end() ? "less than before" : *change.in1);
}

void Stage::check()
{
    const QScopedValueRollback now(isChecking_, true);
    for (Scene* const scene : {main_.get(), other_.get()}) {
        scene->onEvent = nullptr;
        scene->ask("View FullScreen 0"); // it would lie over the other one
    }
    closeDialogs();
    press(list_, Qt::LeftButton, list_.rect().center()); // lets go of what is still in hand
    turn();
    release();
    turn();
    replaceLost();
    for (Scene* const scene : {main_.get(), other_.get()})
        if (fault_.isEmpty())
            fault_ = audience_.check(*scene, *reader_);
}

} // namespace crossing
