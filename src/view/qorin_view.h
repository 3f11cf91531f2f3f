// The player's view: a pane in the host's window. It shows the background of the scene, and no scene yet:
// there are no frames to measure or to spread over the screen, and what asks for that changes nothing.
#pragma once

#include "platform/pane.h"
#include "view/i_qorin_view.h"
#include "view/visu_params_x.h"

namespace qorin {

class IQorinApplication;

class QorinView : public IQorinView, PaneListener {
public:
    // Without a pane nothing is seen, and all else is as with one.
    QorinView(std::unique_ptr<Pane> pane, IQorinApplication& application);

    void close() override { pane_.reset(); }
    VisuParamsX& getVisuParams() override { return camera_; }
    void showObject(QorObject* object, ViewPoint viewPoint) override;
    bool showObjectByName(std::string_view name) override;
    SO* addSO(QorObject& object) override;
    void runFrame() override;
    void setVisible(bool visible) override;
    void setFocus() override;
    void setFullScreen(bool) override {}
    void setUsePanoramas(bool) override {}
    void setRenderingEnabled(bool enabled) override { isRendering_ = enabled; }
    void setDisplayRefresh(bool enabled) override { isRefreshing_ = enabled; }
    float getAverageRenderingDelay() const override { return 0; }
    void clearRenderingDelays() override {}

private:
    void keyPressed(int key) override;
    void keyReleased(int key) override;
    void paneUsed() override;

    std::unique_ptr<Pane> pane_; // null once closed
    IQorinApplication& application_;
    VisuParamsX camera_;
    bool isRendering_ = true, isRefreshing_ = true;
};

} // namespace qorin
