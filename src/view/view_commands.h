// What a view does by name, for statements, menus and keys:
//
//     view.runCommandByName("FitViewCmd", IQorinView::Run);
//
// A new command is a function on the view, and a line in the table of view_commands.cpp.
#pragma once

#include "workspace/i_qorin_view.h"
#include "workspace/visu_params_x.h"

namespace qorin {

struct ViewCommand {
    std::string_view name;
    void (*run)(IQorinView& view);
    bool changesScene = false; // what the view shows of it
};

// By its name in exactly these letters. Null when there is none.
const ViewCommand* findViewCommand(std::string_view name);

// The keys that steer the camera in flyby mode. Others do nothing.
void handleNavigationKey(IQorinView& view, int key, bool isDown);

// Calls what may delete the object that the view shows. A view that has lost its object begins anew.
template <class Deletion>
void deleteInScene(IQorinView& view, Deletion deletion)
{
    const bool hadObject = view.getVisuParams().getObject();
    deletion();
    if (hadObject && !view.getVisuParams().getObject())
        view.showObject(nullptr, IQorinView::InitViewPoint);
}

} // namespace qorin
