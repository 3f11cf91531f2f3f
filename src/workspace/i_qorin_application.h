// The player as commands, tools and the view see it.
#pragma once

#include "core/color24.h"
#include "core/str.h"
#include "files/model_places.h"
#include "workspace/script_source.h"

#include <memory>
#include <optional>
#include <vector>

namespace qorin {

class IQorinView;
class QorUniHistory;
class QorUniverse;
enum class Answer;
struct FileDialog;
struct HostDatabase;
struct MessageBox;
struct PixelPoint;
struct Planogram;
struct PlayerSettings;

class IQorinApplication {
public:
    // A player is one of the process's players from here to its end.
    IQorinApplication();
    IQorinApplication(const IQorinApplication&) = delete;
    IQorinApplication& operator=(const IQorinApplication&) = delete;
    virtual ~IQorinApplication();

    // Whoever calls a script or an event, and goes on with the player afterwards, keeps this meanwhile: the
    // host may destroy the player in there.
    virtual std::shared_ptr<const void> hold() = 0;

    // Null only while the player is being made. A statement, a script or an event may replace it.
    virtual QorUniverse* getUniverse() = 0;
    virtual IQorinView& getView() = 0;
    virtual PlayerSettings& getSettings() = 0;

    // The first player of the process has 1.
    virtual int getNumber() const = 0;

    // Puts another scene in place of the one that is there. Whatever runs in the old one may go on with it
    // until its statement has returned.
    virtual void setUniverse(std::unique_ptr<QorUniverse> universe) = 0;

    // Runs the load script of the scene, then tells the host. Nothing is shown before the host knows.
    virtual void modelOpened() = 0;

    // Not while the host has the display off, nor before it has dealt with an event that holds it.
    virtual bool mayShowFrames() const = 0;

    // As in workspace/model_opening.h, for a model on a slow server. The host hears the outcome as an event.
    // A new one takes the place of one that is still under way. Another scene ends one that was to open: the
    // host hears that it has failed.
    virtual void openModelAsync(std::string_view path, const ScriptSource& script = HostStatement) = 0;
    virtual void addModelAsync(std::string_view path, const ScriptSource& script = HostStatement) = 0;

    // Where a path in a statement or a scene lies. Relative ones start from the folder that the host gave.
    virtual Str resolvePath(std::string_view path) const = 0;

    // Where a file may be that a statement is to read: at least one place, the likeliest first. A script
    // means one beside its model, and only where there is none what a host would.
    std::vector<Str> findFile(std::string_view name, const ScriptSource& script) const;

    // Where one is to be written. That is always up to the host: nothing beside a model is replaced.
    Str resolveNewPath(std::string_view path) const;

    // Where a model that is read now finds those inside it.
    ModelPlaces getModelPlaces();

    // A line for the error log, and for the trace file when there is one.
    virtual void log(std::string_view line) = 0;
    // For the trace file alone: what is no fault, but may puzzle who reads there why nothing has happened.
    virtual void trace(std::string_view line) = 0;

    // Hands a text to the host: at once when that is asked for and the host can take it, else in its turn.
    enum EventMode { Queued, Synchronous };
    virtual void fireEvent(std::string_view text, EventMode mode) = 0;

    // A key that the view has no use for. Hosts know keys by the numbers of platform/input_devices.h.
    virtual void keyEvent(int key, bool isDown) = 0;

    // Runs statements that are separated by ";" or line breaks.
    virtual void runScript(std::string_view text, const ScriptSource& source = HostStatement) = 0;

    // Shows a box above the window of this player, and answers when it is closed. The host's event loop runs
    // meanwhile: look up again afterwards whatever is still needed.
    virtual Answer showMessageBox(const MessageBox& message) = 0;

    // Show a dialog in the way of showMessageBox. Empty when the user wants no file or colour, and when the
    // player has ended meanwhile.
    virtual Str askForFile(const FileDialog& dialog) = 0;
    virtual std::optional<Color24> askForColor(Color24 now) = 0;

    // Of the owner of a model that is to be opened. The host may do anything meanwhile. Empty when it has
    // none to give, and when the player has ended.
    virtual Str askForPassword() = 0;

    // Tells the user to wait, until the host has done what takes it so long.
    virtual void showBusy(bool busy) = 0;

    // The menu of the right button. Nothing happens where the host wants none.
    virtual void showContextMenu() = 0;

    // The player sleeps while nothing happens. After a tick was asked for, the view gets to make a frame
    // soon, or within so many milliseconds. Statements and input in the pane bring one by themselves; other
    // threads call wakePlayers.
    void requestTick() { requestTickWithin(1); } // never at once: the host's own input has its turn
    virtual void requestTickWithin(int milliseconds) = 0;

    // Milliseconds that the latest "Refresh" events took the host.
    virtual float getAverageRefreshDelay() const = 0;
    virtual void clearRefreshDelays() = 0;

    // Puts the scene back as it was before the latest change that has a snapshot. The camera stays where it
    // is. A drag that is under way is the latest change, and ends as if Escape was pressed.
    virtual void undo() = 0;

    // There is none while the host wants no undo. See workspace/undo.h.
    virtual std::optional<QorUniHistory>& getUndoHistory() = 0;

    // Switches the planogram features on or off. What the planner has chosen is still there when they come
    // back.
    virtual void setPlanoEnabled(bool enabled) = 0;
    // Null while they are off.
    virtual Planogram* getPlanogram() = 0;
    // Always there: an answer may come when they are off.
    virtual HostDatabase& getDatabase() = 0;

protected:
    // For a player that is destroyed while its own functions still run: nobody finds it any more.
    void leavePlayers();
};

// The players of the process. Of several of one name the oldest is found; no player has the empty name.
const std::vector<IQorinApplication*>& allPlayers();
int countPlayers();
void requestTicks(); // for all of them
IQorinApplication* findPlayer(std::string_view name);
IQorinApplication* findPlayerByNumber(int number);
IQorinApplication* findOwner(const QorUniverse& universe);
IQorinApplication* findPlayerAt(PixelPoint onScreen); // whose view the user sees there

} // namespace qorin
