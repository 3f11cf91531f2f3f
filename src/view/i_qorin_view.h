// The view as the player and its commands see it.
#pragma once

namespace qorin {

class IQorinView {
public:
    virtual ~IQorinView() = default;

    // Leaves the host's window for good. The rest stays callable, for a player that is destroyed by its own
    // doing.
    virtual void close() = 0;

    // Hidden at first.
    virtual void setVisible(bool visible) = 0;
    virtual void setFocus() = 0;
    virtual void setFullScreen(bool fullScreen) = 0;
    virtual void setUsePanoramas(bool use) = 0;

    // New frames are made only while this is on.
    virtual void setRenderingEnabled(bool enabled) = 0;

    // Finished frames are shown only while this is on: an event holds them until the host has it.
    virtual void setDisplayRefresh(bool enabled) = 0;

    virtual float getAverageRenderingDelay() const = 0; // milliseconds
    virtual void clearRenderingDelays() = 0;
};

} // namespace qorin
