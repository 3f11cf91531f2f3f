// The events that wait for the host. It gets them one at a time, in the order in which they were fired.
//
// An event may hold the display: from the moment it is fired until the host has dealt with it, no new frame
// is shown.
#pragma once

#include "core/str.h"

#include <deque>
#include <functional>

namespace qorin {

struct EventElt {
    Str text;
    bool holdsDisplay = false;
};

class EventsQueue {
public:
    void add(EventElt event) { pending_.push_back(std::move(event)); }

    // Hands over the oldest event. False when there is none, or when this is called from inside a delivery:
    // a host that runs its event loop there gets the next event after it has returned.
    bool deliver(const std::function<void(const EventElt&)>& host);

    bool isEmpty() const { return pending_.empty(); }
    bool isDelivering() const { return underWay_; }
    bool holdsDisplay() const;

    void clear() { pending_.clear(); }

private:
    std::deque<EventElt> pending_;
    const EventElt* underWay_ = nullptr;
};

} // namespace qorin
