// A scene object, "Instance" to the host: one placed appearance of an object inside another one.
//
// An instance stands in one object, its holder, and shows another. So objects nest, and none may come to
// contain itself. Where it stands is said by its own placement or, when it hangs on another instance by a
// hook, relative to that one: moving a shelf moves what stands on it.
#pragma once

#include "core/box3.h"
#include "core/range.h"
#include "scene/anim_value.h"
#include "scene/change_note.h"
#include "scene/event_scripts.h"
#include "scene/hooks.h"
#include "scene/moved_keys.h"
#include "scene/uni_node.h"

#include <memory>
#include <optional>
#include <utility>
#include <vector>

namespace qorin {

class QorMaterial;
class QorObject;

// A material on an instance, and how its textures lie there.
class MaterialInfo {
    // A change of the material is one of the universe, and none of the instance and its surroundings.
    class Look : public Refresher {
    public:
        explicit Look(SO& instance) : instance_(instance) {}
        Look& operator=(const Look&) { return *this; }
        QorUniverse* getUniverse() const override;
        bool isQuietUser() const override { return true; }

    private:
        void refresh(std::uint32_t changeId) override;
        SO& instance_;
    };
    Look look_;

public:
    explicit MaterialInfo(SO& instance) : look_(instance), material(look_) {}

    NodeRef<QorMaterial> material;
    bool globalReference = false; // textures keep their place in the world when the instance moves
    Vect3 position, orientation;  // frame angles
    float scale = 1;

    // Null when the textures lie as the material itself says.
    const Mat4* getMatrix() const;
    void forgetMatrix() { matrix_.reset(); }

private:
    mutable std::optional<Mat4> matrix_;
};

// The child's side of two instances that are joined by their hooks.
struct HooksAssociation {
    explicit HooksAssociation(Refresher& child) : parent(child), parentHook(child), childHook(child) {}

    NodeRef<SO> parent;
    NodeRef<ParentHookReference> parentHook;
    NodeRef<ChildHookReference> childHook;
};

class SO : public Node, public RecordedItem, private AnimValue::Owner {
public:
    explicit SO(QorObject& holder);
    ~SO() override;

    // Takes over all that makes the other one look and behave as it does, but neither its name nor its keys
    // nor what it hangs on.
    SO& operator=(const SO& source);

    void setName(std::string_view name);

    QorObject& getHolder() const { return holder_; }
    QorObject* getObject() const;
    enum SetObjectResult { ObjectSet = 0, WouldContainItself = 20 };
    SetObjectResult setObject(QorObject* object);

    // A frozen instance keeps its position, orientation, scales and size, whoever sets them.
    const Vect3& getPosition() const { return position_.get(); }
    const Vect3& getOrientation() const { return orientation_.get(); } // frame angles
    const Vect3& getScales() const { return scales_.get(); }
    float getSize() const { return size_; }            // on top of the scales
    const Vect3& getAnchor() const { return anchor_; } // the point of the object that is put at the position
    bool isFrozen() const { return frozen_; }

    // With an animation, a change becomes a key while that records.
    void setPosition(const Vect3& position, QorAnimation* animation = nullptr);
    void setOrientation(const Vect3& angles, QorAnimation* animation = nullptr);
    void setScales(const Vect3& scales, QorAnimation* animation = nullptr);
    void setSize(float size);
    void setAnchor(const Vect3& anchor);
    void setFrozen(bool frozen) { set(frozen_, frozen); }

    // While there is one, the instance is not frozen, and nobody hears of that: what holds it may have to
    // take it along, as a shelf does.
    class Thaw {
    public:
        explicit Thaw(SO& instance) : instance_(instance), wasFrozen_(std::exchange(instance.frozen_, false))
        {
        }
        ~Thaw() { instance_.frozen_ = wasFrozen_; }
        Thaw(const Thaw&) = delete;
        Thaw& operator=(const Thaw&) = delete;

    private:
        SO& instance_;
        const bool wasFrozen_;
    };

    // Stands where the matrix says, whatever its anchor; its size stays, its scales follow. A matrix without
    // extent gives size 0, and keeps the orientation.
    void setFrame(const Mat4& frame);

    // The holder is moved with all that stands in it. What is frozen stays, and what hangs on another
    // instance moves with that one.
    void moveAlong(const Movement& movement, const WorkLimit& limit);

    // The object that the instance shows is moved in itself, and the textures of the instance's material go
    // with it.
    void moveMaterial(const Movement& movement);

    // From the coordinates of the object to those of the holder.
    const Mat4& getMatrix() const;

    // The same while no animation shows its keys.
    Mat4 getMatrixAtRest() const;

    // Where the matrix puts the object's origin, and how it turns the object, whatever the instance hangs on.
    const Vect3& getAbsolutePosition() const { return getMatrix().origin; }
    Vect3 getAbsoluteOrientation() const;

    // Where the object goes, in the coordinates of the holder, when the position grows by 1 along each axis.
    Mat3 getPositionAxes() const;

    // Around what the instance shows, in the coordinates of the holder.
    Box3 getBox() const;

    AnimValue& animatedPosition() { return position_; }
    AnimValue& animatedOrientation() { return orientation_; }
    AnimValue& animatedScales() { return scales_; }

