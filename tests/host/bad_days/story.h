// Some days of a shop: each has its weather, and a host that wants to show the catalogue. The same seed
// always tells the same story.
#pragma once

#include "tests/dice.h"
#include "tests/host/bad_days/catalogue.h"
#include "tests/host/bad_days/forecast.h"
#include "tests/host/bad_days/host.h"
#include "tests/os/flag.h"

#include <memory>
#include <optional>

namespace bad_days {

class Story {
public:
    // The catalogue's editions lie in the folder, and what the story leaves goes there, too.
    Story(const Catalogue& catalogue, const QString& folder, std::uint32_t seed);
    ~Story();

    // Throws a Fault when something does not hold that must.
    void play();

    // What has happened until now, a line for each day.
    const QStringList& text() const { return text_; }

private:
    struct Way; // in which a host gets the catalogue

    void chooseWeather();
    void publish(const QString& file, int edition);
    void makeCacheOld() const;

    void show();
    void beginAnew();
    const Way& chooseWay();
    Find openScene(const Way& way);
    Find dropThings(const Way& way);
    void runScript(const QStringList& statements);
    void save(const QString& folder);

    Find findLast(const Catalogue::Cell& files, const QString& folder, bool isForced);
    void expectWall(const std::vector<Find>& expected);
    void expectNoSecrets() const;

    // Until it finds no fault any more. Throws that when nothing else happens.
    template <class Condition>
    void waitFor(Condition findFault);

    QStringList reportsAbout(const QString& file) const;
    bool isTold(const QString& file) const;
    QString historyOf(const Catalogue::Cell& files) const;
    QString addressOf(const QString& file) const;

    const Catalogue& catalogue_;
    const QString folder_, work_;
    qorin::Dice dice_;
    QStringList text_;

    qorin::Flag mayAnswer_;
    std::unique_ptr<qorin::CatalogueServer> server_;
    Forecast forecast_;
    QList<QMap<QString, const Answer*>> weathers_; // of all days
    std::unique_ptr<Host> host_;
    bool isAgain_ = false;    // a moment after the last time
    QStringList reports_;     // since then
    QStringList savedInside_; // pictures that the player may have put into that scene, since no file has them
    QString saved_; // the folder from which the scene came that the host has saved; empty without one
};

} // namespace bad_days
