// What somebody may expect to see of a catalogue after all the days that it has had: what its server delivers
// today, and otherwise what has come before.
//
//     Forecast forecast;
//     forecast.answers["chair.qmo"] = &Answers[0];
//     forecast.fetch(Home, "chair.qmo").is            // Find::There
#pragma once

#include "tests/os/catalogue_server.h"

#include <QMap>
#include <QString>

#include <map>

namespace bad_days {

// The folder of the catalogue on its server.
inline const QString Home = "shop/";

// What a server does with a file, and what that means for whoever wants it.
struct Answer {
    qorin::Weather weather;
    enum Meaning {
        Comes,
        ComesForToday, // since nobody may keep it
        Refused,       // and nobody may use what was kept
        Fails,
        Unclear // something comes that may be taken for the file
    } meaning;
    const char* from = ""; // the folder to which it has moved
};

inline const Answer Answers[] = {
    {qorin::Fine, Answer::Comes},
    {qorin::InChunks, Answer::Comes},
    {qorin::WithoutLength, Answer::Comes},
    {qorin::AskAgain, Answer::Comes},
    {qorin::HasMoved, Answer::Comes, "moved/"},
    {qorin::IsElsewhere, Answer::Comes, "elsewhere/"},
    {qorin::KeepNothing, Answer::ComesForToday},
    {qorin::Missing, Answer::Refused},
    {qorin::Forbidden, Answer::Refused},
    {qorin::HangsUp, Answer::Fails},
    {qorin::BreaksOff, Answer::Fails},
    {qorin::BreaksOffInChunks, Answer::Fails},
    {qorin::Busy, Answer::Fails},
    {qorin::LateProxy, Answer::Fails},
    {qorin::LoginPage, Answer::Fails},
    {qorin::LeadsToLogin, Answer::Fails},
    {qorin::EndsEarly, Answer::Unclear},
};

struct Find {
    enum { There, Missing, Unclear, Unwanted } is;
    QString asked = {}, file = {}; // the folder and the name by which it was wanted
    QString from = {};             // the folder from which it came, and where it finds others
    int edition = 0;
};

class Forecast {
public:
    bool isAway = false;
    bool wantsLogin = false, knowsLogin = false; // the server, and the host
    QMap<QString, const Answer*> answers;        // by file
    QMap<QString, int> editions;                 // that the server has

    const Answer& answerFor(const QString& folder, const QString& file) const;

    // The folder is that of an address: the shop's own, or one to which a file has moved.
    Find fetch(const QString& folder, const QString& file);

    // Whether the cache has it for certain.
    bool isKept(const QString& folder, const QString& file) const;

    // As fetch, for a file that the host may have wanted, or not.
    void doubt(const QString& folder, const QString& file);

    void forgetAll() { kept_.clear(); }

private:
    std::map<QString, Find> kept_; // by address
};

} // namespace bad_days
