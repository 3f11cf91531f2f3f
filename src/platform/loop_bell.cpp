#include "platform/loop_bell.h"

#include "core/attempt.h"

#include <QCoreApplication>
#include <QEvent>
#include <QObject>

#include <atomic>
#include <memory>
#include <utility>

namespace qorin {

class LoopBell::Receiver : public QObject {
public:
    explicit Receiver(std::function<void()> action) : action_(std::move(action)) {}

    void ring()
    {
        if (hasRung_.exchange(true))
            return;
        const bool isPosted = attempt("Waking the event loop", [this] {
            QCoreApplication::postEvent(this, std::make_unique<Ring>(hasRung_).release());
        });
        if (!isPosted)
            hasRung_ = false;
    }

protected:
    void customEvent(QEvent* /*event*/) override
    {
        hasRung_.exchange(false); // what rings from here on may come too late for the action
        attempt("A call from another thread", action_);
    }

private:
    // Qt drops events without delivering them when a program ends its application object, and may get another
    // one later. The bell must be heard again there.
    class Ring : public QEvent {
    public:
        explicit Ring(std::atomic<bool>& flag) : QEvent(QEvent::User), flag_(flag) { passOn(); }
        ~Ring() override
        {
            passOn();
            flag_ = false;
        }

    private:
        // To the loop's thread, as the thread sanitizer knows it, which does not see into Qt.
        static void passOn()
        {
            static std::atomic<bool> hand;
            hand.exchange(true);
        }

        std::atomic<bool>& flag_;
    };

    const std::function<void()> action_;
    std::atomic<bool> hasRung_ = false;
};

LoopBell::LoopBell(std::function<void()> action) : receiver_(std::make_unique<Receiver>(std::move(action))) {}
LoopBell::~LoopBell() = default;

void LoopBell::ring() noexcept { receiver_->ring(); }

} // namespace qorin
