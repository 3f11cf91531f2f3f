#include "view/qorin_view.h"

#include "core/angles.h"
#include "core/numbers.h"
#include "core/trace.h"
#include "platform/message_box.h"
#include "render/panorama.h"
#include "scene/preparation.h"
#include "scene/qor_universe.h"
#include "tools/drag_and_drop.h"
#include "tools/tool_table.h"
#include "tools/under_pointer.h"
#include "view/fit_view.h"
#include "view/view_commands.h"
#include "workspace/camera_animation.h"
#include "workspace/host_events.h"
#include "workspace/i_qorin_application.h"
#include "workspace/own_scene.h"
#include "workspace/player_settings.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace qorin {

namespace {

void resetViewPoint(VisuParamsX& camera)
{
    const bool hasPerspective = camera.hasPerspective();
    const float scale = camera.getScale();
    camera.resetToDefault();
    camera.setPerspective(hasPerspective);
    camera.setScale(scale);
}

// From the front, where a new view looks from, a plan would be a mere line.
void lookAtPlanFromAbove(VisuParamsX& camera)
{
    constexpr float Flat = 0.01f;                  // of what it is long
    constexpr Vect3 FromAbove{-Pi / 2, Pi / 2, 0}; // with x to the right
    const Box3 box = camera.getObject() ? camera.getObject()->getBox() : Box3();
    if (box.valid() && box.size().z <= Flat * box.largestExtent())
        camera.setOrientation(FromAbove);
}

// What fits into a strip is a dot.
bool showsMoreThanDots(PictureSize size)
{
    constexpr int LeastSide = 50;
    return std::min(size.width, size.height) >= LeastSide;
}

} // namespace

QorinView::QorinView(std::unique_ptr<Pane> pane, IQorinApplication& application)
    : pane_(std::move(pane)),
      application_(application)
{
    if (pane_)
        pane_->setListener(this);
}

void QorinView::close()
{
    input_.close();
    runningCommand_.reset();
    pane_.reset();
}

void QorinView::showObject(QorObject* object, ViewPoint viewPoint)
{
    camera_.setObject(object);
    input_.objectChanged();
    observer_.restart();
    if (viewPoint == KeepViewPoint)
        return;
    resetViewPoint(camera_);
    fitToScene(FitLoosely);
}

void QorinView::fitCamera(VisuParamsX& camera, PictureSize size, Fit fit) const
{
    if (const QorObject* const object = camera.getObject())
        fitView(camera, *object, size, {.withLights = settings_.showsLights, .isExact = fit == FitExactly});
}

void QorinView::fitToScene(Fit fit)
{
    fitCamera(camera_, getSize(), fit);
    unseenFit_ = {fit, getSize(), camera_.getChangeCount()};
}

void QorinView::fitAnew()
{
    constexpr double TimeToSee = 100; // milliseconds
    if (!unseenFit_)
        return;
    if (unseenFit_->cameraChange != camera_.getChangeCount() ||
        inputDevices().milliseconds() - unseenFit_->firstFrame >= TimeToSee)
        unseenFit_.reset();
    else if (unseenFit_->size != getSize())
        fitToScene(unseenFit_->fit);
}

void QorinView::initViewPoint()
{
    resetViewPoint(camera_);
    lookAtPlanFromAbove(camera_);
    fitToScene(FitLoosely);
}

bool QorinView::showObjectByName(std::string_view name)
{
    const QorUniverse* const universe = application_.getUniverse();
    QorObject* const object = universe ? universe->objects.findName(name) : nullptr;
    if (object)
        showObject(object, InitViewPoint);
    return object;
}

SO* QorinView::addSO(QorObject& object)
{
    QorObject* const holder = camera_.getObject();
    if (!holder || holder->getShape())
        return nullptr;
    SO* const instance = holder->createSO(&object);
    if (!instance)
        return nullptr;
    camera_.setCurrentSO(instance);
    // With the first thing to see the view begins anew, and so without a current instance.
    if (holder->getSOs().count() == 1)
        showObject(holder, InitViewPoint);
    return instance;
}

bool QorinView::runCommandByName(std::string_view name, CommandMode mode)
{
    const ViewCommand* const command = findViewCommand(name);
    if (!command || mode == Ask)
        return command;
    if (command->changesScene && !showsOwnScene(*this))
        application_.showMessageBox({MessageBox::Warning, "Qorin 3D", Str(NotOwn)});
    else
        command->run(*this);
    return true;
}

void QorinView::setRunningCommand(std::unique_ptr<Procedure> command)
{
    runningCommand_ = std::move(command);
    application_.requestTick();
}

