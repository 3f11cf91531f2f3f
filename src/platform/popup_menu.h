// The menu that opens at the pointer.
#pragma once

#include "core/str.h"

#include <functional>
#include <vector>

namespace qorin {

// One without a text is a line between two groups. What follows a tab in the text is shown at the right, as
// the key that does the same.
struct MenuItem {
    enum Mark { Unmarked, Check, Radio };

    int id = 0; // what the choice is answered with; above 0
    Str text;
    bool enabled = true;
    Mark mark = Unmarked;
    std::vector<MenuItem> submenu = {};
};

using Menu = std::vector<MenuItem>;

// Shows the menu and returns at once: a host with a loop of its own would stand still as long as the user
// thinks. `choose` gets the id of the item that the user chooses, and is not called when he wants none.
//
// Look up again in there whatever the choice is about. closeDialogs closes the menus of its window, too.
void showPopupMenu(const Menu& menu, void* hostWindow, std::function<void(int)> choose);

// Tests have nobody who clicks: they put a function in place that answers the id of an item, or 0. An empty
// one stands for the real menu. Answers what was in place.
using MenuChooser = std::function<int(const Menu&)>;
MenuChooser replacePopupMenus(MenuChooser chooser);

} // namespace qorin
