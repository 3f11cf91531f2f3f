#include "platform/popup_menu.h"

#include "platform/cursor.h"
#include "platform/host_window.h"

#include <QActionGroup>
#include <QCursor>
#include <QMenu>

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

int run(const Menu& menu, void* hostWindow)
{
    QMenu qtMenu;
    assignToHost(qtMenu, reinterpret_cast<WId>(hostWindow));
    fill(qtMenu, menu);
    const DialogCursor cursor;
    const QAction* chosen = qtMenu.exec(QCursor::pos());
    return chosen ? chosen->data().toInt() : 0;
}

} // namespace

int showPopupMenu(const Menu& menu, void* hostWindow)
{
    const MenuChooser chooser = replacement; // may replace itself
    return chooser ? chooser(menu) : run(menu, hostWindow);
}

MenuChooser replacePopupMenus(MenuChooser chooser) { return std::exchange(replacement, std::move(chooser)); }

} // namespace qorin
