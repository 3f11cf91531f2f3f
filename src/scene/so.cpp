#include "scene/so.h"

#include "core/angles.h"
#include "core/encoding.h"
#include "scene/qor_animation.h"
#include "scene/qor_material.h"
#include "scene/qor_object.h"
#include "scene/qor_script.h"
#include "scene/qor_universe.h"
#include "scene/rotation.h"
#include "scene/scene_reading.h"

#include <algorithm>
#include <cmath>

namespace qorin {

namespace {

constexpr Range Positions{-1e13f, 1e13f};
constexpr Range Angles{-17453.293f, 17453.293f}; // a million degrees
constexpr Range Scales{-10000, 10000};
constexpr Range Sizes{1e-9f, 1e9f};
constexpr Range MaterialScales{1e-6f, 1e6f};

} // namespace

QorUniverse* MaterialInfo::Look::getUniverse() const { return instance_.getUniverse(); }

void MaterialInfo::Look::refresh(std::uint32_t changeId)
{
    // It may have gone, or another one has taken its place.
    instance_.getHolder().instanceChanged(instance_);
    QorUniverse* const universe = getUniverse();
    if (!universe)
        return;
    if (QorMaterial* const worn = instance_.getMaterial())
        universe->noteWorn(*worn);
    universe->propagate(changeId);
}

const Mat4* MaterialInfo::getMatrix() const
{
    if (position == Vect3() && orientation == Vect3() && scale == 1)
        return nullptr;
    if (!matrix_) {
        SceneReading::assertNone();
        matrix_ = {eulerToFrameMatrix(orientation) * scale, position};
    }
    return &*matrix_;
}

SO::SO(QorObject& holder) : holder_(holder) { setParent(&holder); }

SO::~SO() { holder_.instanceGoes(*this); }

void SO::trackChanged()
{
    if (QorUniverse* const universe = getUniverse())
        universe->changes.note(*this);
}

void SO::refresh(std::uint32_t) { holder_.instanceChanged(*this); }

SO& SO::operator=(const SO& source)
{
    if (&source == this)
        return *this;
    position_.set(source.getPosition());
    orientation_.set(source.getOrientation());
    scales_.set(source.getScales());
    size_ = source.size_;
    anchor_ = source.anchor_;
    frozen_ = source.frozen_;
    selectable_ = source.selectable_;
    catchMaterial_ = source.catchMaterial_;
    tooltip_ = source.tooltip_;
    scripts_ = nullptr;
    if (source.scripts_)
        *(scripts_ = std::make_unique<EventScripts>(*this)) = *source.scripts_;
    setMaterial(source.getMaterial());
    if (getMaterial())
        *materialInfo_ = *source.materialInfo_;
    setObject(source.object_);
    placementChanged();
    return *this;
}

void SO::setName(std::string_view name)
{
    name = cutToLength(name, ListBase::MaxNameLength);
    if (name == getName())
        return;
    holder_.renameItem(*this, name);
    touch();
    holder_.contentsChanged();
}

QorObject* SO::getObject() const { return object_; }

SO::SetObjectResult SO::setObject(QorObject* object)
{
    if (object == object_)
        return ObjectSet;
    if (object && !holder_.canShow(*object))
        return WouldContainItself;
    // The hooks by which others hang here, and by which this hangs, are those of the old object.
    for (SO* child : getHookedInstances())
        child->detachFromParent();
    detachFromParent();
    if (object_)
        object_->noteChange();
    set(object_, object);
    holder_.contentsChanged();
    return ObjectSet;
}

void SO::setAnimated(AnimValue& value, const Vect3& newValue, QorAnimation* animation)
{
    if (frozen_)
        return;
    if (animation)
        animation->setAnimatedValue(value, newValue);
    else
        value.setWithRest(newValue);
}

void SO::setPosition(const Vect3& position, QorAnimation* animation)
{
    setAnimated(position_, clampEach(position, Positions), animation);
}

void SO::setOrientation(const Vect3& angles, QorAnimation* animation)
{
    setAnimated(orientation_, clampEach(angles, Angles), animation);
}

void SO::setScales(const Vect3& scales, QorAnimation* animation)
{
    setAnimated(scales_, clampEach(scales, Scales), animation);
}

void SO::setSize(float size)
{
    if (!frozen_ && store(size_, Sizes.clamp(size)))
        placementChanged();
}

void SO::setAnchor(const Vect3& anchor)
{
    if (store(anchor_, clampEach(anchor, Positions)))
        placementChanged();
}

namespace {

float largestAxis(const Mat3& axes) { return std::max({length(axes.x), length(axes.y), length(axes.z)}); }

// What is flat in some direction has no axis left there. One at right angles to the others takes its place.
void replaceLostAxes(Mat3& axes)
{
    for (int axis = 0; axis < 3; ++axis) {
        const Vect3 &next = axes[(axis + 1) % 3], &last = axes[(axis + 2) % 3];
        if (axes[axis] == Vect3())
            axes[axis] = next == Vect3()   ? perpendicularVector(last)
                         : last == Vect3() ? perpendicularVector(next)
                                           : normalised(cross(next, last));
    }
}

// The turn in a placement that these scales are part of. When it is mirrored and they are not, one of them
// changes its sign.
Vect3 orientationOf(Mat3 axes, Vect3& scales)
{
    for (int axis = 0; axis < 3; ++axis)
        axes[axis] = normalised(axes[axis]) * std::copysign(1.0f, scales[axis]);
    replaceLostAxes(axes);
    if (determinant(axes) < 0) {
        scales.x = -scales.x;
        axes.x = -axes.x;
    }
    return frameMatrixToEuler(axes);
}

} // namespace

void SO::setFrame(const Mat4& frame)
{
    const float extent = largestAxis(frame.linear);
    // No scales make something of size 0.
    if ((extent == 0 || size_ == 0) && store(size_, extent))
        placementChanged();
    Placement placement{frame.origin, getOrientation()};
    if (extent != 0)
        placement = placementAt(frame, getScales());
    orientation_.setWithRest(placement.orientation);
    scales_.setWithRest(placement.scales);
    position_.setWithRest(placement.position);
}

Placement SO::placementAt(const Mat4& frame, Vect3 scales) const
{
    for (int axis = 0; axis < 3; ++axis) {
        // A scale that is the same but for rounding stays as it was set.
        const float extent = length(frame.linear[axis]) / size_;
        if (std::fabs(extent - std::fabs(scales[axis])) > 1e-5f * extent)
            scales[axis] = std::copysign(extent, scales[axis]);
    }
    const Vect3 orientation = orientationOf(frame.linear, scales);
    return {clampEach(frame.origin + anchor_ * frame.linear, Positions), orientation,
            clampEach(scales, Scales)};
}

void SO::moveAlong(const Movement& movement, const WorkLimit& limit)
{
    if (frozen_ || getAssociation())
        return;
    const auto move = [&](Placement placement) {
        placement.position = clampEach(placement.position * movement.matrix(), Positions);
        placement.orientation = movement.turned(placement.orientation);
        return placement;
    };
    changeWithKeys(animatedPlacement(), getUniverse()->animation, move, move,
                   movement.isTurn() ? &limit : nullptr);
    setSize(size_ * movement.factor);
}

void SO::moveMaterial(const Movement& movement)
{
    const MaterialInfo* const info = getMaterialInfo();
    if (!info || info->globalReference)
        return;
    setMaterialPosition(info->position * movement.matrix());
    setMaterialOrientation(movement.turned(info->orientation));
    setMaterialScale(info->scale * movement.factor);
}

Vect3 SO::getAbsoluteOrientation() const
{
    Vect3 scales = scales_.get();
    return orientationOf(getMatrix().linear, scales);
}

std::vector<SO*> SO::getHookedInstances() const
{
    std::vector<SO*> children = usersAs<SO>();
    std::reverse(children.begin(), children.end());
    return children;
}

void SO::placementChanged()
{
    touch();
    const std::uint32_t changeId = getChangeId();
    for (SO* moved = this; moved; moved = nextOfTree(*moved)) {
        moved->propagate(changeId);
        moved->matrixValid_ = false;
    }
}

// A list of those to come would take memory, and a hook that tells of its change has none.
SO* SO::nextOfTree(const SO& last) const
{
    Refresher* next = last.latestUser(); // the first that hangs there
    for (const SO* above = &last; !next && above != this; above = above->association_.parent)
        next = above->association_.parent.nextUser();
    return static_cast<SO*>(next);
}

Mat4 SO::localMatrix(const Placement& placement, bool keepX, bool keepY) const
{
    Mat3 linear = eulerToFrameMatrix(placement.orientation);
    for (int axis = 0; axis < 3; ++axis)
        linear[axis] *= placement.scales[axis] * size_;
    const Vect3& position = placement.position;
    const Vect3 place{keepX ? position.x : 0, keepY ? position.y : 0, position.z};
    return {linear, place - anchor_ * linear};
}

const Mat4& SO::getMatrix() const
{
    if (matrixValid_)
        return matrix_;
    SceneReading::assertNone();
    std::vector<const SO*> outdated;
    for (const SO* instance = this; instance && !instance->matrixValid_; instance = instance->getHookParent())
        outdated.push_back(instance);
    for (; !outdated.empty(); outdated.pop_back())
        outdated.back()->updateMatrix();
    return matrix_;
}

Mat4 SO::getMatrixAtRest() const
{
    Mat4 matrix;
    for (const SO* instance = this; instance; instance = instance->getHookParent())
        matrix =
            matrix * instance->matrixOnHook({instance->position_.getRest(), instance->orientation_.getRest(),
                                             instance->scales_.getRest()});
    return matrix;
}

Mat3 SO::getPositionAxes() const
{
    const HooksAssociation* const hooks = getAssociation();
    if (!hooks)
        return {};
    Mat3 axes = hooks->parentHook->frameMatrix().linear * hooks->parent->getMatrix().linear;
    if (!hooks->childHook->getXMoves())
        axes.x = {};
    if (!hooks->childHook->getYMoves())
        axes.y = {};
    return axes;
}

Box3 SO::getBox() const { return object_ ? object_->getBox().transformed(getMatrix()) : Box3(); }

Mat4 SO::matrixOnHook(const Placement& placement) const
{
    const HooksAssociation* const hooks = getAssociation();
    if (!hooks)
        return localMatrix(placement);
    const ChildHookReference& childHook = *hooks->childHook.get();
    return inverse(childHook.frameMatrix()) *
           localMatrix(placement, childHook.getXMoves(), childHook.getYMoves()) *
           hooks->parentHook->frameMatrix();
}

void SO::updateMatrix() const
{
    matrix_ = matrixOnHook(getPlacement());
    if (const SO* const parent = getHookParent())
        matrix_ = matrix_ * parent->matrix_;
    matrixValid_ = true;
}

const EventScripts& SO::getScripts() const
{
    static Refresher nobody;
    static const EventScripts none(nobody);
    return scripts_ ? *scripts_ : none;
}

// Nobody has to save a scene because he has clicked in it.
void SO::setSelected(bool selected)
{
    const QorUniverse::OnlyShown onlyShown;
    set(selected_, selected);
}

void SO::setScript(SceneEvent event, QorScript* script)
{
    if (!scripts_ && !script)
        return;
    if (!scripts_)
        scripts_ = std::make_unique<EventScripts>(*this);
    set((*scripts_)[event], script);
}

QorMaterial* SO::getMaterial() const { return materialInfo_ ? materialInfo_->material.get() : nullptr; }

void SO::setMaterial(QorMaterial* material)
{
    if (material == getMaterial())
        return;
    // A material lies as the one before it did. One that follows none lies anew.
    if (!getMaterial())
        materialInfo_ = std::make_unique<MaterialInfo>(*this);
    materialInfo_->material = material;
    if (QorUniverse* const universe = getUniverse(); universe && material)
        universe->noteWorn(*material);
    touch();
}

template <class T>
void SO::setMaterialPlace(T MaterialInfo::*place, const T& value)
{
    if (!getMaterial() || !store(materialInfo_.get()->*place, value))
        return;
    materialInfo_->forgetMatrix();
    touch();
}

void SO::setMaterialGlobalReference(bool global) { setMaterialPlace(&MaterialInfo::globalReference, global); }

void SO::setMaterialPosition(const Vect3& position)
{
    setMaterialPlace(&MaterialInfo::position, clampEach(position, Positions));
}

void SO::setMaterialOrientation(const Vect3& angles)
{
    setMaterialPlace(&MaterialInfo::orientation,
                     {wrapAngle(angles.x), wrapAngle(angles.y), wrapAngle(angles.z)});
}

void SO::setMaterialScale(float scale)
{
    setMaterialPlace(&MaterialInfo::scale, MaterialScales.clamp(scale));
}

bool SO::hangsOn(const SO& candidate) const
{
    const SO* instance = this;
    while (instance && instance != &candidate)
        instance = instance->getHookParent();
    return instance;
}

bool SO::canHangOn(const SO& parent) const
{
    if (&parent == this || &parent.holder_ != &holder_)
        return false;
    // Mostly nothing hangs here yet, and a long chain above need not be walked.
    return !latestUser() || !parent.hangsOn(*this);
}

bool SO::hooksFit(const ParentHookReference& parentHook, const ChildHookReference& childHook) const
{
    if (parentHook.getClass() != childHook.getClass())
        return false;
    if (!parentHook.isExclusive())
        return true;
    // Who hangs by the hook here is among those that hang here, and also among those that hang by the hook
    // anywhere. Both are looked through side by side, as either may be thousands.
    const NodeLink *here = firstLink(), *byHook = parentHook.firstLink();
    for (; here && byHook; here = here->next(), byHook = byHook->next())
        for (const NodeLink* link : {here, byHook})
            if (const auto* const child = static_cast<const SO*>(link->getUser()))
                if (child->association_.parent == this && child->association_.parentHook == &parentHook)
                    return false;
    return true;
}

bool SO::canAttachTo(const SO& parent, const ParentHookReference& parentHook,
                     const ChildHookReference& childHook) const
{
    return parent.hooksFit(parentHook, childHook) && canHangOn(parent);
}

bool SO::attachTo(SO& parent, ParentHookReference& parentHook, ChildHookReference& childHook)
{
    return canAttachTo(parent, parentHook, childHook) && attachAsStored(parent, parentHook, childHook);
}

bool SO::attachAsStored(SO& parent, ParentHookReference& parentHook, ChildHookReference& childHook)
{
    if (!canHangOn(parent))
        return false;
    forgetAssociation();
    association_.parent = &parent;
    association_.parentHook = &parentHook;
    association_.childHook = &childHook;
    parent.hangersChanged();
    placementChanged();
    return true;
}

void SO::detachFromParent()
{
    const HooksAssociation* const hooks = getAssociation();
    if (!hooks || !animatedPlacement().hasKeys() || size_ == 0)
        return takeOffHook();
    const auto detachFrom = [this](const Mat4& parent) {
        return [this, parent](const Placement& placement) {
            return placementAt(matrixOnHook(placement) * parent, placement.scales);
        };
    };
    const WorkLimit limit(100);
    changeWithKeys(animatedPlacement(), getUniverse()->animation, detachFrom(hooks->parent->getMatrix()),
                   detachFrom(hooks->parent->getMatrixAtRest()), &limit);
    forgetAssociation();
    placementChanged();
}

void SO::takeOffHook()
{
    if (!getAssociation())
        return;
    const Mat4 place = getMatrix();
    forgetAssociation();
    setFrame(place);
    placementChanged();
}

void SO::forgetAssociation()
{
    SO* const parent = association_.parent;
    association_.parent = nullptr;
    association_.parentHook = nullptr;
    association_.childHook = nullptr;
    if (parent)
        parent->hangersChanged();
}

namespace {

// The hook of `object` that stands where `hook` stands in its own object.
template <class Hook>
Hook* counterpart(const Hook& hook, const List<Hook>& ofOwner, const List<Hook>& ofObject)
{
    return &ofOwner == &ofObject ? const_cast<Hook*>(&hook) : ofObject.nodeAt(ofOwner.position(hook));
}

} // namespace

void SO::takeHooksOfObjects()
{
    const HooksAssociation* const hooks = getAssociation();
    if (!hooks)
        return;
    const QorObject* const above = hooks->parent->object_;
    ParentHookReference* parentHook = nullptr;
    ChildHookReference* childHook = nullptr;
    if (above && object_) {
        const ParentHookReference& oldParent = *hooks->parentHook.get();
        const ChildHookReference& oldChild = *hooks->childHook.get();
        parentHook = counterpart(oldParent, oldParent.getObject().getParentHooks(), above->getParentHooks());
        childHook = counterpart(oldChild, oldChild.getObject().getChildHooks(), object_->getChildHooks());
    }
    if (parentHook && childHook)
        attachAsStored(*hooks->parent.get(), *parentHook, *childHook);
    else
        detachFromParent();
}

void SO::hangersChanged()
{
    if (skipWhenHooked_)
        holder_.instanceChanged(*this);
}

void SO::holderJoined()
{
    // Whether a material is of the same universe decides how the instance hears of its changes.
    if (QorMaterial* const material = getMaterial()) {
        materialInfo_->material = nullptr;
        materialInfo_->material = material;
    }
}

void SO::releaseHookAssociations()
{
    for (SO* child : getHookedInstances())
        child->detachFromParent();
    holder_.removeSO(*this);
}

void SO::visitReferences(const LinkVisitor& visit)
{
    visit(object_);
    if (materialInfo_)
        visit(materialInfo_->material);
    if (scripts_)
        for (NodeRef<QorScript>& script : *scripts_)
            visit(script);
}

} // namespace qorin
