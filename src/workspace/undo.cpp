#include "workspace/undo.h"

#include "files/qor_uni_history.h"
#include "scene/qor_universe.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/view_settings.h"
#include "workspace/visu_params_x.h"

namespace qorin {

void enableUndo(IQorinApplication& player, bool enabled)
{
    constexpr std::size_t Budget = 10'000'000; // bytes
    std::optional<QorUniHistory>& history = player.getUndoHistory();
    if (!enabled)
        history.reset();
    else if (!history)
        history.emplace(Budget);
}

bool canUndo(IQorinApplication& player)
{
    const std::optional<QorUniHistory>& history = player.getUndoHistory();
    return history && history->count() > 0;
}

std::shared_ptr<QorUniMemento> takeSnapshot(IQorinApplication& player)
{
    if (!player.getUndoHistory())
        return nullptr;
    QorUniverse& universe = *player.getUniverse();
    // An undo makes it current again.
    universe.setCurrentSO(player.getView().getVisuParams().getCurrentSO());
    auto snapshot = std::make_shared<QorUniMemento>(universe);
    player.getUndoHistory()->goOnFrom(*snapshot);
    snapshot->fontScale = player.getView().getSettings().fontScale;
    return snapshot;
}

namespace {

// Nothing has come of a change: nobody has to save the scene for it.
void forgetChange(QorUniverse& universe, const QorUniMemento& before)
{
    if (!before.wasModified)
        universe.setModified(false);
}

} // namespace

void pushUndo(IQorinApplication& player, std::shared_ptr<QorUniMemento> before, bool isChanged)
{
    std::optional<QorUniHistory>& history = player.getUndoHistory();
    QorUniverse& universe = *player.getUniverse();
    if (!history || !before || !before->isOf(universe)) // the host may have opened another scene
        return;
    if (isChanged || before->isOutdated(universe))
        return history->push(std::move(before));
    history->dropLaterThan(*before);
    forgetChange(universe, *before);
}

void dropUndo(IQorinApplication& player, std::shared_ptr<QorUniMemento> before, bool isChanged)
{
    std::optional<QorUniHistory>& history = player.getUndoHistory();
    QorUniverse& universe = *player.getUniverse();
    if (!before || !before->isOf(universe))
        return;
    // Their snapshots show the scene in the middle of the change.
    const bool hasOthers = history && (history->dropLaterThan(*before) || isChanged);
    if (!before->isOutdated(universe))
        forgetChange(universe, *before);
    else if (hasOthers)
        history->push(std::move(before));
}

bool tryWithUndo(IQorinApplication& player, const std::function<bool()>& change,
                 const std::function<bool()>& isChanged)
{
    const auto universe = player.getUniverse()->shared_from_this();
    const bool wasModified = universe->isModified();
    auto before = takeSnapshot(player);
    if (!change()) {
        if (!wasModified)
            universe->setModified(false);
        return false;
    }
    pushUndo(player, std::move(before), isChanged && isChanged());
    return true;
}

void beginUndoStep(IQorinApplication& player)
{
    if (auto before = takeSnapshot(player))
        player.getUndoHistory()->push(std::move(before));
}

void changeBesideSteps(IQorinApplication& player, const std::function<void()>& change)
{
    const auto before = canUndo(player) ? takeSnapshot(player) : nullptr;
    change();
    if (before)
        player.getUndoHistory()->addToAll(*before, *takeSnapshot(player));
}

void tellWhenUndone(IQorinApplication& player, std::function<void()> tell)
{
    if (std::optional<QorUniHistory>& history = player.getUndoHistory())
        history->addReply(std::move(tell));
}

UndoStep latestStep(IQorinApplication& player)
{
    const std::optional<QorUniHistory>& history = player.getUndoHistory();
    return history ? history->latest() : nullptr;
}

void dropStep(IQorinApplication& player, const UndoStep& step)
{
    const auto dropped = step.lock();
    if (dropped && latestStep(player).lock() == dropped)
        player.getUndoHistory()->pop();
}

void dropEmptyStep(IQorinApplication& player)
{
    std::optional<QorUniHistory>& history = player.getUndoHistory();
    if (history && history->count() > 0 && !history->latest()->isOutdated(*player.getUniverse()))
        history->pop();
}

} // namespace qorin