    bool isSelectable() const { return selectable_; }
    bool isSelected() const { return selected_; }
    bool catchesMaterial() const { return catchMaterial_; }
    void setSelectable(bool selectable) { set(selectable_, selectable); }
    void setSelected(bool selected);
    // Whether a material that is dropped on the instance stays there.
    void setCatchMaterial(bool catches) { set(catchMaterial_, catches); }

    // While others hang on the instance, the walks through the scene leave it out.
    bool isSkippedWhenHooked() const { return skipWhenHooked_; }
    void setSkipWhenHooked(bool skip) { set(skipWhenHooked_, skip); }

    const Str& getTooltip() const { return tooltip_; }
    void setTooltip(std::string_view text) { set(tooltip_, text); }
    const EventScripts& getScripts() const;
    void setScript(SceneEvent event, QorScript* script);

    // Null without a material.
    const MaterialInfo* getMaterialInfo() const { return getMaterial() ? materialInfo_.get() : nullptr; }
    QorMaterial* getMaterial() const;
    void setMaterial(QorMaterial* material);
    // These need a material.
    void setMaterialGlobalReference(bool global);
    void setMaterialPosition(const Vect3& position);
    void setMaterialOrientation(const Vect3& angles);
    void setMaterialScale(float scale);

    // Null when the instance hangs on nothing.
    const HooksAssociation* getAssociation() const
    {
        return association_.parent && association_.parentHook && association_.childHook ? &association_
                                                                                        : nullptr;
    }
    SO* getHookParent() const { return getAssociation() ? association_.parent.get() : nullptr; }
    // Those that hang on this one, in the order in which they came. Nothing else uses an instance.
    std::vector<SO*> getHookedInstances() const;

    // Whether the instance is `candidate` or hangs on it, directly or over others.
    bool hangsOn(const SO& candidate) const;

    // Whether two hooks fit, this instance being the parent: they are of one class, and an exclusive one is
    // free.
    bool hooksFit(const ParentHookReference& parentHook, const ChildHookReference& childHook) const;

    bool canAttachTo(const SO& parent, const ParentHookReference& parentHook,
                     const ChildHookReference& childHook) const;
    bool attachTo(SO& parent, ParentHookReference& parentHook, ChildHookReference& childHook);

    // As a file says it: refused is only what would hang on itself or on an instance in another object.
    bool attachAsStored(SO& parent, ParentHookReference& parentHook, ChildHookReference& childHook);

    // The instance hangs on nothing any more, and stays where it is, now and at rest. Its keys go on from
    // where it is now.
    void detachFromParent();

    // The same for one that is to hang elsewhere, where its keys will count from the other hook.
    void takeOffHook();

    // Hangs on nothing any more, and does not care where it is: for a scene that goes as a whole.
    void forgetAssociation();

    // Removes the instance from its holder. What hangs on it stays where it is.
    void releaseHookAssociations();

    // Calls `visit` with every reference to a node that the instance holds.
    void visitReferences(const LinkVisitor& visit);

    // Something has moved this, or what it hangs on.
    void placementChanged();

    // The holder has come into a universe, new or from another one.
    void holderJoined();

    // The instances show other objects than those whose hooks join them. They hang by the same hooks of
    // these, or not at all.
    void takeHooksOfObjects();

protected:
    // What hangs here moves with the instance, and does not care for its other changes.
    void refresh(std::uint32_t changeId) override;

private:
    friend class PlacedInstances;
    friend class QorObject;

    void animatedValueChanged() override { placementChanged(); }
    void trackChanged() override;
    void setAnimated(AnimValue& value, const Vect3& newValue, QorAnimation* animation);
    template <class T>
    void setMaterialPlace(T MaterialInfo::*place, const T& value);
    AnimatedPlacement animatedPlacement() { return {position_, orientation_, scales_}; }
    Placement getPlacement() const { return {getPosition(), getOrientation(), getScales()}; }
    // What stands where the matrix says. The scales are those before.
    Placement placementAt(const Mat4& frame, Vect3 scales) const;
    void updateMatrix() const;
    bool canHangOn(const SO& parent) const;
    void hangersChanged();
    // Goes through this and all that hangs on it, at any depth.
    SO* nextOfTree(const SO& last) const;
    Mat4 localMatrix(const Placement& placement, bool keepX = true, bool keepY = true) const;
    // To the coordinates of the instance on which this one hangs, or else of the holder.
    Mat4 matrixOnHook(const Placement& placement) const;

    QorObject& holder_;
    NodeRef<QorObject> object_{*this};

    AnimValue position_{this}, orientation_{this}, scales_{this, {1, 1, 1}};
    float size_ = 1;
    Vect3 anchor_;
    mutable Mat4 matrix_;
    mutable bool matrixValid_ = false;

    // Where the holder's placed instances have this one, and whether they know that it has changed.
    static constexpr std::size_t NoPlace = SIZE_MAX;
    std::size_t place_ = NoPlace;
    bool isChangeNoted_ = false;
    ChangeNote<SO> change_{*this}; // for whoever else wants to know

    bool frozen_ = false, selectable_ = true, selected_ = false, catchMaterial_ = false,
         skipWhenHooked_ = false;
    std::unique_ptr<MaterialInfo> materialInfo_; // without a material once that has gone
    std::unique_ptr<EventScripts> scripts_;      // not before there is one
    HooksAssociation association_{*this};
    Str tooltip_;
};

} // namespace qorin
