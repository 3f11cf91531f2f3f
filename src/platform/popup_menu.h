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

// Answers the id of the chosen item, or 0 when the user wants none.
//
// The host's event loop runs meanwhile: look up again afterwards whatever the choice is about. closeDialogs
// closes the menus of its window, too.
int showPopupMenu(const Menu& menu, void* hostWindow);

// Tests have nobody who clicks: they put a function in place that chooses. An empty one stands for the real
// menu. Answers what was in place.
using MenuChooser = std::function<int(const Menu&)>;
MenuChooser replacePopupMenus(MenuChooser chooser);

} // namespace qorin