// What needs nobody in front of the view, and no window.
void QorinView::goOn()
{
    constexpr int ShortestStep = 5; // milliseconds
    if (runningCommand_ && !runningCommand_->step())
        runningCommand_.reset();
    if (observer_.step(camera_) || runningCommand_)
        application_.requestTickWithin(ShortestStep);
}

RenderContext QorinView::prepareContext()
{
    QorUniverse& universe = *application_.getUniverse();
    fitAnew();
    followWhileRecording(camera_);
    finishUniverseLoad(universe);
    const ToolEntry* const tool = input_.getTool();
    const bool highlightsCurrent = settings_.highlightsCurrent && tool && tool->worksOnSceneObjects;
    return {universe, camera_, renderOptions_, settings_,
            highlightsCurrent ? camera_.getCurrentSO() : nullptr};
}

void QorinView::runFrame()
{
    goOn();
    updateFullScreen();
    const bool isVisible = pane_ && pane_->isVisible();
    if (!isVisible)
        input_.viewHidden();
    if (!isVisible || !application_.mayShowFrames())
        return frames_.releaseMemory();
    RenderContext context = prepareContext();
    updatePanorama(context);
    if (const auto wait = frames_.update(*pane_, context))
        application_.requestTickWithin(*wait);
    if (unseenFit_ && showsMoreThanDots(getSize()))
        unseenFit_->firstFrame = std::min(unseenFit_->firstFrame, inputDevices().milliseconds());
}

void QorinView::paintProgress()
{
    if (!pane_ || !pane_->isVisible() || !application_.getSettings().refreshDisplay)
        return;
    frames_.showProgress(*pane_, getBackground());
    pane_->paintNow();
}

void QorinView::updatePanorama(RenderContext& context)
{
    const ToolEntry* const tool = input_.getTool();
    if (!application_.getSettings().usesPanoramas || !tool || !tool->onlyTurnsCamera())
        panorama_.drop();
    else if (panorama_.update(context, choosePanoramaQuality()))
        application_.requestTick();
    context.panorama = panorama_.get();
}

PanoramaQuality QorinView::choosePanoramaQuality() const
{
    const PlayerSettings& settings = application_.getSettings();
    return {settings.panoramaFixedSize ? settings.panoramaSize
                                       : choosePanoramaSize(getSize(), camera_.getFocalLength()),
            settings.panoramaMaxQuality};
}

void QorinView::setUsePanoramas(bool use) { application_.getSettings().usesPanoramas = use; }

void QorinView::renderPanorama() { panorama_.make(prepareContext(), choosePanoramaQuality()); }

void QorinView::stampPanorama() { panorama_.stamp(prepareContext().universe); }

std::unique_ptr<Picture24> QorinView::renderPicture(PictureSize size)
{
    const RenderContext shown = prepareContext();
    // Without perspective the scale counts pixels, and the picture is to show the same part of the scene.
    VisuParamsX camera = camera_;
    camera.setScale(camera_.getScale() *
                    (static_cast<float>(size.width) / static_cast<float>(getSize().width)));
    return drawPicture(*application_.getUniverse(),
                       {shown.universe, camera, shown.options, shown.settings, shown.highlighted}, size);
}

std::unique_ptr<Picture24> QorinView::renderModel(QorUniverse& model, PictureSize size)
{
    VisuParamsX camera = camera_;
    camera.setObject(model.firstTopObject());
    if (!entryOf(camera.getShading()).isForPictures)
        camera.setShading(Shading::Textured);
    finishUniverseLoad(model);
    resetViewPoint(camera);
    lookAtPlanFromAbove(camera);
    fitCamera(camera, size, FitLoosely);
    return drawPicture(model, {model, camera, renderOptions_, settings_}, size);
}

std::unique_ptr<Picture24> QorinView::drawPicture(QorUniverse& universe, RenderContext context,
                                                  PictureSize size) const
{
    if (!context.camera.getObject() || !entryOf(context.camera.getShading()).isForPictures)
        return nullptr;
    std::unique_ptr<Picture24> picture = createPicture(size);
    if (!picture)
        return nullptr;
    context.settings.symbols.axes = false; // they help to work on the scene
    ScenePainter painter;
    bool isWhole = painter.draw(context, true, *picture);
    if (isWhole && awaitsVideos(universe)) {
        const PictureWait wait = waitForVideos(universe);
        if (wait == PictureWait::TooLong)
            traceMessage("A picture was made without videos that take too long to begin");
        isWhole = wait != PictureWait::Cancelled && painter.draw(context, true, *picture);
    }
    return isWhole ? std::move(picture) : nullptr;
}

