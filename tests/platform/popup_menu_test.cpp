#include "platform/message_box.h"
#include "platform/popup_menu.h"
#include "tests/platform/events.h"
#include "tests/platform/user.h"
#include "tests/trace_recorder.h"

#include <QAction>
#include <QMenu>

#include <algorithm>
#include <stdexcept>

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

// Whoever shows the menu goes on while it is open, and chooses in it here with keys.
class PopupMenuTest : public DesktopTest {
protected:
    void show(void* window = nullptr)
    {
        showPopupMenu(Sample, window, [this](int id) {
            choice = id;
            if (onChoice)
                onChoice();
        });
    }

    static void press(std::initializer_list<Qt::Key> keys)
    {
        for (const Qt::Key key : keys)
            pressInDialog(key);
    }

    static bool isFreed()
    {
        return waitFor([] {
            return std::ranges::none_of(QApplication::allWidgets(),
                                        [](QWidget* widget) { return qobject_cast<QMenu*>(widget); });
        });
    }

    int choice = 0;
    std::function<void()> onChoice;
};

TEST_F(PopupMenuTest, ShowsItsItems)
{
    show();
    const auto* const menu = qobject_cast<QMenu*>(openDialog());
    ASSERT_TRUE(menu);
    EXPECT_EQ(seen(*menu), "Full Screen x; ---; Tool {Orbit\tO o; Zoom\tZ; }; (Error Log); ");
    press({Qt::Key_Escape});
    EXPECT_TRUE(isFreed());
    EXPECT_EQ(choice, 0);
}

TEST_F(PopupMenuTest, TellsTheChoice)
{
    // What is chosen may show a dialog, which runs the event loop.
    onChoice = [] { QCoreApplication::processEvents(); };
    show();
    press({Qt::Key_Down, Qt::Key_Down, Qt::Key_Right, Qt::Key_Down, Qt::Key_Return});
    EXPECT_EQ(choice, 3);
    EXPECT_TRUE(isFreed());

    const TraceRecorder trace;
    onChoice = [] { throw std::runtime_error("lost"); };
    show();
    press({Qt::Key_Down, Qt::Key_Return});
    EXPECT_EQ(choice, 1);
    EXPECT_EQ(trace.messages, std::vector<Str>{"A choice in a menu has failed: lost"});
    EXPECT_TRUE(isFreed());
}

// Nobody is there any more who wants to hear of a choice.
TEST_F(PopupMenuTest, ClosesWithItsPlayer)
{
    QWidget host;
    void* const window = reinterpret_cast<void*>(host.winId());
    show(window);
    closeDialogs(window);
    EXPECT_FALSE(openDialog());
    EXPECT_TRUE(isFreed());
    EXPECT_EQ(choice, 0);
}

} // namespace
} // namespace qorin
