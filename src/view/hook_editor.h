// Edits the hooks and hot items of the object that a view shows, one kind at a time: for a host with an
// editor around the player.
//
//     HookEditor editor(view);
//     editor.setHookKind(HookKind::HotSpots);       // shows these alone
//     editor.addHookItemsOnFace({2, BoxFace::Max});  // at the edges of the top
#pragma once

#include "workspace/view_settings.h"

namespace qorin {

class IQorinView;
class ObjectPoint;

// Of the box around an object.
struct BoxFace {
    int axis; // that it stands across, from 0 to 2
    enum Side { Min, Max } side;
};

class HookEditor {
public:
    explicit HookEditor(IQorinView& view) : view_(view) {}

    void setHookKind(HookKind kind);

    // Null when there is none.
    ObjectPoint* getCurrentHookItem() const;

    // The last one stays current, and so does the first.
    void selectNextHookItem();
    void selectPreviousHookItem();

    // A hook in the middle of the face, looking away from the object; hot spots at its corners and the
    // middles of its edges; hot segments along these. Hot items that are there already are not made again.
    void addHookItemsOnFace(BoxFace face);

    // A copy in the same place, which becomes current.
    void duplicateHookItem();

    // A hook on which something hangs stays, and the user is told.
    void deleteHookItem();

private:
    IQorinView& view_;
};

} // namespace qorin
