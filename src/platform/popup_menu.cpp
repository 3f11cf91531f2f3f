#include "platform/popup_menu.h"

#include "core/attempt.h"
#include "core/trace.h"
#include "platform/cursor.h"
#include "platform/host_window.h"

#include <QActionGroup>
#include <QCursor>
#include <QMenu>

#include <optional>
#include <utility>

namespace qorin {

namespace {

MenuChooser replacement;

void setMark(QAction& action, MenuItem::Mark mark)
{
    if (mark == MenuItem::Unmarked)
        return;
    action.setCheckable(true);
    action.setChecked(true);
    if (mark == MenuItem::Radio)
        (new QActionGroup(&action))->addAction(&action); // draws the mark as a dot
}

void fill(QMenu& qtMenu, const Menu& menu)
{
    for (const MenuItem& item : menu) {
        if (item.text.empty()) {
            qtMenu.addSeparator();
            continue;
        }
        const QString text = QString::fromStdString(item.text);
        if (!item.submenu.empty()) {
            QMenu& submenu = *qtMenu.addMenu(text);
            submenu.menuAction()->setEnabled(item.enabled);
            fill(submenu, item.submenu);
            continue;
        }
        QAction& action = *qtMenu.addAction(text);
        action.setData(item.id);
        action.setEnabled(item.enabled);
        setMark(action, item.mark);
    }
}

// Frees itself when it is closed, but never inside an event of its own: what the user has chosen may show a
// dialog, which runs the event loop.
class OpenMenu final : public QMenu {
public:
    explicit OpenMenu(std::function<void(int)> choose) : choose_(std::move(choose))
    {
        connect(this, &QMenu::triggered, this,
                [this](const QAction* action) { act(action->data().toInt()); });
        connect(this, &QMenu::aboutToHide, this, [this] {
            cursor_.reset();
            freeFromLoop();
        });
    }

private:
    void act(int choice)
    {
        isActing_ = true;
        const TraceOwnership ownership(owner_.get());
        attempt("A choice in a menu", [&] { choose_(choice); });
        isActing_ = false;
        freeFromLoop();
    }

    void freeFromLoop()
    {
        callFromLoop(*this, [this] {
            if (!isActing_)
                delete this;
        });
    }

    const std::function<void(int)> choose_;
    const std::shared_ptr<TraceOwner> owner_ = TraceOwnership::current(); // of what is chosen
    std::optional<DialogCursor> cursor_{std::in_place};
    bool isActing_ = false;
};

void open(const Menu& menu, void* hostWindow, std::function<void(int)> choose)
{
    auto* const qtMenu = new OpenMenu(std::move(choose));
    assignToHost(*qtMenu, reinterpret_cast<WId>(hostWindow));
    fill(*qtMenu, menu);
    qtMenu->popup(QCursor::pos());
}

} // namespace

void showPopupMenu(const Menu& menu, void* hostWindow, std::function<void(int)> choose)
{
    const MenuChooser chooser = replacement; // may replace itself
    if (!chooser)
        return open(menu, hostWindow, std::move(choose));
    if (const int choice = chooser(menu); choice > 0)
        choose(choice);
}

MenuChooser replacePopupMenus(MenuChooser chooser) { return std::exchange(replacement, std::move(chooser)); }

} // namespace qorin
