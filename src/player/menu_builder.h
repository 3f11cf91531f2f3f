// A menu together with what its items do.
//
//     MenuBuilder menu;
//     menu.add("Undo\tCtrl-Z", [&] { player.undo(); }, {.isEnabled = canUndo(player)});
//     menu.show(player, hostWindow);
//
// The menu stays open when all this has gone, and the host goes on meanwhile. So an item keeps nothing but
// the player, and looks up again whatever it is about.
#pragma once

#include "platform/popup_menu.h"

#include <functional>

namespace qorin {

class IQorinApplication;

struct MenuState {
    bool isEnabled = true;
    MenuItem::Mark mark = MenuItem::Unmarked;
};

class MenuBuilder {
public:
    using Action = std::function<void()>;
    using State = MenuState;

    static State checkedWhen(bool on) { return {true, on ? MenuItem::Check : MenuItem::Unmarked}; }
    static State chosenWhen(bool on) { return {true, on ? MenuItem::Radio : MenuItem::Unmarked}; }

    void add(Str text, Action action, State state = {});
    void addLine() { menu_->push_back({}); }
    // What `fill` adds goes into a menu of its own.
    void addSubmenu(Str text, const std::function<void()>& fill, State state = {});

    // Does what the user chooses, once he has. The menu closes together with the player.
    void show(IQorinApplication& player, void* hostWindow) const;

private:
    Menu all_;
    Menu* menu_ = &all_; // that is being filled
    std::vector<Action> actions_;
};

} // namespace qorin
