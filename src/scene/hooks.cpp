#include "scene/hooks.h"

#include "core/angles.h"
#include "core/encoding.h"
#include "scene/qor_object.h"
#include "scene/rotation.h"

#include <algorithm>

namespace qorin {

std::uint64_t ObjectPoint::drawIdentity()
{
    static std::uint64_t last = 0;
    return ++last;
}

ObjectPoint& ObjectPoint::operator=(const ObjectPoint& source)
{
    class_ = source.class_;
    return *this;
}

QorObject& ObjectPoint::getObject() const { return *static_cast<QorObject*>(getParent()); }

void ObjectPoint::setName(std::string_view name)
{
    name = cutToLength(name, ListBase::MaxNameLength);
    if (name == getName())
        return;
    if (auto* const object = static_cast<QorObject*>(getParent()))
        object->renameItem(*this, name);
    else
        Node::setName(name);
    touch();
}

void ObjectPoint::setClass(int number) { set(class_, std::clamp(number, 0, HighestClass)); }

void HookReference::setPosition(const Vect3& position) { set(position_, clampEach(position, Coordinates)); }

void HookReference::setOrientation(const Vect3& orientation)
{
    set(orientation_, Vect3{wrapAngle(orientation.x), wrapAngle(orientation.y), wrapAngle(orientation.z)});
}

std::vector<SO*> HookReference::getHookedInstances() const { return usersAs<SO>(); }

Mat4 HookReference::frameMatrix() const { return {eulerToFrameMatrix(orientation_), position_}; }

void HookReference::refresh(std::uint32_t)
{
    visitUsersAs<SO>([](SO& instance) { instance.placementChanged(); });
}

} // namespace qorin
