#include "tests/host/bad_days/story.h"

#include <QDir>
#include <QDirIterator>
#include <QElapsedTimer>
#include <QThread>
#include <QUrl>
#include <sys/xattr.h>

#include <filesystem>

namespace bad_days {

namespace {

namespace fs = std::filesystem;

constexpr int Days = 4;

// Milliseconds without anything new until nobody waits any more for what is missing. Only a fault takes it.
constexpr int LongestSilence = 15'000;

constexpr const char *Login = "anna:secret", *Secret = "secret";

} // namespace

struct Story::Way {
    enum { Server, Disk, Parts } from; // the scene, the one that the host has saved, or each thing by itself
    const char* statement;
    bool isForced = false; // models are then wanted from the shop, wherever the scene comes from
};

Story::Story(const Catalogue& catalogue, const QString& folder, std::uint32_t seed)
    : catalogue_(catalogue),
      folder_(folder),
      work_(folder + QString("/story %1").arg(seed)),
      dice_(seed)
{
    QDir(work_).removeRecursively();
    QDir().mkpath(work_ + "/shop/pictures");
    const bool hasTags = dice_.below(3) > 0, hasDates = dice_.below(3) > 0;
    forecast_.wantsLogin = dice_.below(4) == 0;
    server_ = std::make_unique<qorin::CatalogueServer>((work_ + "/shop").toStdString(),
                                                       qorin::CatalogueServer::Marks{hasTags, hasDates});
    text_ << QString("A server %1 tags, %2 dates%3")
                 .arg(hasTags ? "with" : "without", hasDates ? "with" : "without",
                      forecast_.wantsLogin ? ", that wants a login" : "");
    publish("scene.qmo", 0);
    for (const Catalogue::Cell& files : catalogue_.cells())
        for (const QString& file : files)
            publish(file, 0);
}

Story::~Story()
{
    mayAnswer_.raise(); // or the server would wait for its own end
    host_.reset();
    server_.reset();
    QDir(work_).removeRecursively();
}

// A server with dates tells editions apart by them, to the second.
void Story::publish(const QString& file, int edition)
{
    const QString place = work_ + "/shop/" + file;
    QFile::remove(place);
    QFile::copy(folder_ + QString("/%1/").arg(edition) + file, place);
    fs::last_write_time(place.toStdString(),
                        fs::file_time_type::clock::now() - std::chrono::hours(24 * (10 - edition)));
    forecast_.editions[file] = edition;
}

// Or the player would not ask for what it has.
void Story::makeCacheOld() const
{
    const fs::path cache = (work_ + "/cache/qorin3dsharp").toStdString();
    if (fs::exists(cache))
        for (const fs::directory_entry& entry : fs::directory_iterator(cache)) {
            std::error_code hasGone; // one that somebody was still writing
            fs::last_write_time(entry, fs::file_time_type::clock::now() - std::chrono::hours(1), hasGone);
        }
}

void Story::play()
{
    for (int day = 0; day < Days; ++day) {
        makeCacheOld();
        chooseWeather();
        isAgain_ = false;
        show();
        if (dice_.below(3) == 0) {
            text_.last() += "; and a moment later: ";
            isAgain_ = true;
            show();
        }
        expectNoSecrets();
    }
    host_->end();
}

// For some seconds nobody is asked for what has just come, not even for a login.
const Story::Way& Story::chooseWay()
{
    static constexpr Way ways[] = {
        {Way::Server, "Model Open"},       {Way::Server, "Model OpenAsync"},
        {Way::Server, "Model Add"},        {Way::Server, "Model AddAsync"},
        {Way::Server, "Model Open", true}, {Way::Server, "Model OpenAsync", true},
        {Way::Disk, "Model Open"},         {Way::Disk, "Model OpenAsync"},
        {Way::Disk, "Model Add"},          {Way::Parts, "Model DropObject"},
    };
    const bool mayOpenSaved =
        !saved_.isEmpty() && (!isAgain_ || !forecast_.wantsLogin || forecast_.knowsLogin);
    const Way* way = &ways[0];
    do
        way = &ways[dice_.below(std::size(ways))];
    while (way->from == Way::Disk && !mayOpenSaved);
    return *way;
}

void Story::beginAnew()
{
    if (!host_ || dice_.below(2)) {
        text_.last() += "A new process. ";
        if (host_)
            host_->end();
        host_ = std::make_unique<Host>(work_);
        forecast_.knowsLogin = false;
    }
    host_->ask("Model New");
    expectWall(std::vector<Find>(catalogue_.cells().size(), Find{Find::Unwanted}));
    host_->takeReports();
    reports_.clear();
}

void Story::chooseWeather()
{
    text_ << "";
    if (dice_.below(6) == 0) {
        text_.last() += "The cache is empty. ";
        QDir(work_ + "/cache").removeRecursively();
        forecast_.forgetAll();
    }
    QStringList files = {"scene.qmo"};
    for (const Catalogue::Cell& cell : catalogue_.cells())
        files << cell;

    if (dice_.below(3) == 0) {
        text_.last() += "There is a new edition of some files. ";
        for (const QString& file : files)
            if (dice_.below(2) && forecast_.editions[file] + 1 < Catalogue::Editions)
                publish(file, forecast_.editions[file] + 1);
    }

    const auto any = [&] { return &Answers[dice_.below(std::size(Answers))]; };
    forecast_.answers.clear();
    forecast_.isAway = false;
    switch (dice_.below(5)) {
    case 0:
        text_.last() += "The server is away. ";
        forecast_.isAway = true;
        break;
    case 1:
    case 2:
        text_.last() += "All is well. ";
        break;
    case 3: {
        const Answer* const answer = any();
        text_.last() += QString("Each file %1. ").arg(answer->weather.name);
        for (const QString& file : files)
            forecast_.answers[file] = answer;
        break;
    }
    default:
        text_.last() += "Each second file has a weather of its own. ";
        for (const QString& file : files)
            if (dice_.below(2))
                forecast_.answers[file] = any();
    }
    // Without it little else is wanted, and half of it may want anything.
    if (dice_.below(2) || forecast_.answers.value("scene.qmo", &Answers[0])->meaning == Answer::Unclear)
        forecast_.answers.remove("scene.qmo");

    weathers_ << forecast_.answers;
    forecast_.isAway ? server_->goAway() : server_->comeBack();
    server_->setWeather(
        [this, answers = forecast_.answers, wantsLogin = forecast_.wantsLogin](const std::string& file) {
            mayAnswer_.wait();
            qorin::Weather weather = answers.value(QString::fromStdString(file), &Answers[0])->weather;
            weather.wantsLogin = wantsLogin;
            return weather;
        });
}

void Story::show()
{
    beginAnew();
    const Way& way = chooseWay();
    text_.last() += QString("%1 %2%3").arg(way.statement,
                                           way.from == Way::Server ? "from the server"
                                           : way.from == Way::Disk ? "from the disk"
                                                                   : "for each thing",
                                           way.isForced ? ", with a forced path" : "");
    forecast_.knowsLogin |= way.from != Way::Disk;
    if (way.isForced) {
        host_->ask("Player SetPlanoEnabled 1");
        host_->ask("Plano SetForcedRemotePath '" + addressOf("") + "'");
    }
    const Find scene = way.from == Way::Parts ? dropThings(way) : openScene(way);
    if (scene.is == Find::There) {
        host_->ask("Object SetCurrent 'Wall'");
        for (const QString& statement : catalogue_.camera())
            host_->ask(statement);
        std::vector<Find> expected;
        for (const Catalogue::Cell& files : catalogue_.cells()) {
            const bool isPicture = files[0].endsWith(".png");
            if (way.from == Way::Parts && isPicture) {
                expected.push_back({Find::Unwanted});
            } else if (way.from == Way::Disk && isPicture && savedInside_.contains(files[0])) {
                forecast_.doubt(scene.from, files[0]);
                expected.push_back({Find::Unclear});
            } else {
                expected.push_back(findLast(files, scene.from, way.isForced));
            }
        }
        expectWall(expected);
        const bool isWhole = std::ranges::all_of(
            expected, [](const Find& find) { return find.is == Find::There || find.is == Find::Missing; });
        const bool isOfOneFolder = !way.isForced || scene.from == Home;
        if (isWhole && isOfOneFolder && way.from != Way::Parts && dice_.below(2))
            save(scene.from);
    }
    if (way.isForced) {
        host_->ask("Plano SetForcedRemotePath ''");
        host_->ask("Player SetPlanoEnabled 0");
    }
}

Find Story::dropThings(const Way& way)
{
    mayAnswer_.raise();
    host_->ask("Object[0] Name 'Wall'");
    QStringList statements;
    for (int cell = 0; cell < std::ssize(catalogue_.cells()); ++cell)
        if (const QString& file = catalogue_.cells()[cell][0]; file.endsWith(".qmo"))
            statements << way.statement + (' ' + addressOf(file)) + ',' + catalogue_.placeOf(cell);
    if (dice_.below(2))
        runScript(statements);
    else
        for (const QString& statement : statements)
            host_->ask(statement);
    return {Find::There, {}, {}, Home};
}

// Where no name server answers, each question would take long.
void Story::runScript(const QStringList& statements)
{
    text_.last() += ", in one script";
    const QString script = "Script[" + host_->ask("Script New") + "] ";
    host_->ask(script + "Code '" + statements.join(';') + "'");
    host_->ask(script + "Run");
    const QStringList news = host_->takeReports();
    reports_ += news;
    const auto isInVain = [](const QString& report) {
        return report.startsWith("The download of ") && report.contains("cannot be reached");
    };
    if (const auto questions = std::ranges::count_if(news, isInVain); questions > 1)
        throw Fault(QString("A script has asked a server %1 times that is away").arg(questions));
}

// Answers whether it is there, and where it came from.
Find Story::openScene(const Way& way)
{
    const QString statement = way.statement, scene = "'" + addressOf("scene.qmo") + "'";
    const bool isWaiting = !statement.endsWith("Async");
    // While the server keeps silent, a host that does not wait has to go on.
    mayAnswer_.clear();
    std::optional<Host> neighbour;
    if (way.from == Way::Server && dice_.below(6) == 0) {
        text_.last() += ", as another program does";
        neighbour.emplace(work_, "neighbour").ask("Model OpenAsync " + scene);
    }
    if (way.from == Way::Server && !forecast_.isAway && !isAgain_ && statement.startsWith("Model Open") &&
        dice_.below(6) == 0) {
        text_.last() += ", at the second try";
        host_->ask("Model OpenAsync " + scene);
    }
    if (isWaiting)
        mayAnswer_.raise();
    host_->takeEvents();
    const QString answer =
        host_->ask(statement + ' ' + (way.from == Way::Disk ? "'" + work_ + "/saved.qmo'" : scene));
    host_->ask("Player GetVersion");
    mayAnswer_.raise();

    QStringList events;
    if (!isWaiting)
        waitFor([&] {
            events += host_->takeEvents();
            return events.contains("ModelOpened") || events.contains("ModelLoadAsyncFailed")
                       ? QString()
                       : "No event tells how it went";
        });
    const bool isThere = isWaiting ? answer == "OK" : events.contains("ModelOpened");
    Find found = way.from == Way::Disk ? Find{Find::There, {}, "saved.qmo", saved_}
                                       : forecast_.fetch(Home, "scene.qmo");
    if (found.is == Find::Unclear)
        found.is = isThere ? Find::There : Find::Missing;
    if (isThere != (found.is == Find::There))
        throw Fault(QString("The scene is %1. Its server: %2")
                        .arg(isThere ? "there" : "missing", historyOf({"scene.qmo"})));
    if (!isThere)
        waitFor([&] { return isTold("scene.qmo") ? QString() : "Nobody tells why the scene is missing"; });
    if (neighbour)
        neighbour->end();
    return found;
}

void Story::save(const QString& folder)
{
    text_.last() += ", and saves it";
    host_->ask("Model SavePictures 0");
    if (host_->ask("Model Save '" + work_ + "/saved.qmo'") != "1")
        throw Fault("The scene cannot be saved");
    saved_ = folder;
    savedInside_.clear();
    for (const Catalogue::Cell& files : catalogue_.cells())
        if (!forecast_.isKept(folder, files[0]))
            savedInside_ << files[0];
}

// What is there of the things in a cell, each of which needs the next one.
Find Story::findLast(const Catalogue::Cell& files, const QString& folder, bool isForced)
{
    Find last{Find::There, {}, {}, folder};
    for (const QString& file : files) {
        const QString from = isForced && file.endsWith(".qmo") ? Home : last.from;
        if (last.is == Find::There)
            last = forecast_.fetch(from, file);
        else if (last.is == Find::Unclear)
            forecast_.doubt(from, file);
        // What has never come from its new place may yet be known from the old one.
        if (last.is == Find::Missing && from != Home)
            last.is = Find::Unclear;
    }
    return last;
}

void Story::expectWall(const std::vector<Find>& expected)
{
    waitFor([&] {
        const QString wall = host_->look(catalogue_.cellsInARow());
        QStringList faults;
        for (int cell = 0; cell < std::ssize(expected); ++cell) {
            const Find& find = expected[cell];
            const Catalogue::Cell& files = catalogue_.cells()[cell];
            const QChar wanted = find.is == Find::There ? Catalogue::Colors[find.edition] : '.';
            const bool isRight = find.is == Find::Unclear || wall[cell] == wanted;
            if (isRight && (find.is != Find::Missing || isTold(find.file)))
                continue;
            const QString what = isRight ? "is missing, and nobody tells why"
                                         : QString("is %1 in place of %2").arg(wall[cell], wanted);
            faults << QString("%1%2 %3. Its server: %4. Reports: %5")
                          .arg(find.asked, files.join(" with "), what, historyOf(files),
                               (reportsAbout(files.first()) + reportsAbout(files.last())).join(" | "));
        }
        return faults.isEmpty() ? QString()
                                : QString("%1 of %2: ").arg(faults.size()).arg(expected.size()) + faults[0];
    });
}

template <class Condition>
void Story::waitFor(Condition findFault)
{
    QString fault, news;
    QElapsedTimer silence;
    while (!(fault = findFault()).isEmpty()) {
        reports_ += host_->takeReports();
        if (const QString now = fault + QString::number(server_->requests()); now != news) {
            news = now;
            silence.start();
        }
        if (silence.hasExpired(LongestSilence))
            throw Fault(fault);
        QThread::msleep(5);
    }
}

// Some tell an address, and others the name as it is.
QStringList Story::reportsAbout(const QString& file) const
{
    QStringList found;
    for (const QString& report : reports_)
        for (const QString& text : {report, QUrl::fromPercentEncoding(report.toUtf8())})
            if (text.contains(file)) {
                found << text;
                break;
            }
    return found;
}

// With a reason, which stands behind the name and a colon.
bool Story::isTold(const QString& file) const
{
    return std::ranges::any_of(reportsAbout(file), [&](const QString& report) {
        return report.indexOf(": ", report.indexOf(file)) >= 0;
    });
}

// "chair.qmo works well, ends early": today's is the last.
QString Story::historyOf(const Catalogue::Cell& files) const
{
    QStringList all;
    for (const QString& file : files) {
        QStringList days;
        for (const auto& answers : weathers_)
            days << answers.value(file, &Answers[0])->weather.name;
        all << file + ' ' + days.join(", ");
    }
    return all.join("; ");
}

QString Story::addressOf(const QString& file) const
{
    QString server = QString::fromStdString(server_->address());
    if (forecast_.wantsLogin)
        server.replace("://", QString("://") + Login + '@');
    return server + '/' + Home + QUrl::toPercentEncoding(file, "/");
}

void Story::expectNoSecrets() const
{
    QDirIterator files(work_, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
    while (files.hasNext()) {
        QFile file(files.next());
        if (!file.open(QIODevice::ReadOnly))
            continue;
        QByteArray notes(1 << 16, '\0'), values;
        notes.truncate(std::max<ssize_t>(::flistxattr(file.handle(), notes.data(), notes.size()), 0));
        for (const QByteArray& note : notes.split('\0')) {
            QByteArray value(1 << 16, '\0');
            value.truncate(
                std::max<ssize_t>(::fgetxattr(file.handle(), note, value.data(), value.size()), 0));
            values += value;
        }
        if (file.readAll().contains(Secret) || values.contains(Secret))
            throw Fault("A login stands in " + file.fileName());
    }
}

} // namespace bad_days
