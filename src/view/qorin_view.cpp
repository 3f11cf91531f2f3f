#include "view/qorin_view.h"

#include "objects/preparation.h"
#include "player/i_qorin_application.h"
#include "scene/qor_universe.h"
#include "view/fit_view.h"

namespace qorin {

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
    pane_.reset();
}

void QorinView::showObject(QorObject* object, ViewPoint viewPoint)
{
    camera_.setObject(object);
    input_.objectChanged();
    if (viewPoint == InitViewPoint)
        initViewPoint();
}

void QorinView::fitToScene(Fit fit)
{
    if (const QorObject* const object = camera_.getObject())
        fitView(camera_, *object, getSize(), {.isExact = fit == FitExactly});
}

void QorinView::initViewPoint()
{
    const bool hasPerspective = camera_.hasPerspective();
    const float scale = camera_.getScale();
    camera_.resetToDefault();
    camera_.setPerspective(hasPerspective);
    camera_.setScale(scale);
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

void QorinView::runFrame()
{
    if (!pane_ || !pane_->isVisible() || !isRendering_ || !isRefreshing_)
        return;
    QorUniverse& universe = *application_.getUniverse();
    finishUniverseLoad(universe);
    if (const auto wait = frames_.update(*pane_, universe, camera_, renderOptions_))
        application_.requestTickWithin(*wait);
}

std::unique_ptr<Picture24> QorinView::renderPicture(PictureSize size)
{
    if (!camera_.getObject() || camera_.getShading() == Shading::Wireframe)
        return nullptr;
    std::unique_ptr<Picture24> picture = createPicture(size);
    if (!picture)
        return nullptr;
    QorUniverse& universe = *application_.getUniverse();
    finishUniverseLoad(universe);
    // Without perspective the scale counts pixels, and the picture is to show the same part of the scene.
    VisuParamsX camera = camera_;
    camera.setScale(camera_.getScale() * static_cast<float>(size.width) /
                    static_cast<float>(getSize().width));
    ScenePainter().draw(universe, camera, renderOptions_, true, *picture);
    return picture;
}

void QorinView::setVisible(bool visible)
{
    if (!pane_)
        return;
    // What the user sees until the first frame.
    pane_->setBackground(Color24::fromFloats(backgroundColor(*application_.getUniverse())));
    pane_->setVisible(visible);
}

void QorinView::setFocus()
{
    if (pane_)
        pane_->setFocus();
}

PanePlace QorinView::getPlace() const { return pane_ ? pane_->getPlace() : PanePlace{{}, getSize(), 1}; }

void QorinView::setCursor(Cursor cursor)
{
    if (pane_)
        pane_->setCursor(cursor);
}

// The host may destroy the player in any of these, and this with it.
void QorinView::buttonPressed(Button button, PixelPoint point)
{
    if (button == Button::Left)
        input_.buttonPressed(point);
}

void QorinView::buttonReleased(Button button, PixelPoint point)
{
    if (button == Button::Left)
        input_.buttonReleased(point);
}

void QorinView::keyPressed(int key)
{
    if (!input_.keyPressed(key))
        application_.keyEvent(key, true);
}
void QorinView::keyReleased(int key) { application_.keyEvent(key, false); }

void QorinView::paneUsed() { application_.requestTick(); }

} // namespace qorin
