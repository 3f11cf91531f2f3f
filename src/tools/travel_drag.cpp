#include "tools/travel_drag.h"

#include "platform/cursor.h"
#include "platform/pane.h"
#include "scene/qor_object.h"
#include "tools/under_pointer.h"
#include "workspace/i_qorin_view.h"
#include "workspace/visu_params_x.h"

#include <utility>

namespace qorin {

namespace {

float sizeOfStep(IQorinView& view, TravelUnit unit)
{
    switch (unit) {
    case TravelUnit::Pixels:
        return view.getPlace().pixelRatio;
    case TravelUnit::SceneSize:
        return static_cast<float>(sizeOfScene(view.getVisuParams()) * 0.0004);
    case TravelUnit::Radians:
        return 0.0075f;
    case TravelUnit::Exponents:
        return 0.005f;
    }
    return 1;
}

} // namespace

float sizeOfScene(const VisuParamsX& camera)
{
    const QorObject* const object = camera.getObject();
    return object ? length(object->getBox().size()) : 0;
}

TravelDrag::TravelDrag(IQorinView& view, PixelPoint press, TravelUnit unit)
    : press_(toScreen(view, press)),
      unit_(sizeOfStep(view, unit)),
      travel_(press_)
{
    showCursor(false);
}

TravelDrag::~TravelDrag() { showPointer(); }

void TravelDrag::showPointer()
{
    if (std::exchange(isHidden_, false))
        showCursor(true);
}

void TravelDrag::moveTo(IQorinView& view, PixelPoint pointer)
{
    travel_.follow(pointer, slowsWithSpace() && inputDevices().isKeyDown(key::Space) ? 0.1f : 1);
    const Vect2 given = travel_.way * unit_;
    Vect2 way = given;
    travel(view, way);
    if (way != given) // which takes a unit that is not 0
        travel_.way = way / unit_;
}

void TravelDrag::end(IQorinView& view, Ending ending)
{
    if (ending == Cancelled || !drop(view))
        putBack(view);
    inputDevices().movePointer(press_);
    showPointer();
}

} // namespace qorin
