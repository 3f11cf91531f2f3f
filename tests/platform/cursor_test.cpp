#include "platform/cursor.h"
#include "tests/platform/events.h"

#include <QCursor>
#include <QGuiApplication>

#include <optional>

namespace qorin {
namespace {

std::optional<Qt::CursorShape> shown()
{
    const QCursor* cursor = QGuiApplication::overrideCursor();
    return cursor ? std::optional(cursor->shape()) : std::nullopt;
}

// As it goes when a script in the middle of a drag opens a box, and the drag ends while the box is open.
TEST_F(DesktopTest, PointerSuitsWhatGoesOnInWhateverOrderItEnds)
{
    QGuiApplication::setOverrideCursor(Qt::SizeAllCursor); // a Qt host's own
    showCursor(false);
    showCursor(false);
    EXPECT_EQ(shown(), Qt::BlankCursor);
    std::optional<AutoWaitCursor> work(std::in_place);
    {
        const AutoWaitCursor partOfIt;
    }
    EXPECT_EQ(shown(), Qt::WaitCursor);
    {
        const DialogCursor dialog;
        EXPECT_EQ(shown(), Qt::SizeAllCursor);
        work.reset();
        showCursor(true);
    }
    EXPECT_EQ(shown(), Qt::SizeAllCursor);
    showDropCursor(DropCursor::Impossible);
    showDropCursor(DropCursor::Possible);
    EXPECT_EQ(shown(), Qt::PointingHandCursor);
    showDropCursor(DropCursor::None);
    EXPECT_EQ(shown(), Qt::SizeAllCursor);
    QGuiApplication::restoreOverrideCursor();
    EXPECT_EQ(shown(), std::nullopt);
}

} // namespace
} // namespace qorin
