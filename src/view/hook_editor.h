// Edits the hooks and hot items of the object that a view shows, one kind at a time, which is then shown
// alone. Hosts with an editor around the player do it with the commands of the view.
//
//     view.getSettings().hookKind = HookKind::HotSpots;
//     addHookItemsOnFace(view, {2, BoxFace::Max}); // at the edges of the top
//
// The user can undo what changes the object.
#pragma once

namespace qorin {

class IQorinView;

// Of the box around an object.
struct BoxFace {
    int axis; // that it stands across, from 0 to 2
    enum Side { Min, Max } side;
};

// The last one stays current, and so does the first.
void selectNextHookItem(IQorinView& view);
void selectPreviousHookItem(IQorinView& view);

// A hook in the middle of the face, looking away from the object; hot spots at its corners and the middles of
// its edges; hot segments along these. Hot items that are there already are not made again.
void addHookItemsOnFace(IQorinView& view, BoxFace face);

// A copy in the same place, which becomes current.
void duplicateHookItem(IQorinView& view);

// A hook on which something hangs stays, and the user is told.
void deleteHookItem(IQorinView& view);

} // namespace qorin
