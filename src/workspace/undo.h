// What the user can take back. Whoever makes a change that is one step of it takes a snapshot before, and
// hands it over afterwards:
//
//     auto before = takeSnapshot(player);
//     ...
//     pushUndo(player, std::move(before));
//
// IQorinApplication::undo takes the latest one back.
#pragma once

#include <functional>
#include <memory>
#include <utility>

namespace qorin {

class IQorinApplication;
class QorUniMemento;

// Keeps snapshots from now on, or no longer.
void enableUndo(IQorinApplication& player, bool enabled);
bool canUndo(IQorinApplication& player);

std::shared_ptr<QorUniMemento> takeSnapshot(IQorinApplication& player); // null while none are kept
// Kept if there was a change. To find that out takes as long as a snapshot, where the caller does not know.
void pushUndo(IQorinApplication& player, std::shared_ptr<QorUniMemento> before, bool isChanged = false);

// For a change that the user has taken back himself. What others have done meanwhile is one step. They may
// have kept none, where a thing was to come to the very place at which he held it: `isChanged` tells.
void dropUndo(IQorinApplication& player, std::shared_ptr<QorUniMemento> before, bool isChanged);

// For a change that begins now and takes many ticks.
void beginUndoStep(IQorinApplication& player);

// For a change that is none of the user's steps: it belongs to how the scene is shown, and stays when he
// takes back what he did before.
void changeBesideSteps(IQorinApplication& player, const std::function<void()>& change);

// The latest change has come to nothing after all, such as a thing that found no place.
void dropEmptyStep(IQorinApplication& player);

// Known again until it goes: an undo takes it, or there is no memory left for it.
using UndoStep = std::weak_ptr<const QorUniMemento>;
UndoStep latestStep(IQorinApplication& player);
// Where nobody has made another one since.
void dropStep(IQorinApplication& player, const UndoStep& step);

// For a change that can be refused, and has left all as it was then: there is no step, and nobody has to save
// the scene for it. Answers what `change` does. Who sees by a look whether anything has changed says so by
// `isChanged`, and saves half the time.
bool tryWithUndo(IQorinApplication& player, const std::function<bool()>& change,
                 const std::function<bool()>& isChanged = {});

// Others have heard of what changes now, as the host's database does. An undo that takes the change back
// calls this, for them to hear what there is again.
void tellWhenUndone(IQorinApplication& player, std::function<void()> tell);

template <class Change>
void changeWithUndo(IQorinApplication& player, Change change)
{
    auto before = takeSnapshot(player);
    change();
    pushUndo(player, std::move(before));
}

} // namespace qorin
