// The points of an object to which others are attached. They belong to the object, so all its instances have
// them.
//
// An instance hangs by a child hook of its object on a parent hook of another instance's object, when the
// hooks are of one class: products on a shelf, shelves on a bay. Hot spots and hot segments are where a
// dragged instance snaps to its neighbours.
#pragma once

#include "core/list.h"
#include "core/range.h"
#include "core/vect_math.h"
#include "scene/node_ref.h"

namespace qorin {

class QorObject;
class SO;

// What hooks and hot items have in common: a name, a class number, and the object to which they belong.
class ObjectPoint : public Node, public SceneItem {
public:
    static constexpr int HighestClass = 2000000000;
    static constexpr Range Coordinates{-1e13f, 1e13f};

    QorObject& getObject() const;

    void setName(std::string_view name);

    // A number that no other point has, but for its like in a scene that an undo brings back.
    std::uint64_t getIdentity() const { return identity_; }
    void setIdentity(std::uint64_t identity) { identity_ = identity; }

    int getClass() const { return class_; }
    void setClass(int number);

protected:
    ObjectPoint() = default;
    ObjectPoint& operator=(const ObjectPoint& source);

private:
    static std::uint64_t drawIdentity();

    int class_ = 0;
    std::uint64_t identity_ = drawIdentity();
};

class HookReference : public ObjectPoint {
public:
    const Vect3& getPosition() const { return position_; }
    const Vect3& getOrientation() const { return orientation_; } // frame angles, each from 0 to 2 pi
    void setPosition(const Vect3& position);
    void setOrientation(const Vect3& orientation);

    // Added to the distance when the nearest hook is looked for: the higher, the less attractive.
    float getParameter() const { return parameter_; }
    void setParameter(float parameter) { set(parameter_, parameter); }

    // The instances that hang by this hook. Nothing else uses one.
    std::vector<SO*> getHookedInstances() const;

    // Where the hook is in its object, and how it is turned.
    Mat4 frameMatrix() const;

protected:
    // Whoever hangs by this hook moves with it.
    void refresh(std::uint32_t changeId) override;

private:
    Vect3 position_, orientation_;
    float parameter_ = 0;
};

class ParentHookReference : public HookReference {
public:
    // Only one instance at a time may hang here, on each instance of the object.
    bool isExclusive() const { return exclusive_; }
    void setExclusive(bool exclusive) { set(exclusive_, exclusive); }

private:
    bool exclusive_ = false;
};

class ChildHookReference : public HookReference {
public:
    // Whether what hangs by this hook can be moved along the x and y axes of the parent hook.
    bool getXMoves() const { return xMoves_; }
    bool getYMoves() const { return yMoves_; }
    void setXMoves(bool moves) { set(xMoves_, moves); }
    void setYMoves(bool moves) { set(yMoves_, moves); }

private:
    bool xMoves_ = true, yMoves_ = true;
};

class HotSpot : public ObjectPoint {
public:
    const Vect3& getPosition() const { return position_; }
    void setPosition(const Vect3& position) { set(position_, clampEach(position, Coordinates)); }

private:
    Vect3 position_;
};

class HotSegment : public ObjectPoint {
public:
    const Vect3& getStart() const { return start_; }
    const Vect3& getEnd() const { return end_; }
    void setStart(const Vect3& start) { set(start_, clampEach(start, Coordinates)); }
    void setEnd(const Vect3& end) { set(end_, clampEach(end, Coordinates)); }

private:
    Vect3 start_, end_;
};

} // namespace qorin
