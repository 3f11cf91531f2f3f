// The view as the player and its commands see it.
#pragma once

#include "core/str.h"

#include <memory>
#include <optional>
#include <string_view>
#include <vector>

namespace qorin {

struct Color24;
enum class Cursor;
struct Figure;
class IQorinApplication;
class ObserverMotion;
class Picture24;
struct PanePlace;
struct PixelPoint;
struct PictureSize;
class Procedure;
class QorObject;
class QorUniverse;
class RenderOptions;
class SO;
class ViewInput;
class VisuParamsX;
struct ViewSettings;

// Which frames are refined: none, all, or those of a scene at rest.
enum class AntialiasingMode { Off, On, Auto };

class IQorinView {
public:
    virtual ~IQorinView() = default;

    // Leaves the host's window for good. The rest stays callable, for a player that is destroyed by its own
    // doing.
    virtual void close() = 0;

    // What is shown, and what in it is current.
    virtual VisuParamsX& getVisuParams() = 0;

    // Null shows nothing.
    enum ViewPoint { KeepViewPoint, InitViewPoint };
    virtual void showObject(QorObject* object, ViewPoint viewPoint) = 0;
    // False when the universe has none of this name.
    virtual bool showObjectByName(std::string_view name) = 0;

    // Moves the camera, without turning it, until all that is shown fills the window: with a small margin, or
    // up to its border. It does so again when the window gets another size, until somebody has seen the scene
    // in more than a strip, or has moved the camera.
    enum Fit { FitLoosely, FitExactly };
    virtual void fitToScene(Fit fit) = 0;

    // Looks from where a new view does, at a flat plan from above, and fits. The camera keeps its projection.
    virtual void initViewPoint() = 0;

    // A new instance in the object that is shown; the current one, unless it is the first there. Null when
    // that object is a mesh, or would come to contain itself.
    virtual SO* addSO(QorObject& object) = 0;

    // False when there is no such command. With Ask it does not run.
    enum CommandMode { Run, Ask };
    virtual bool runCommandByName(std::string_view name, CommandMode mode) = 0;

    // What the view does until it is done, or gets something else to do. Null for nothing.
    virtual const Procedure* getRunningCommand() const = 0;
    virtual void setRunningCommand(std::unique_ptr<Procedure> command) = 0;

    // Moves the camera by itself.
    virtual ObserverMotion& getObserver() = 0;

    // Brings what is seen up to date. Costs nothing while nothing has changed. A view that is not done with
    // it asks the player for another tick.
    virtual void runFrame() = 0;

    // What is seen, as a picture of its own. Null when it has no surfaces to show, as a wireframe, when the
    // memory is lacking, and when the user has ended it with Escape.
    virtual std::unique_ptr<Picture24> renderPicture(PictureSize size) = 0;
    // A picture of a model that nobody has opened, as if somebody had: all of it, from the front.
    virtual std::unique_ptr<Picture24> renderModel(QorUniverse& model, PictureSize size) = 0;

    // How much of a download has come, from 0 to 1; -1 when there is nothing to show. Every frame has it as a
    // bar.
    virtual void setDownloadProgress(float fraction) = 0;

    // Brings the bar on the screen while the event loop waits. All else stays as the user has last seen it.
    virtual void paintProgress() = 0;

    // Hidden at first.
    virtual void setVisible(bool visible) = 0;
    virtual void setFocus() = 0;

    // The view covers the screen until it loses the keys, or the user presses Escape.
    virtual void setFullScreen(bool fullScreen) = 0;
    virtual bool isFullScreen() const = 0;

    // A change brings a new frame.
    virtual ViewSettings& getSettings() = 0;

    // A panorama is what lies around the camera, drawn once. While panoramas are in use and the tool wants
    // one, the view makes it as soon as the camera stays in its place, shows it instead of the scene until
    // the camera rests, and drops it when the scene changes. It can also be had at once; the next frame drops
    // one that nobody wants.
    virtual void setUsePanoramas(bool use) = 0;
    virtual void renderPanorama() = 0;
    virtual void dropPanorama() = 0;
    virtual bool hasPanorama() const = 0;
    // What has changed in the scene until now need not be seen in the panorama.
    virtual void stampPanorama() = 0;
    // As a JPEG file, which a scene can have as its background. False when there is none, or no file.
    virtual bool savePanorama(std::string_view path) = 0;

    // How good frames are to be. A change brings a new one.
    virtual RenderOptions& getRenderOptions() = 0;
    virtual AntialiasingMode getAntialiasing() const = 0;
    virtual void setAntialiasing(AntialiasingMode mode) = 0;
    // The user's own choice: refines all frames, whatever the antialiasing mode is.
    virtual bool hasHighQuality() const = 0;
    virtual void setHighQuality(bool high) = 0;

    // What the user sees at a point of the pane. Nothing before the first frame.
    virtual std::optional<Color24> getShownColor(PixelPoint point) const = 0;

    virtual int getFrameCount() const = 0;              // so far
    virtual float getAverageRenderingDelay() const = 0; // milliseconds
    virtual void clearRenderingDelays() = 0;

    // For the mouse tools, and whoever chooses one.
    virtual ViewInput& getInput() = 0;
    virtual bool isDragging() const = 0; // whether a tool is
    virtual IQorinApplication& getApplication() = 0;
    virtual PanePlace getPlace() const = 0;
    virtual std::optional<PixelPoint> findPoint(PixelPoint onScreen) const = 0; // see Pane
    virtual void setCursor(Cursor cursor) = 0;
    virtual void setTooltip(const Str& text) = 0;
    virtual void setFigures(std::vector<Figure> figures) = 0;
};

} // namespace qorin
