// The host as the two functions that it gave when it made the player. Either may be null.
#pragma once

#include "player/i_qorin_player_control.h"
#include "qorin3dsharp.h"

namespace qorin {

class HostCallbacks final : public IQorinPlayerControl {
public:
    HostCallbacks(void* hostWindow, QorinEventCallback event, QorinTextCallback text, const char* startText);

    void signal(const Str& eventText) override;
    void* getWindow() const override { return hostWindow_; }
    const Str& getInitText() const override { return startText_; }
    Str askText() override;

private:
    void* const hostWindow_;
    const QorinEventCallback event_;
    const QorinTextCallback text_;
    const Str startText_;
};

} // namespace qorin
