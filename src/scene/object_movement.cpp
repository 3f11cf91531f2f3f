// An object that is moved as a whole, with all that it holds.
#include "scene/qor_light_source.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"

#include <algorithm>
#include <unordered_set>

namespace qorin {

void QorObject::move(const Movement& movement)
{
    const WorkLimit limit(2000);
    moveShape(movement);
    movePoints(movement);
    for (SO& instance : sos_)
        instance.moveAlong(movement, limit);
    enlargeReach(movement.factor);
    for (SO* const instance : getSOsShowingThis())
        instance->moveMaterial(movement);
}

// Others may have the same mesh, and have not moved.
void QorObject::moveShape(const Movement& movement)
{
    if (!shape_)
        return;
    if (shape_->usersAs<QorObject>().size() > 1) {
        UniList<QorShape>& shapes = getUniverse()->shapes;
        setShape(&shapes.add(shapes.makeUniqueName(shape_->getName()), shape_));
    }
    if (movement.factor != 1)
        shape_->scale(movement.factor);
    if (movement.isTurn())
        shape_->transform(movement.turn);
    if (movement.way != Vect3())
        shape_->translate(movement.way);
}

void QorObject::movePoints(const Movement& movement)
{
    const Mat4 matrix = movement.matrix();
    const auto moveHooks = [&](auto& hooks) {
        for (HookReference& hook : hooks) {
            hook.setPosition(hook.getPosition() * matrix);
            hook.setOrientation(movement.turned(hook.getOrientation()));
            hook.setParameter(hook.getParameter() * movement.factor);
        }
    };
    moveHooks(parentHooks_);
    moveHooks(childHooks_);
    for (HotSpot& spot : hotSpots_)
        spot.setPosition(spot.getPosition() * matrix);
    for (HotSegment& segment : hotSegments_) {
        segment.setStart(segment.getStart() * matrix);
        segment.setEnd(segment.getEnd() * matrix);
    }
}

// How far a lamp shines is measured where it stands, whatever the size of its own instance. One that also
// stands elsewhere shines there as before.
void QorObject::enlargeReach(float factor)
{
    std::unordered_set<const QorObject*> lamps{this};
    std::unordered_set<QorLightSource*> lights{getLightSource()};
    for (const SO& instance : sos_) {
        QorObject* const shown = instance.getObject();
        if (!shown || !shown->getLightSource() || shown->countHolders() > 1)
            continue;
        lamps.insert(shown);
        lights.insert(shown->getLightSource());
    }
    lights.erase(nullptr);
    for (QorLightSource* const light : lights) {
        const std::vector<QorObject*> users = light->usersAs<QorObject>();
        if (!std::all_of(users.begin(), users.end(), [&](QorObject* user) { return lamps.contains(user); }))
            continue;
        QorLightSource::Attenuation attenuation = light->getAttenuation();
        attenuation.range *= factor;
        attenuation.noAttenuationRange *= factor;
        light->setAttenuation(attenuation);
    }
}

} // namespace qorin
