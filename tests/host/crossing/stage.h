// Plays a story: a host with two players side by side, a user with a mouse and a keyboard, and a slow server.
//
// What begins with a capital letter is a statement for the player. All else says what the host does with its
// window, and what the user does, by real events that Qt gives to whom they belong:
//
//     size 320,240; hide; show; minimise
//     press 100,120; move 130,90; release    the left button
//     menu 100,120                           the right one
//     right 100,120                          the same while the left one stays down
//     choose Align Left                      an entry of the menu that it opens, or a button of a message box
//     type sales.txt                         answers a dialog that asks for a file
//     take Material['Red'] DragDrop          presses in the host's list, from where it is dragged
//     paint 100,120                          the right button drops a material, as a statement would
//     stock 100,120                          a click drops a new product, which is the current thing then
//     key Escape; hold Control; lift Control
//     box tea.qmo 60,90,140 type=product     saves a box of that size, with these properties
//     write sales.txt Article\tSold\nTea\t5   saves a text
//     serve                                  the server, SERVER in statements, sends its models
//     quit                                   destroys the player; each check begins with a new one
//     turn                                   lets the players work for a moment
//     remember; undo                         what lies between is one step, or none
//     remember; same                         what lies between leaves the scene as it is
//     rest                                   nobody does anything, and no scene opens
//     other Model New; turn                  all of it in the other window
//     on ModelOpened Model New; turn         all of it within the next event of this kind
//     check                                  that all holds that must
//
// In a statement, <Model SaveToString> stands for what the player in the other window answers to that.
//
// While a dialog is open, the next lines are played in there. It closes before anything is checked.
#pragma once

#include "tests/host/crossing/scene.h"
#include "tests/os/flag.h"
#include "tests/os/local_server.h"

#include <QPointer>
#include <QStringList>

namespace crossing {

// Whoever wants to see how a story goes.
class Audience {
public:
    virtual ~Audience() = default;
    virtual void hear(const QString& /*statement*/, const QString& /*answer*/) {}
    virtual void see(const QWidget& /*dialog*/) {} // that has just opened
    virtual void lineEnds(Scene& /*main*/, Scene& /*other*/) {}
    // Answers what is wrong with one of the windows, or nothing. The reader is a further player.
    virtual QString check(Scene& /*scene*/, Scene& /*reader*/) { return {}; }
};

class Stage {
public:
    explicit Stage(Audience& audience);
    ~Stage();

    // Answers what has gone wrong, or nothing.
    QString play(const QStringList& story);

private:
    void replaceLost();
    void playNext();
    void play(Scene& scene, const QString& deeds);
    void playDeed(Scene& scene, const QString& deed);
    void playInDialogs();
    void playLater(Scene& scene, const QString& event, const QString& deeds);

    void run(Scene& scene, QString statement);
    void take(Scene& scene, const QString& statement);
    void paint(Scene& scene, QPoint point);
    void stock(Scene& scene, QPoint point);
    void letRest(Scene& scene);
    void saveBox(const QString& description);
    void turn();
    void serve(Scene& scene);
    void remember(Scene& scene);
    void undo(Scene& scene);
    void expectRemembered(Scene& scene, const QString& otherwise);
    Scene& besideOf(const Scene& scene);
    void check();
    QString nextAddress();

    Audience& audience_;
    const QTemporaryDir folder_;
    QStringList story_; // what is still to be played
    QString fault_;
    bool isChecking_ = false;
    bool isComparing_ = false; // until then the story waits: a box may tell why nothing has changed

    qorin::Flag mayServe_;
    std::unique_ptr<qorin::Server> server_;
    int addresses_ = 0;

    std::unique_ptr<Scene> main_, other_, reader_;
    QWidget list_;
    QPointer<QWidget> dialog_;      // that is open, and in which the story goes on
    QStringList remembered_, worn_; // of the one window, and beside it
};

} // namespace crossing
