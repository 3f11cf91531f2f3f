// A small program with a player in its window.
//
//     host [script]
//     host --planogram
//
// It runs the statements of the script, which are separated by ';' or line breaks, and prints every result
// and every event. A result of nothing is shown too: it may be all there is to say, or a mistake in the
// statement. Without a script it builds a small shop, saves it as shop.qmo, opens that, and asks the player
// about it. Below the player you choose what the mouse does, and type statements. Without a display the
// program runs offscreen, writes what the player shows to pane.png, and ends.
//
// With --planogram it opens a shop to be planned: move products, shelves and bays, and drop new products on
// the shelves.
#include "planogram.h"
#include "shop.h"

#include <QApplication>
#include <QComboBox>
#include <QFile>
#include <QLineEdit>
#include <QPushButton>
#include <QRegularExpression>
#include <QTemporaryDir>
#include <QTimer>
#include <QVBoxLayout>
#include <QWidget>
#include <qorin3dsharp.h>

#include <cstdio>
#include <cstring>

// Takes the shop to a file and back, looks at it, and asks what there is to know.
static const char ShopScript[] = "Model Save 'shop.qmo'\n"
                                 "Model Open 'shop.qmo'\n"
                                 "Camera Position 3.3,0.25,1.7\n"
                                 "Camera LookAt 0.2,1.5,0.95\n"
                                 "Camera FieldOfView 58\n"
                                 "Player GetVersion\n"
                                 "Object GetCount\n"
                                 "Object Name\n"
                                 "Object GetDimensions\n"
                                 "Object GetStats PolygonCount\n"
                                 "Instance GetCount\n"
                                 "Instance[2] Object\n"
                                 "Instance[2] Position\n"
                                 "Material GetCount\n"
                                 "Player Tell 'The shop is open'\n";

static QString run(void* player, const QString& statement)
{
    char16_t* result = QorinPlayerDo(player, statement.toUtf8().constData());
    const QString text = QString::fromUtf16(result);
    QorinFreeText(result);
    return text;
}

static void* asking = nullptr; // the player, whose events may be questions

static int printEvent(void* /*hostWindow*/, const char* text)
{
    const QByteArrayView event(text);
    if (event == "Refresh") // comes many times a second, for hosts that animate something
        return 0;
    std::printf("event: %s\n", text);
    std::fflush(stdout);
    // There is no database here. Without an answer the player would wait for one.
    if (event.startsWith("ExecuteDBQueryCommand"))
        run(asking, "Plano DBQueryCommandOK");
    else if (event.startsWith("ExecuteDBNonQueryCommands"))
        run(asking, "Plano DBCommandOK");
    return 0;
}

static void runScript(void* player, const QString& script)
{
    static const QRegularExpression statements("('[^'\r\n]*'|[^;\r\n])+"); // and scripts in quotes
    for (const QRegularExpressionMatch& part : statements.globalMatch(script)) {
        const QString statement = part.captured().trimmed();
        if (statement.isEmpty())
            continue;
        const QString result = run(player, statement);
        std::printf("%s -> %s\n", qPrintable(statement), result.isEmpty() ? "(nothing)" : qPrintable(result));
    }
    std::fflush(stdout);
}

using Choices = std::vector<std::pair<const char*, const char*>>;

// The mouse tools that a newcomer wants first.
static const Choices Tools = {{"Turn the scene", "CameraOrbit"},
                              {"Go forward and back", "CameraMove"},
                              {"Go sideways, up and down", "CameraFrontalMove"},
                              {"Look around", "CameraLookAt"},
                              {"Zoom", "CameraZoom"},
                              {"Move a thing along the wall", "InstanceFrontalPlaneMove"},
                              {"Move a thing on the floor", "InstanceHorizontalPlaneMove"}};
static const Choices PlannerTools = {{"Move products", "PlanoSODragWorldYZ"},
                                     {"Move shelves", "PlanoMoveShelfWorldZ"},
                                     {"Move bays", "PlanoMoveBay"},
                                     {"Turn the scene", "CameraOrbit"},
                                     {"Zoom", "CameraZoom"}};
