#include "player/events_queue.h"

#include <algorithm>

namespace qorin {

namespace {

// Also ends with an exception, after which the next event must still come.
class Delivery {
public:
    Delivery(const EventElt*& place, const EventElt& event) : place_(place) { place_ = &event; }
    ~Delivery() { place_ = nullptr; }
    Delivery(const Delivery&) = delete;
    Delivery& operator=(const Delivery&) = delete;

private:
    const EventElt*& place_;
};

} // namespace

bool EventsQueue::deliver(const std::function<void(const EventElt&)>& host)
{
    if (underWay_ || pending_.empty())
        return false;
    const EventElt event = std::move(pending_.front());
    pending_.pop_front();
    const Delivery delivery(underWay_, event);
    host(event);
    return true;
}

bool EventsQueue::holdsDisplay() const
{
    const auto holds = [](const EventElt& event) { return event.holdsDisplay; };
    return (underWay_ && holds(*underWay_)) || std::any_of(pending_.begin(), pending_.end(), holds);
}

} // namespace qorin
