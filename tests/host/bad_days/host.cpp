#include "tests/host/bad_days/host.h"

#include "tests/host/player_host.h"

#include <QRegularExpression>
#include <QSocketNotifier>

#include <iostream>

namespace bad_days {

namespace {

// Half a minute is what a statement may wait for servers. The rest is for a machine that has much else to do.
constexpr int LongestStatement = 90'000;

constexpr int Side = 640; // of the window, in pixels

std::string look(QWidget& window, int cells)
{
    const QImage image = window.grab().toImage().convertToFormat(QImage::Format_RGB32);
    std::string seen;
    for (int row = 0; row < cells; ++row)
        for (int column = 0; column < cells; ++column) {
            const int x = Side * (2 * column + 1) / (2 * cells), y = Side * (2 * row + 1) / (2 * cells);
            const QRgb color = image.pixel(x, Side - 1 - y);
            const int red = qRed(color), green = qGreen(color), blue = qBlue(color);
            constexpr int Clearly = 40;
            seen += red > std::max(green, blue) + Clearly   ? 'r'
                    : green > std::max(red, blue) + Clearly ? 'g'
                    : blue > std::max(red, green) + Clearly ? 'b'
                                                            : '.';
        }
    return seen;
}

} // namespace

Host::Host(const QString& folder, const QString& name) : trace_(folder + '/' + name + ".txt")
{
    QFile::remove(trace_);
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("QORIN_TRACE", trace_);
    environment.insert("XDG_CACHE_HOME", folder + "/cache");
    environment.insert("QT_QPA_PLATFORM", "offscreen");
    process_.setProcessEnvironment(environment);
    process_.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    process_.start("/proc/self/exe", {"--host"});
}

Host::~Host()
{
    process_.kill();
    process_.waitForFinished();
}

void Host::end()
{
    process_.closeWriteChannel();
    if (!process_.waitForFinished(LongestStatement))
        throw Fault("The host does not end");
    if (process_.exitStatus() == QProcess::CrashExit || process_.exitCode() != 0)
        throw Fault("The host crashes at its end");
}

QString Host::ask(const QString& statement)
{
    process_.write(statement.toUtf8() + '\n');
    const QDeadlineTimer limit(LongestStatement);
    while (process_.state() != QProcess::NotRunning && !limit.hasExpired()) {
        while (process_.canReadLine())
            if (const QString line = QString::fromUtf8(process_.readLine()); line.startsWith("> "))
                return line.sliced(2).chopped(1);
        process_.waitForReadyRead(1000);
    }
    throw Fault((limit.hasExpired() ? "The host hangs in: " : "The host crashes in: ") + statement);
}

QStringList Host::takeReports()
{
    static const QRegularExpression others("^ *\\d+ (IN|OUT) t=|^ *Signal ");
    QFile file(trace_);
    if (!file.open(QIODevice::ReadOnly))
        return {};
    file.seek(known_);
    const QByteArray news = file.readAll();
    known_ += news.size();
    QStringList lines = QString::fromUtf8(news).split('\n', Qt::SkipEmptyParts);
    lines.removeIf([](const QString& line) { return others.match(line).hasMatch(); });
    return lines;
}

int liveAsHost(int argumentCount, char** arguments)
{
    const QApplication application(argumentCount, arguments);
    PlayerWindow window;
    window.resize(Side, Side);
    window.show();
    const QSocketNotifier lines(0, QSocketNotifier::Read);
    QObject::connect(&lines, &QSocketNotifier::activated, &window, [&] {
        std::string line, answer;
        if (!std::getline(std::cin, line))
            return QApplication::exit(); // which leaves the window to its player
        if (line.starts_with("look "))
            answer = look(window, std::stoi(line.substr(5)));
        else if (line == "events")
            for (const std::string& event : std::exchange(window.events, {}))
                answer += event + ' ';
        else
            answer = window.run(line);
        std::cout << "> " << answer << std::endl;
    });
    return QApplication::exec();
}

} // namespace bad_days
