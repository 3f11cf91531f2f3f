// What the controls of the system tell about their user, and to whom.
//
// Each control has an id that its owner has chosen. One controller can serve many controls by that.
#pragma once

#include "core/attempt.h"
#include "core/color24.h"
#include "tools/drag_payloads.h"

#include <memory>
#include <type_traits>
#include <utility>

class QKeyEvent;

namespace qorin {

class IWidgetController {
public:
    virtual ~IWidgetController() = default;

    // In a line of text. Answers whether the control has to leave the key alone.
    virtual bool onKeyDown(int /*id*/, const QKeyEvent& /*key*/) { return false; }

    // These come whenever the user leaves the control, also when nothing has changed. An index of -1 means
    // that nothing is selected.
    virtual void textCommitted(int /*id*/, const Str& /*text*/) {}
    virtual void selectionChanged(int /*id*/, int /*index*/) {}

    virtual void checkChanged(int /*id*/, bool /*checked*/) {}
    virtual void pushed(int /*id*/) {}

    // The control goes on showing the old colour until it is told to show this one.
    virtual void colorChosen(int /*id*/, Color24 /*color*/) {}

    // Something dragged over a line of text. What can be dropped there is, when the user lets go of it.
    virtual bool canDrop(int /*id*/, const DragAndDropAble& /*payload*/) { return false; }
    virtual bool drop(int /*id*/, const DragAndDropAble& /*payload*/) { return false; }
};

// How a control reaches its controller:
//
//     controller_.tell(&IWidgetController::checkChanged, isChecked());
//
// A controller that has gone hears nothing, and answers false.
class ControllerLink {
public:
    // The controller sets the pointer to null when it goes.
    ControllerLink(std::shared_ptr<IWidgetController*> controller, int id)
        : controller_(std::move(controller)),
          id_(id)
    {
    }

    // What the controller throws goes to the trace, since Qt could not take it.
    template <class Answer, class... Values>
    Answer tell(Answer (IWidgetController::*what)(int, Values...),
                std::type_identity_t<Values>... values) const noexcept
    {
        try {
            if (IWidgetController* const controller = *controller_)
                return (controller->*what)(id_, values...);
        } catch (...) {
            traceFailure("The owner of a control");
        }
        return Answer();
    }

private:
    std::shared_ptr<IWidgetController*> controller_;
    int id_;
};

} // namespace qorin
