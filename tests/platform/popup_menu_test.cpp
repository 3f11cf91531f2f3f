#include "platform/message_box.h"
#include "platform/popup_menu.h"
#include "tests/platform/events.h"
#include "tests/platform/user.h"

#include <QAction>
#include <QMenu>

namespace qorin {
namespace {

const Menu Sample = {
    {1, "Full Screen", true, MenuItem::Check},
    {},
    {0, "Tool", true, MenuItem::Unmarked, {{2, "Orbit\tO", true, MenuItem::Radio}, {3, "Zoom\tZ"}}},
    {4, "Error Log", false},
};

// The menu as the user sees it: marks in front, what cannot be chosen in brackets.
Str seen(const QMenu& menu)
{
    Str text;
    for (const QAction* action : menu.actions()) {
        const Str name = action->text().toStdString();
        text += action->isSeparator() ? "---" : action->isEnabled() ? name : "(" + name + ")";
        if (action->isChecked())
            text += action->actionGroup() ? " o" : " x";
        if (action->menu())
            text += " {" + seen(*action->menu()) + "}";
        text += "; ";
    }
    return text;
}

class PopupMenuTest : public DesktopTest {};

TEST_F(PopupMenuTest, ShowsItsItems)
{
    Str text;
    const User user([&](QWidget& menu) {
        text = seen(*qobject_cast<QMenu*>(&menu));
        menu.close();
    });
    EXPECT_EQ(showPopupMenu(Sample, nullptr), 0);
    EXPECT_EQ(text, "Full Screen x; ---; Tool {Orbit\tO o; Zoom\tZ; }; (Error Log); ");
}

TEST_F(PopupMenuTest, AnswersTheChoice)
{
    const User user([](QWidget& /*menu*/) {
        for (const Qt::Key key : {Qt::Key_Down, Qt::Key_Down, Qt::Key_Right, Qt::Key_Down, Qt::Key_Return})
            pressInDialog(key);
    });
    EXPECT_EQ(showPopupMenu(Sample, nullptr), 3);
}

// Nobody is there any more who wants the answer.
TEST_F(PopupMenuTest, ClosesWithItsPlayer)
{
    QWidget host;
    void* const window = reinterpret_cast<void*>(host.winId());
    const User user([&](QWidget& /*menu*/) { closeDialogs(window); });
    EXPECT_EQ(showPopupMenu(Sample, window), 0);
}

} // namespace
} // namespace qorin