static const Choices PlannerButtons = {
    {"New bay", "Plano AddBay"}, {"Schematic", "Plano ToggleSchematicView"}, {"Undo", "Model Undo"}};

static QComboBox* newToolChoice(void* player, const Choices& tools, const QString& statement)
{
    auto* choice = new QComboBox;
    for (const auto& [text, tool] : tools)
        choice->addItem(text, tool);
    const auto choose = [=] { run(player, statement.arg(choice->currentData().toString())); };
    QObject::connect(choice, &QComboBox::currentIndexChanged, choose);
    choose();
    return choice;
}

// A new product is in the user's hand from the press of its button until he lets go of it above a shelf.
static void addPlannerButtons(QLayout& controls, void* player)
{
    auto* const product = new QPushButton("New product");
    QObject::connect(product, &QPushButton::pressed, [=] { run(player, "Plano AddGenericProduct"); });
    controls.addWidget(product);
    for (const auto& [text, statement] : PlannerButtons) {
        auto* const button = new QPushButton(text);
        QObject::connect(button, &QPushButton::clicked, [=, what = statement] { run(player, what); });
        controls.addWidget(button);
    }
}

static QLineEdit* newStatementLine(void* player)
{
    auto* line = new QLineEdit;
    line->setPlaceholderText("A statement, such as: Camera Position");
    QObject::connect(line, &QLineEdit::returnPressed, [=] {
        runScript(player, line->text());
        line->selectAll();
    });
    return line;
}

int main(int argc, char** argv)
{
    if (qEnvironmentVariableIsEmpty("DISPLAY") && qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);

    const bool isPlanogram = argc > 1 && std::strcmp(argv[1], "--planogram") == 0;
    QString script;
    if (argc > 1 && !isPlanogram) {
        QFile file(argv[1]);
        if (!file.open(QIODevice::ReadOnly)) {
            std::fprintf(stderr, "Cannot read %s\n", argv[1]);
            return 1;
        }
        script = QString::fromUtf8(file.readAll());
    }

    QWidget window;
    window.setWindowTitle("A program with a player");
    window.resize(800, 640);
    auto* const place = new QWidget; // the player fills it
    auto* const layout = new QVBoxLayout(&window);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(place, 1);
    void* player = CreateQorinPlayer(reinterpret_cast<void*>(place->winId()), printEvent, nullptr, ".");
    if (!player) {
        std::fprintf(stderr, "There can be no player in this window\n");
        return 1;
    }
    asking = player;
    auto* const controls = new QHBoxLayout;
    if (isPlanogram) {
        controls->addWidget(newToolChoice(player, PlannerTools, "UI SetActivity %1"));
        addPlannerButtons(*controls, player);
    } else {
        controls->addWidget(newToolChoice(player, Tools, "Tool SetCurrent '%1'"));
    }
    controls->addWidget(newStatementLine(player), 1);
    layout->addLayout(controls);
    window.show();
    const QTemporaryDir labels;
    const Run runStatement = [&](const QString& statement) { return run(player, statement); };
    if (isPlanogram) {
        buildPlanogram(runStatement, labels.path());
    } else if (argc == 1) {
        buildShop(runStatement, labels.path());
        script = ShopScript;
    }
    runScript(player, script);

    if (QGuiApplication::platformName() == "offscreen") {
        // Events come from the event loop, so it gets a moment.
        QTimer::singleShot(500, &application, [&] {
            const bool written = place->grab().save("pane.png");
            std::printf(written
                            ? "No display: the player ran offscreen, and pane.png shows it\n"
                            : "No display: the player ran offscreen, but pane.png could not be written\n");
            QApplication::exit(written ? 0 : 1);
        });
    }
    const int status = QApplication::exec();
    DestroyQorinPlayer(player);
    return status;
}
