#include "player/menu_builder.h"

#include "workspace/i_qorin_application.h"

#include <utility>

namespace qorin {

void MenuBuilder::add(Str text, Action action, State state)
{
    actions_.push_back(std::move(action));
    menu_->push_back({static_cast<int>(actions_.size()), std::move(text), state.isEnabled, state.mark});
}

void MenuBuilder::addSubmenu(Str text, const std::function<void()>& fill, State state)
{
    Menu submenu;
    Menu* const outer = std::exchange(menu_, &submenu);
    fill();
    menu_ = outer;
    menu_->push_back({0, std::move(text), state.isEnabled, state.mark, std::move(submenu)});
}

void MenuBuilder::show(IQorinApplication& player, void* hostWindow) const
{
    showPopupMenu(all_, hostWindow, [&player, actions = actions_](int choice) {
        const auto held = player.hold();
        actions[static_cast<std::size_t>(choice - 1)]();
    });
}

} // namespace qorin
