#include "player/qorin_player_application.h"

#include "api/call.h"
#include "api/statement.h"
#include "core/addresses.h"
#include "core/attempt.h"
#include "core/encoding.h"
#include "core/file_names.h"
#include "core/numbers.h"
#include "core/trace.h"
#include "core/version.h"
#include "core/wake.h"
#include "files/silent_servers.h"
#include "platform/color_dialog.h"
#include "platform/file_dialog.h"
#include "platform/input_devices.h"
#include "platform/loop_bell.h"
#include "platform/message_box.h"
#include "player/context_menu.h"
#include "player/nesting.h"
#include "player/script_runner.h"
#include "scene/background.h"
#include "scene/lighting.h"
#include "scene/qor_object.h"
#include "scene/qor_script.h"
#include "scene/qor_universe.h"
#include "tools/scene_events.h"
#include "tools/view_input.h"
#include "view/procedure.h"
#include "workspace/camera_animation.h"
#include "workspace/host_events.h"
#include "workspace/i_qorin_view.h"
#include "workspace/model_opening.h"
#include "workspace/view_settings.h"
#include "workspace/visu_params_x.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace qorin {

namespace {

// Milliseconds until the tick after a statement. They often come in rows, and one frame shows what several of
// them have changed.
constexpr int StatementTickDelay = 5;

// Milliseconds without a new frame while the host gets one event after the other. A frame takes far longer
// than most events, so they go first, but a host that answers each one with the next must not stop the
// picture.
constexpr double LongestStill = 100;

// What a script may run, with all scripts that it runs. Where each runs the next one twice, forty of them
// would take for days, and need not be deep for that.
constexpr unsigned MaxScriptStatements = 200'000;

// Of a script's message boxes, the first ones can only be closed. From the next one on, the user can stop the
// script as well.
constexpr int PatientBoxes = 2;

// Load scripts that open models with load scripts.
constexpr std::size_t MaxLoadScripts = 16;

// Puts another value in a variable's place for as long as the scope lasts.
template <class Value>
class Replaced {
public:
    Replaced(Value& variable, Value value) : variable_(variable), before_(std::exchange(variable, value)) {}
    ~Replaced() { variable_ = before_; }
    Replaced(const Replaced&) = delete;
    Replaced& operator=(const Replaced&) = delete;

private:
    Value& variable_;
    const Value before_;
};

void listenToOtherThreads()
{
    // Never destroyed, since threads may ring while the process ends.
    static LoopBell& bell = *new LoopBell(requestTicks);
    setPlayersAlarm([]() noexcept { bell.ring(); });
}

int nextNumber()
{
    static int count = 0;
    return ++count;
}

} // namespace

// What a script has led to by now, also through the scripts that it runs.
struct QorinPlayerApplication::ScriptRun {
    explicit ScriptRun(double start) : nextOffer(start + patience) {}

    unsigned statements = 0;
    int boxes = 0;
    double patience = 5000; // milliseconds of work until the user may stop it, longer after each offer
    double nextOffer;
    bool isStopped = false;
    SilentServers silent;
};

QorinPlayerApplication::QorinPlayerApplication(std::unique_ptr<IQorinPlayerControl> host,
                                               const ViewMaker& makeView, const Str& tracePath)
    : number_(nextNumber()),
      start_(inputDevices().milliseconds()),
      host_(std::move(host)),
      trace_(tracePath),
      universe_(std::make_shared<QorUniverse>(host_->getInitText())),
      refreshDelays_(100, 0),
      timer_([this] { refresh(); }),
      view_([&] {
          const TraceOwnership ownership(failures_.get());
          return makeView(*this);
      }())
{
    listenToOtherThreads();
    view_->showObject(&universe_->objects.add("DUMMY"), IQorinView::InitViewPoint);
    view_->getInput().setDefaultActivity();
    universe_->background.showColor({1, 1, 1});
    universe_->workLighting.setLitByDefault(true);
    universe_->setModified(false);
    queueEvent(host_event::WarmUp);
    queueEvent(host_event::Ready);
}

