// A small program with a player in its window.
//
//     host [script]
//
// It runs the statements of the script, which are separated by ';' or line breaks, and prints every result
// and every event. Without a display it runs offscreen, writes what the player shows to pane.png, and ends.
#include <QApplication>
#include <QFile>
#include <QRegularExpression>
#include <QTimer>
#include <QWidget>
#include <qorin3dsharp.h>

#include <cstdio>
#include <cstring>

static const char BuiltInScript[] = "Player GetVersion\n"
                                    "Color New\n"
                                    "Color[0] Name 'Sunset'\n"
                                    "Color['Sunset'] RGB 1,0.5,0.2\n"
                                    "Color['Sunset'] RGB\n"
                                    "Player Tell 'Hello from the player'\n";

static int printEvent(void* /*hostWindow*/, const char* text)
{
    if (std::strcmp(text, "Refresh") == 0) // comes many times a second, for hosts that animate something
        return 0;
    std::printf("event: %s\n", text);
    std::fflush(stdout);
    return 0;
}

static void runStatement(void* player, const QString& statement)
{
    char16_t* result = QorinPlayerDo(player, statement.toUtf8().constData());
    const QString text = QString::fromUtf16(result);
    QorinFreeText(result);
    if (!text.isEmpty())
        std::printf("%s -> %s\n", qPrintable(statement), qPrintable(text));
}

static void runScript(void* player, const QString& script)
{
    static const QRegularExpression separators("[;\r\n]");
    for (const QString& statement : script.split(separators)) {
        if (!statement.trimmed().isEmpty())
            runStatement(player, statement.trimmed());
    }
    std::fflush(stdout);
}

int main(int argc, char** argv)
{
    if (qEnvironmentVariableIsEmpty("DISPLAY") && qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);

    QString script = BuiltInScript;
    if (argc > 1) {
        QFile file(argv[1]);
        if (!file.open(QIODevice::ReadOnly)) {
            std::fprintf(stderr, "Cannot read %s\n", argv[1]);
            return 1;
        }
        script = QString::fromUtf8(file.readAll());
    }

    QWidget window;
    window.setWindowTitle("A program with a player");
    window.resize(800, 600);
    void* player = CreateQorinPlayer(reinterpret_cast<void*>(window.winId()), printEvent, nullptr, ".");
    if (!player) {
        std::fprintf(stderr, "There can be no player in this window\n");
        return 1;
    }
    window.show();
    runScript(player, script);

    if (QGuiApplication::platformName() == "offscreen") {
        // Events come from the event loop, so it gets a moment.
        QTimer::singleShot(500, &application, [&] {
            const bool written = window.grab().save("pane.png");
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
