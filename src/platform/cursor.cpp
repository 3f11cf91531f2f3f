#include "platform/cursor.h"

#include <QCursor>
#include <QGuiApplication>

#include <optional>

namespace qorin {

namespace {

// Work, drags and dialogs begin and end in any order, since dialogs run the event loop. So only what holds at
// the moment is remembered, and Qt's stack of cursors, which a Qt host uses too, has one entry of ours at
// most.
class PointerLook {
public:
    void changeWaits(int by)
    {
        waits_ += by;
        apply();
    }
    void changeDialogs(int by)
    {
        dialogs_ += by;
        apply();
    }
    void setDragShape(std::optional<Qt::CursorShape> shape)
    {
        dragShape_ = shape;
        apply();
    }

private:
    std::optional<Qt::CursorShape> wanted() const
    {
        if (dialogs_ > 0)
            return std::nullopt;
        if (waits_ > 0)
            return Qt::WaitCursor;
        return dragShape_;
    }

    void apply()
    {
        if (!qGuiApp || wanted() == shown_)
            return;
        if (shown_)
            QGuiApplication::restoreOverrideCursor();
        shown_ = wanted();
        if (shown_)
            QGuiApplication::setOverrideCursor(*shown_);
    }

    int waits_ = 0;
    int dialogs_ = 0;
    std::optional<Qt::CursorShape> dragShape_;
    std::optional<Qt::CursorShape> shown_;
};

PointerLook look;

} // namespace

void showCursor(bool show) { look.setDragShape(show ? std::nullopt : std::optional(Qt::BlankCursor)); }

void showDropCursor(DropCursor cursor)
{
    if (cursor == DropCursor::None)
        look.setDragShape(std::nullopt);
    else
        look.setDragShape(cursor == DropCursor::Possible ? Qt::PointingHandCursor : Qt::OpenHandCursor);
}

AutoWaitCursor::AutoWaitCursor() { look.changeWaits(1); }
AutoWaitCursor::~AutoWaitCursor() { look.changeWaits(-1); }

DialogCursor::DialogCursor() { look.changeDialogs(1); }
DialogCursor::~DialogCursor() { look.changeDialogs(-1); }

} // namespace qorin
