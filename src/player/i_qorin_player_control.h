// The host as its player sees it.
#pragma once

#include "core/str.h"

namespace qorin {

class IQorinPlayerControl {
public:
    virtual ~IQorinPlayerControl() = default;

    // Hands over one event. The host may do anything before this returns, also destroy the player.
    virtual void signal(const Str& eventText) = 0;

    // The native id of the window that the player is in; null when there is none.
    virtual void* getWindow() const { return nullptr; }

    // The folder that relative paths start from.
    virtual const Str& getInitText() const = 0;

    // Asks for the password of a model that is to be opened. The host may do anything before this returns.
    virtual Str askText() = 0;
};

} // namespace qorin