QorinPlayerApplication::~QorinPlayerApplication() = default;

void QorinPlayerApplication::close()
{
    isClosed_ = true;
    leavePlayers();
    timer_.stop();
    asyncLoad_.reset();
    waitCursor_.reset();
    database_.dialogues.cancel();
    events_.clear();
    universe_->leaveOutsiders();
    view_->close();
    closeDialogs(host_->getWindow());
}

// Statements.

std::size_t QorinPlayerApplication::getMaxLength(std::string_view statement)
{
    // A database may have much to say, and a scene that was saved as a text may hold pictures.
    constexpr std::string_view Long[] = {"Plano DBQueryCommandOK", "Plano AppendProjectFromString",
                                         "Model OpenFromString"};
    const auto beginsSo = [&](std::string_view words) { return statement.starts_with(words); };
    return std::ranges::any_of(Long, beginsSo) ? 1'000'000'000 : 499'999;
}

Str QorinPlayerApplication::doCommand(std::string_view statement)
{
    const auto self = shared_from_this();
    if (statement.empty())
        return {};
    if (statement.size() > getMaxLength(statement)) {
        log("A statement is too long, and was not run");
        return {};
    }
    requestTickWithin(StatementTickDelay);
    SilentServers silent;
    const SilentServers::Errand errand(silent);
    const Str text = textFromOutside(statement);
    return trace_.isOn() ? execTraced(text) : execStatement(text);
}

Str QorinPlayerApplication::execStatement(std::string_view statement, const ScriptSource& source)
{
    const Nesting nesting;
    if (nesting.isTooDeep()) {
        log(withoutSecrets(statement) + " : Too many statements inside each other");
        return {};
    }
    const auto universe = universe_;
    const TraceOwnership ownership(failures_.get());
    Str result;
    try {
        result = runStatement(*this, statement, source);
    } catch (...) {
        log(withoutSecrets(statement) + " : " + failureText("The statement"));
    }
    logFailures();
    return result;
}

Str QorinPlayerApplication::execTraced(const Str& statement)
{
    const Str prefix = ' ' + intToText(++tracedStatements_);
    const auto universe = universe_;
    const std::uint32_t changeId = universe->getChangeId();

    trace_.write(settings_.name + prefix + " IN" + traceTime() + " ver=" + intToText(MajorVersion) + '.' +
                 intToText(MinorVersion) + " cmd=\"" + withoutSecrets(statement) + '"');
    const double start = milliseconds();
    const Str result = execStatement(statement);
    const Str duration = doubleToText(milliseconds() - start);

    // A password function may answer the old one, and a script may set one.
    const Str shownResult = hasPassword(statement) ? "..." : withoutSecrets(result);
    const bool isChanged = universe_ != universe || universe_->getChangeId() != changeId;
    trace_.write(settings_.name + prefix + " OUT" + traceTime() + " dt=" + duration + " ms tExec=" +
                 duration + " ms" + (isChanged ? " Model Changed" : "") + " res=\"" + shownResult + '"');
    return result;
}

void QorinPlayerApplication::runScript(std::string_view text, const ScriptSource& source)
{
    const auto self = shared_from_this();
    ScriptRun outermost(milliseconds());
    const Replaced running(script_, script_ ? script_ : &outermost);
    ScriptRun& script = *script_;
    const SilentServers::Errand errand(script.silent);
    const unsigned overflows = Nesting::overflowCount();
    const auto mustEnd = [&] {
        return isClosed_ || script.isStopped || script.statements > MaxScriptStatements ||
               Nesting::overflowCount() != overflows;
    };

    const auto run = [&](std::string_view statement) -> std::optional<Str> {
        if (!mustEnd())
            offerToStop(script);
        if (mustEnd())
            return std::nullopt;
        if (++script.statements > MaxScriptStatements) {
            log(withoutSecrets(statement) + " : Too many statements in scripts that run each other");
            return std::nullopt;
        }
        Str result = execStatement(statement, source);
        return mustEnd() ? std::nullopt : std::optional(std::move(result));
    };
    runStatements(Str(text), run, [this](std::string_view result) {
        showMessageBox({MessageBox::Info, "Qorin 3D", Str(result)});
    });
}