std::optional<Color24> QorinView::getShownColor(PixelPoint point) const
{
    const Picture24* const picture = frames_.getPicture();
    const PicturePoint pixel = pixelAt(*this, point);
    const PictureSize size = picture ? picture->getSize() : PictureSize{};
    return pixel.x >= 0 && pixel.x < size.width && pixel.y >= 0 && pixel.y < size.height
               ? std::optional(picture->getPixel(pixel))
               : std::nullopt;
}

void QorinView::setVisible(bool visible)
{
    if (!pane_)
        return;
    pane_->setBackground(getBackground());
    pane_->setVisible(visible);
}

// What the user sees until the first frame.
Color24 QorinView::getBackground() const
{
    const RenderContext context{*application_.getUniverse(), camera_, renderOptions_, settings_};
    return Color24::fromFloats(context.getBackground());
}

void QorinView::setFocus()
{
    if (pane_)
        pane_->setFocus();
}

void QorinView::setFullScreen(bool fullScreen)
{
    if (fullScreen != isFullScreen())
        input_.viewHidden(); // and another one of another size comes
    if (pane_)
        pane_->setFullScreen(fullScreen);
    endOfFullScreen_.reset(); // the pane may have lost the keys by this
}

void QorinView::leaveFullScreenWithin(int milliseconds)
{
    endOfFullScreen_ = inputDevices().milliseconds() + milliseconds;
}

void QorinView::updateFullScreen()
{
    if (!endOfFullScreen_ || !isFullScreen())
        return;
    const double left = *endOfFullScreen_ - inputDevices().milliseconds();
    if (left <= 0)
        setFullScreen(false);
    else
        application_.requestTickWithin(static_cast<int>(std::ceil(left)));
}

PanePlace QorinView::getPlace() const { return pane_ ? pane_->getPlace() : PanePlace{{}, getSize(), 1}; }

std::optional<PixelPoint> QorinView::findPoint(PixelPoint onScreen) const
{
    return pane_ ? pane_->findPoint(onScreen) : std::nullopt;
}

void QorinView::setCursor(Cursor cursor)
{
    if (pane_)
        pane_->setCursor(cursor);
}

// The end of a drag puts the pointer back to where it was. Qt tells of that also when the window has just
// been minimised.
void QorinView::setTooltip(const Str& text)
{
    if (pane_)
        pane_->setTooltip(pane_->isVisible() ? text : Str());
}

void QorinView::setFigures(std::vector<Figure> figures)
{
    if (pane_)
        pane_->setFigures(std::move(figures));
}

// The host may destroy the player in any of these, and this with it.
void QorinView::buttonPressed(Button button, PixelPoint point)
{
    const auto player = application_.hold();
    dragAndDrop().catchUp(*this);
    if (button == Button::Left) {
        if (!showsFilm())
            input_.buttonPressed(point);
    } else if (dragAndDrop().isDragging()) {
        dragAndDrop().dropAt(toScreen(*this, point));
    } else if (!inputDevices().isDown(Button::Left)) { // else it is for a drag
        // A tooltip would lie over the menu.
        input_.pointerLeft();
        setTooltip({});
        leavesMenuToHost_ = !application_.getSettings().contextMenu;
        application_.showContextMenu();
    }
}

void QorinView::buttonReleased(Button button, PixelPoint point)
{
    if (button == Button::Right) {
        if (std::exchange(leavesMenuToHost_, false))
            application_.fireEvent(host_event::ContextMenu, IQorinApplication::Synchronous);
        return;
    }
    const auto player = application_.hold();
    dragAndDrop().catchUp(*this);
    input_.buttonReleased(point);
}

void QorinView::wheelTurned(int steps)
{
    application_.fireEvent(Str(host_event::MouseWheel) + ' ' + intToText(steps),
                           IQorinApplication::Synchronous);
}

void QorinView::keyPressed(int key)
{
    if (input_.keyPressed(key))
        return;
    if (key == key::Escape && showsFilm())
        return setRunningCommand(nullptr);
    if (key == key::Escape && isFullScreen())
        return leaveFullScreenWithin(0);
    if (observer_.isFlyby())
        handleNavigationKey(*this, key, true);
    application_.keyEvent(key, true);
}

void QorinView::keyReleased(int key)
{
    if (observer_.isFlyby())
        handleNavigationKey(*this, key, false);
    application_.keyEvent(key, false);
}

void QorinView::focusLost()
{
    // A window manager that arranges its windows may take the keys and give them back.
    leaveFullScreenWithin(200);
}

void QorinView::paneUsed() { application_.requestTick(); }

} // namespace qorin
