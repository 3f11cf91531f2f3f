// The player behind a host's handle. It owns the scene, the view and what lies between them and the host:
// events, scripts, database statements, the error log and the trace.
//
//     auto player = std::make_shared<QorinPlayerApplication>(std::move(host), makeView);
//     Str result = player->doCommand("Color GetCount");
//     player->close();
//
// It has no thread and no loop. It acts when the host calls it, when the user does something in the view, and
// in ticks that a timer brings from the host's event loop. Ticks come only when there is something to do:
// after statements, input and news from other threads, while events wait, and when the host is to hear
// "Refresh".
//
// Anything may happen inside anything: a statement runs a script, which fires an event, in which the host
// opens another model or destroys the player. So every way in holds the player until it is out again, and
// every statement the scene that it began with. What was replaced meanwhile goes with the last one.
#pragma once

#include "core/chrono.h"
#include "files/qor_uni_history.h"
#include "plano/host_database.h"
#include "plano/planogram.h"
#include "platform/cursor.h"
#include "platform/one_shot_timer.h"
#include "player/async_model_load.h"
#include "player/events_queue.h"
#include "player/failures.h"
#include "player/i_qorin_player_control.h"
#include "player/log.h"
#include "player/trace_file.h"
#include "workspace/i_qorin_application.h"
#include "workspace/player_settings.h"

#include <functional>
#include <memory>
#include <optional>
#include <vector>

namespace qorin {

class QorinPlayerApplication final :
    public IQorinApplication,
    public std::enable_shared_from_this<QorinPlayerApplication> {
public:
    using ViewMaker = std::function<std::unique_ptr<IQorinView>(IQorinApplication&)>;

    QorinPlayerApplication(std::unique_ptr<IQorinPlayerControl> host, const ViewMaker& makeView,
                           const Str& tracePath = {});
    ~QorinPlayerApplication() override;

    // Runs a statement of the host, in whatever encoding hosts use, and answers its result. One that is
    // longer than those that begin like it may be is refused.
    static std::size_t getMaxLength(std::string_view statement);
    Str doCommand(std::string_view statement);

    // The host is done with the player. From here on nothing reaches the host, no script goes on, and the
    // window is free; the object itself goes when the last of its functions has returned.
    void close();

    std::shared_ptr<const void> hold() override { return shared_from_this(); }
    QorUniverse* getUniverse() override { return universe_.get(); }
    IQorinView& getView() override { return *view_; }
    PlayerSettings& getSettings() override { return settings_; }
    int getNumber() const override { return number_; }
    void setUniverse(std::unique_ptr<QorUniverse> universe) override;
    void modelOpened() override;
    bool mayShowFrames() const override { return settings_.refreshDisplay && !events_.holdsDisplay(); }
    void openModelAsync(std::string_view path, const ScriptSource& script = HostStatement) override
    {
        loadModelAsync(path, script, showModel);
    }
    void addModelAsync(std::string_view path, const ScriptSource& script = HostStatement) override
    {
        loadModelAsync(path, script, mergeModel);
    }
    Str resolvePath(std::string_view path) const override;
    void log(std::string_view line) override;
    void trace(std::string_view line) override { trace_.write(line); }
    void fireEvent(std::string_view text, EventMode mode) override;
    void keyEvent(int key, bool isDown) override;
    void runScript(std::string_view text, const ScriptSource& source = HostStatement) override;
    Answer showMessageBox(const MessageBox& message) override;
    Str askForFile(const FileDialog& dialog) override;
    std::optional<Color24> askForColor(Color24 now) override;
    Str askForPassword() override;
    void showBusy(bool busy) override;
    void showContextMenu() override;
    void requestTickWithin(int milliseconds) override;
    float getAverageRefreshDelay() const override { return refreshDelays_.getAverage(); }
    void clearRefreshDelays() override { refreshDelays_.clear(); }
    void undo() override;
    std::optional<QorUniHistory>& getUndoHistory() override { return undoHistory_; }
    void setPlanoEnabled(bool enabled) override;
    Planogram* getPlanogram() override { return settings_.planogram ? planogram_.get() : nullptr; }
    HostDatabase& getDatabase() override { return database_; }

    const Log& getLog() const { return log_; }

private:
    Str execStatement(std::string_view statement, const ScriptSource& source = HostStatement);
    Str execTraced(const Str& statement);

    void refresh();
    void refreshStep();
    void tickView();
    void fireRefresh();
    int untilRefresh() const;
    bool deliverEvent();
    void queueEvent(std::string_view text, bool holdsDisplay = false);
    void signal(std::string_view manner, const Str& text);
    void goOnIn(std::unique_ptr<QorUniverse> universe);
    template <class Dialog>
    auto runDialog(Dialog dialog);
    void loadModelAsync(std::string_view path, const ScriptSource& script, AsyncModelLoad::Purpose purpose);
    void finishAsyncLoad();

    double milliseconds() const;
    Str traceTime() const;
    void logFailures();

    struct ScriptRun;
    void offerToStop(ScriptRun& script);

    const int number_;
    const double start_;
    PlayerSettings settings_;
    const std::unique_ptr<IQorinPlayerControl> host_;
    Log log_;
    TraceFile trace_;
    int tracedStatements_ = 0;
    const std::shared_ptr<Failures> failures_ = std::make_shared<Failures>();

    std::shared_ptr<QorUniverse> universe_;
    std::vector<Str> loadScripts_; // those that run, or have begun the load that ends at this moment
    ScriptRun* script_ = nullptr;  // with all scripts that it runs; null when none runs

    std::optional<QorUniHistory> undoHistory_;  // while the host wants one
    std::unique_ptr<AsyncModelLoad> asyncLoad_; // while a model is on its way
    std::vector<Str> asyncLoadScripts_;         // that have begun it
    std::optional<AutoWaitCursor> waitCursor_;  // while the host is busy

    EventsQueue events_;
    SampleWindow refreshDelays_;
    double lastRefresh_ = 0, lastFrame_ = 0;
    bool isStarted_ = false; // the host's event loop runs
    bool isShown_ = false;
    bool isClosed_ = false;

    std::unique_ptr<Planogram> planogram_; // from the first time that the host wants one
    HostDatabase database_;

    OneShotTimer timer_;

    const std::unique_ptr<IQorinView> view_; // the last, since it calls the player while it comes and goes
};

} // namespace qorin
