// The player's view: a pane in the host's window that shows the scene, or on the whole screen.
#pragma once

#include "platform/pane.h"
#include "render/render_options.h"
#include "tools/view_input.h"
#include "view/frames.h"
#include "view/observer_motion.h"
#include "view/procedure.h"
#include "view/view_panorama.h"
#include "workspace/visu_params_x.h"

#include <limits>
#include <optional>

namespace qorin {

class IQorinApplication;

class QorinView : public IQorinView, PaneListener {
public:
    // Without a pane nothing is seen, and all else is as with one.
    QorinView(std::unique_ptr<Pane> pane, IQorinApplication& application);

    void close() override;
    VisuParamsX& getVisuParams() override { return camera_; }
    void showObject(QorObject* object, ViewPoint viewPoint) override;
    bool showObjectByName(std::string_view name) override;
    void fitToScene(Fit fit) override;
    void initViewPoint() override;
    SO* addSO(QorObject& object) override;
    bool runCommandByName(std::string_view name, CommandMode mode) override;
    const Procedure* getRunningCommand() const override { return runningCommand_.get(); }
    void setRunningCommand(std::unique_ptr<Procedure> command) override;
    ObserverMotion& getObserver() override { return observer_; }
    void runFrame() override;
    std::unique_ptr<Picture24> renderPicture(PictureSize size) override;
    std::unique_ptr<Picture24> renderModel(QorUniverse& model, PictureSize size) override;
    void setDownloadProgress(float fraction) override { frames_.setDownloadProgress(fraction); }
    void paintProgress() override;
    void setVisible(bool visible) override;
    void setFocus() override;
    void setFullScreen(bool fullScreen) override;
    bool isFullScreen() const override { return pane_ && pane_->isFullScreen(); }
    ViewSettings& getSettings() override { return settings_; }
    void setUsePanoramas(bool use) override;
    void renderPanorama() override;
    void dropPanorama() override { panorama_.drop(); }
    bool hasPanorama() const override { return panorama_.get(); }
    void stampPanorama() override;
    bool savePanorama(std::string_view path) override { return panorama_.save(path); }
    RenderOptions& getRenderOptions() override { return renderOptions_; }
    AntialiasingMode getAntialiasing() const override { return frames_.getAntialiasing(); }
    void setAntialiasing(AntialiasingMode mode) override { frames_.setAntialiasing(mode); }
    bool hasHighQuality() const override { return frames_.hasHighQuality(); }
    void setHighQuality(bool high) override { frames_.setHighQuality(high); }
    std::optional<Color24> getShownColor(PixelPoint point) const override;
    int getFrameCount() const override { return frames_.getCount(); }
    float getAverageRenderingDelay() const override { return frames_.getAverageDelay(); }
    void clearRenderingDelays() override { frames_.clearDelays(); }
    ViewInput& getInput() override { return input_; }
    bool isDragging() const override { return input_.isDragging(); }
    IQorinApplication& getApplication() override { return application_; }
    PanePlace getPlace() const override;
    std::optional<PixelPoint> findPoint(PixelPoint onScreen) const override;
    void setCursor(Cursor cursor) override;
    void setTooltip(const Str& text) override;
    void setFigures(std::vector<Figure> figures) override;

private:
    void buttonPressed(Button button, PixelPoint point) override;
    void buttonReleased(Button button, PixelPoint point) override;
    void pointerMoved(PixelPoint point) override { input_.pointerMoved(point); }
    void pointerLeft() override { input_.pointerLeft(); }
    void wheelTurned(int steps) override;
    void keyPressed(int key) override;
    void keyReleased(int key) override;
    void focusGained() override { endOfFullScreen_.reset(); }
    void focusLost() override;
    void closeAsked() override { leaveFullScreenWithin(0); }
    void paneUsed() override;

    // Never at once, since the window is busy telling why.
    void leaveFullScreenWithin(int milliseconds);
    void updateFullScreen();

    void goOn();
    bool showsFilm() const { return runningCommand_ && runningCommand_->isFilm(); }
    Color24 getBackground() const;

    // For a picture of some size.
    void fitCamera(VisuParamsX& camera, PictureSize size, Fit fit) const;
    void fitAnew();

    // Brings the scene and the camera up to date.
    RenderContext prepareContext();
    std::unique_ptr<Picture24> drawPicture(QorUniverse& universe, RenderContext context,
                                           PictureSize size) const;
    void updatePanorama(RenderContext& context);
    PanoramaQuality choosePanoramaQuality() const;

    PictureSize getSize() const { return pane_ ? pane_->getPlace().size : PictureSize{800, 600}; }

    // The latest fit. Hosts arrange their windows after they have opened a model, so it is made again for
    // each size, until somebody has had the time to see it or has moved the camera.
    struct UnseenFit {
        Fit fit;
        PictureSize size;
        int cameraChange;
        double firstFrame = std::numeric_limits<double>::infinity(); // on the devices' clock
    };

    std::unique_ptr<Pane> pane_; // null once closed
    IQorinApplication& application_;
    VisuParamsX camera_;
    std::optional<UnseenFit> unseenFit_;
    RenderOptions renderOptions_;
    ViewSettings settings_;
    ViewPanorama panorama_;
    Frames frames_;
    ViewInput input_{*this};
    ObserverMotion observer_;
    std::unique_ptr<Procedure> runningCommand_;
    bool leavesMenuToHost_ = false;         // once the right button comes up
    std::optional<double> endOfFullScreen_; // on the devices' clock, once something has ended it
};

} // namespace qorin
