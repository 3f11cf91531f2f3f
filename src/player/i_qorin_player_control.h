// The host as its player sees it.
#pragma once

#include "core/str.h"

namespace qorin {

class IQorinPlayerControl {
public:
    virtual ~IQorinPlayerControl() = default;

    // Hands over one event. The host may do anything before this returns, also destroy the player.
    virtual void signal(const Str& eventText) = 0;

    // The folder that relative paths start from.
    virtual const Str& getInitText() const = 0;

    // Asks for a text; an event has told the host which.
    virtual Str askText() = 0;
};

} // namespace qorin
