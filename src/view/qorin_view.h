// The player's view: a pane in the host's window. It shows its background only: there are no frames yet to
// hold back, to measure or to spread over the screen, and what asks for that changes nothing.
#pragma once

#include "platform/pane.h"
#include "view/i_qorin_view.h"

namespace qorin {

class IQorinApplication;

class QorinView final : public IQorinView, PaneListener {
public:
    QorinView(std::unique_ptr<Pane> pane, IQorinApplication& application);

    void close() override { pane_.reset(); }
    void setVisible(bool visible) override;
    void setFocus() override;
    void setFullScreen(bool) override {}
    void setUsePanoramas(bool) override {}
    void setRenderingEnabled(bool) override {}
    void setDisplayRefresh(bool) override {}
    float getAverageRenderingDelay() const override { return 0; }
    void clearRenderingDelays() override {}

private:
    void keyPressed(int key) override;
    void keyReleased(int key) override;

    std::unique_ptr<Pane> pane_; // null once closed
    IQorinApplication& application_;
};

} // namespace qorin
