// A program with a player, which another one tells what to do: so it can begin anew, and what it forgets is
// what a new process forgets.
//
//     Host host(folder);
//     host.ask("Model Open 'shop.qmo'");       // "OK"
//     host.look(5);                            // "rr.gr": what stands in each cell of a wall with 5 x 5
//     host.takeEvents();                       // "ModelOpened"
#pragma once

#include <QProcess>
#include <QString>
#include <QStringList>

#include <stdexcept>

namespace bad_days {

// What a story ends with when a law does not hold.
struct Fault : std::runtime_error {
    explicit Fault(const QString& text) : std::runtime_error(text.toStdString()) {}
};

class Host {
public:
    // The cache is in that folder, and its trace under that name.
    explicit Host(const QString& folder, const QString& name = "host");
    ~Host();

    // Lets it end by itself, whatever is still under way. Throws when it does not, or not well.
    void end();

    // Throws when the answer takes longer than anything may hold a window.
    QString ask(const QString& statement);
    QStringList takeEvents() { return ask("events").split(' ', Qt::SkipEmptyParts); }

    // The red, green and blue things, row by row from below; a dot where there is none.
    QString look(int cellsInARow) { return ask(QString("look %1").arg(cellsInARow)); }

    // What its players have reported since the last call.
    QStringList takeReports();

private:
    QProcess process_;
    const QString trace_;
    qsizetype known_ = 0; // bytes of the trace
};

// The program itself.
int liveAsHost(int argumentCount, char** arguments);

} // namespace bad_days