// Once the user has waited for long. The box closes by itself, since nobody may be there.
void QorinPlayerApplication::offerToStop(ScriptRun& script)
{
    if (milliseconds() < script.nextOffer)
        return;
    showMessageBox({MessageBox::Info, "Qorin 3D",
                    "A script is still running. It goes on when this box closes.", true, 10'000});
    script.patience *= 2;
    script.nextOffer = milliseconds() + script.patience;
}

// The event loop runs in there, and scripts that it starts are no part of the one that waits.
template <class Dialog>
auto QorinPlayerApplication::runDialog(Dialog dialog)
{
    const auto self = shared_from_this();
    const Replaced<ScriptRun*> apart(script_, nullptr);
    const QorUniverse::OnlyShown::Pause pause;
    view_->setFullScreen(false); // it could hide the dialog
    return dialog(host_->getWindow());
}

Answer QorinPlayerApplication::showMessageBox(const MessageBox& message)
{
    ScriptRun* const script = script_;
    MessageBox shown = message;
    shown.text = withoutUsers(shown.text);
    if (script && ++script->boxes > PatientBoxes)
        shown.canStopScript = true;
    const double start = milliseconds();
    const Answer answer = runDialog([&](void* window) { return qorin::showMessageBox(shown, window); });
    if (script)
        script->nextOffer += milliseconds() - start;
    if (answer != Answer::StopScript)
        return answer;
    log("The user has stopped a script");
    script->isStopped = true;
    return message.kind == MessageBox::YesNoCancel ? Answer::Cancel : Answer::No;
}

Str QorinPlayerApplication::askForFile(const FileDialog& dialog)
{
    if (isClosed_) // by the dialog before this one
        return {};
    const Str path = runDialog([&](void* window) { return qorin::askForFile(dialog, window); });
    return isClosed_ ? Str() : path;
}

std::optional<Color24> QorinPlayerApplication::askForColor(Color24 now)
{
    const auto color = runDialog([&](void* window) { return qorin::askForColor(now, window); });
    return isClosed_ ? std::nullopt : color;
}

Str QorinPlayerApplication::askForPassword()
{
    if (isClosed_)
        return {};
    Str password;
    runDialog([&](void*) { attempt("The host's callback", [&] { password = host_->askText(); }); });
    return isClosed_ ? Str() : password;
}

void QorinPlayerApplication::showBusy(bool busy)
{
    waitCursor_.reset();
    if (busy && !isClosed_)
        waitCursor_.emplace();
}

void QorinPlayerApplication::showContextMenu()
{
    const auto self = shared_from_this();
    if (settings_.contextMenu)
        qorin::showContextMenu(*this, log_, host_->getWindow());
}

// The tick.

void QorinPlayerApplication::requestTickWithin(int milliseconds)
{
    if (!isClosed_)
        timer_.startWithin(milliseconds);
}

void QorinPlayerApplication::refresh()
{
    const auto self = shared_from_this();
    const TraceOwnership ownership(failures_.get());
    // The next one is on its way before the host gets control: it may run its event loop in there for as long
    // as it likes, and the player lives on meanwhile.
    timer_.startWithin(static_cast<int>(settings_.refreshPeriod));
    attempt("A tick", [&] { refreshStep(); });
    logFailures();
    requestTickWithin(untilRefresh());
    if (!events_.isEmpty() && !events_.isDelivering())
        requestTick();
}

// The host gets one event at a time and is never flooded.
void QorinPlayerApplication::refreshStep()
{
    if (deliverEvent()) {
        if (milliseconds() - lastFrame_ > LongestStill)
            tickView();
        return requestTick();
    }
    if (!std::exchange(isStarted_, true))
        lastRefresh_ = milliseconds();
    finishAsyncLoad();
    // Not with the rest of the planogram, which statements bring up to date while they work on it.
    if (getPlanogram())
        database_.dialogues.step();
    updatePlanogram(*this, PlanogramUpdate::WhenChanged);
    tickView();
    fireRefresh();
}

void QorinPlayerApplication::tickView()
{
    attempt("A mouse tool", [&] { view_->getInput().tick(); });
    attempt("A frame", [&] { view_->runFrame(); }); // the host still hears what it must
    lastFrame_ = milliseconds();
}

void QorinPlayerApplication::fireRefresh()
{
    // A tick that comes a little early counts, or there would soon be another one.
    constexpr double Tolerance = 2.5;
    const double now = milliseconds();
    if (isClosed_ || events_.isDelivering() || now - lastRefresh_ + Tolerance <= settings_.refreshPeriod)
        return;
    lastRefresh_ = now;
    events_.add({Str(host_event::Refresh)});
    deliverEvent(); // in this tick, or the player would have to wake up twice for it
}

// Milliseconds until the host is to hear "Refresh". While it deals with another event it hears nothing.
int QorinPlayerApplication::untilRefresh() const
{
    const double period = settings_.refreshPeriod;
    const double left = events_.isDelivering() ? period : lastRefresh_ + period - milliseconds();
    return static_cast<int>(std::ceil(std::clamp(left, 1.0, period)));
}

// Events.

void QorinPlayerApplication::fireEvent(std::string_view text, EventMode mode)
{
    const auto self = shared_from_this();
    if (mode == Queued || !isStarted_)
        queueEvent(text);
    else if (!isClosed_)
        signal(" Synchronous Event ", Str(text));
}

void QorinPlayerApplication::keyEvent(int key, bool isDown)
{
    // The user no longer wants to wait for the host's database.
    if (key == key::Escape && isDown && database_.dialogues.cancel())
        return;
    fireEvent(Str(isDown ? host_event::KeyDown : host_event::KeyUp) + ' ' + intToText(key), Synchronous);
}

void QorinPlayerApplication::queueEvent(std::string_view text, bool holdsDisplay)
{
    if (isClosed_)
        return;
    events_.add({Str(text), holdsDisplay});
    requestTick();
}

bool QorinPlayerApplication::deliverEvent()
{
    if (!isStarted_)
        return false;
    const bool isDelivered = events_.deliver([&](const EventElt& event) {
        const double start = milliseconds();
        signal(" Signal ", event.text);
        if (event.text == host_event::Refresh)
            refreshDelays_.add(static_cast<float>(milliseconds() - start));
    });
    // Only after its first event has the host had a chance to say that it wants no view.
    if (isDelivered && !std::exchange(isShown_, true) && settings_.visible)
        view_->setVisible(true);
    return isDelivered;
}

void QorinPlayerApplication::signal(std::string_view manner, const Str& text)
{
    if (trace_.isOn())
        trace_.write(settings_.name + Str(manner) + withoutSecrets(text) + traceTime());
    // What the host does in there is no part of the script that has led to the event.
    const Replaced<ScriptRun*> apart(script_, nullptr);
    const QorUniverse::OnlyShown::Pause pause;
    attempt("The host's callback", [&] { host_->signal(text); });
}

// Models.

Str QorinPlayerApplication::resolvePath(std::string_view path) const
{
    const Str place = resolveStoredPath(path, host_->getInitText());
    const Str file = fileOfAddress(place);
    return file.empty() ? place : file;
}

void QorinPlayerApplication::loadModelAsync(std::string_view path, const ScriptSource& script,
                                            AsyncModelLoad::Purpose purpose)
{
    if (isClosed_)
        return;
    asyncLoad_ = std::make_unique<AsyncModelLoad>(*this, path, script, purpose);
    asyncLoadScripts_ = script_ ? loadScripts_ : std::vector<Str>(); // a host knows what it does
    requestTick();
}

void QorinPlayerApplication::finishAsyncLoad()
{
    view_->setDownloadProgress(asyncLoad_ ? asyncLoad_->getProgress() : -1);
    if (!asyncLoad_ || !asyncLoad_->isReady())
        return;
    // Gone before the model's script runs, which may begin the next one.
    const auto load = std::move(asyncLoad_);
    const Replaced scripts(loadScripts_, std::move(asyncLoadScripts_));
    if (load->finish() != LoadStatus::ModelLoaded)
        queueEvent(host_event::ModelLoadAsyncFailed);
}

void QorinPlayerApplication::setUniverse(std::unique_ptr<QorUniverse> universe)
{
    if (asyncLoad_ && asyncLoad_->bringsScene()) { // which would take the place of this later one
        asyncLoad_.reset();
        queueEvent(host_event::ModelLoadAsyncFailed);
    }
    if (undoHistory_)
        undoHistory_->clear();
    view_->setRunningCommand(nullptr); // it plays the old one
    universe_->leaveOutsiders();
    universe_ = std::move(universe);
    view_->showObject(universe_->firstTopObject(), IQorinView::KeepViewPoint);
    view_->initViewPoint();
    universe_->setModified(false);
    if (getPlanogram())
        updateSchematicView(*this, PlanogramUpdate::Anew); // its labels are as another player has made them
}

void QorinPlayerApplication::modelOpened()
{
    const auto self = shared_from_this();
    const QorScript* const script = universe_->getScripts()[SceneEvent::Load];
    // A script that opens or adds its own model again would never end.
    if (script && loadScripts_.size() < MaxLoadScripts &&
        std::find(loadScripts_.begin(), loadScripts_.end(), script->getCode()) == loadScripts_.end()) {
        loadScripts_.push_back(script->getCode());
        attempt("A load script", [&] { runScriptOfScene(*this, {loadScripts_.back()}); });
        loadScripts_.pop_back();
    }
    queueEvent(host_event::ModelOpened, true);
}

// Undo.

void QorinPlayerApplication::undo()
{
    if (!undoHistory_ || view_->getInput().cancelDrag())
        return;
    const AutoWaitCursor waiting;
    const std::shared_ptr<QorUniMemento> before = undoHistory_->latest();
    if (!before)
        return;
    view_->setRunningCommand(nullptr); // it plays what goes back
    leaveKeys(view_->getVisuParams());
    const bool isThere = before->restoreIn(*universe_);
    auto anew = isThere ? nullptr : before->restore(*universe_);
    view_->getSettings().fontScale = before->fontScale;
    undoHistory_->pop(); // only now: when memory ends on the way, the next undo does the rest
    undoHistory_->replyAfter(*before);
    if (anew)
        goOnIn(std::move(anew));
    else
        view_->getVisuParams().goOnIn(*universe_);
    followWhileRecording(view_->getVisuParams());
    updatePlanogram(*this, PlanogramUpdate::WhenChanged);
}

// The same scene at another time.
void QorinPlayerApplication::goOnIn(std::unique_ptr<QorUniverse> universe)
{
    // The user keeps the tool, so the view does not hear of another object.
    view_->getVisuParams().goOnIn(*universe);
    universe_->leaveOutsiders(universe.get());
    universe_ = std::move(universe);
}

// Planograms.

void QorinPlayerApplication::setPlanoEnabled(bool enabled)
{
    if (enabled && !planogram_)
        planogram_ = makePlanogram(*this);
    if (!enabled)
        database_.dialogues.cancel();
    settings_.planogram = enabled;
}

// Log and trace.

void QorinPlayerApplication::log(std::string_view line)
{
    log_.add(line);
    trace_.write(line);
}

void QorinPlayerApplication::logFailures()
{
    for (const Str& failure : failures_->take())
        log(withoutSecrets(failure));
}

// Since the player was made.
double QorinPlayerApplication::milliseconds() const { return inputDevices().milliseconds() - start_; }
Str QorinPlayerApplication::traceTime() const { return " t=" + doubleToText(milliseconds()); }

} // namespace qorin
