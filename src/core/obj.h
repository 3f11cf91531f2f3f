// Objects that know who refers to them, and live as long as somebody needs them.
//
//     class Group : public virtual Obj {
//     public:
//         Links<Group> children{*this};      // core/links.h: what an object owns
//     };
//     Ref<Group> group = create<Group>();    // core/type.h: the only way to make one
//     group->children.add(create<Group>());
//
// A Ref is a root: it keeps its object alive, wherever it is. The links of an object keep theirs alive
// exactly while that object is alive itself, so objects that only hold one another go. A WeakRef keeps
// nothing alive. Every reference to an object that goes becomes empty, and an element of a list disappears.
//
// An object goes as soon as the last reference that kept it lets go. Only what a destructor lets go of waits
// until that destructor is done, and stays if somebody has taken a reference to it by then.
//
// All of this belongs to the user-interface thread. While that one waits, others may read through references;
// they may not make, copy or change any.
#pragma once

#include "core/ring.h"

#include <cstdint>

namespace qorin {

class Collector;
class Obj;
class Type;

// What all references have in common: a place in the list that their object keeps of them.
class Reference : public DRNode<Reference> {
public:
    enum class Hold { Strong, Weak };

    Reference(const Reference&) = delete;
    Reference& operator=(const Reference&) = delete;

    // The object that is referred to; null when the reference is empty.
    Obj* getSupplier() const { return supplier_; }

    // The object that this reference is a part of; null for a Ref or WeakRef, whoever holds it.
    Obj* getOwner() const { return owner_; }

    friend bool operator==(const Reference& a, const Reference& b) { return a.supplier_ == b.supplier_; }
    friend bool operator==(const Reference& a, const Obj* b) { return a.supplier_ == b; }

protected:
    Reference(Hold hold, Obj* owner) : owner_(owner), hold_(hold) {}
    virtual ~Reference() { refer(nullptr); }

    // The old object is let go of when the new one is held. That can run any destructor, also the one of
    // whoever holds this reference: nothing may be touched afterwards.
    void refer(Obj* object);

    // Becomes empty because its object goes.
    virtual void release() { detach(); }
    void detach();

    [[noreturn]] void throwEmpty() const;

    // How another object is offered to a reference that is not empty. No virtual function, since that would
    // need the class of the object wherever a reference to it is declared.
    void (*redirect_)(Reference& reference, Obj& object) = nullptr;

private:
    friend class Collector;
    friend class Obj;

    bool isRoot() const { return hold_ == Hold::Strong && !owner_; }
    bool isLink() const { return hold_ == Hold::Strong && owner_; }
    void attach(Obj& object);

    Obj* supplier_ = nullptr;
    Obj* const owner_;
    const Hold hold_;
};

class Obj : public DRNode<Obj, Type>, public DRNode<Obj, Collector> {
public:
    Obj();
    Obj(const Obj&) = delete;
    Obj& operator=(const Obj&) = delete;
    virtual ~Obj();

    // The class of the object; null while it is under construction.
    const Type* getType() const { return type_; }

    // Who refers to it, oldest first.
    const Ring<Reference>& references() const { return references_; }

    // Goes at once, whatever refers to it. Does nothing to an object that is under construction or going.
    void destroy();

    // Everything that refers to this object refers to the target instead, or is emptied when the target is
    // not of its class. Then this object goes. Does nothing when both are the same.
    void redirectReferencesTo(Obj& target);

private:
    friend class Collector;
    friend class Reference;
    friend class Type;

    void go();
    void releaseReferences();

    Ring<Reference> references_;
    Type* type_ = nullptr;

    // The Refs to it. Its construction counts as one.
    int roots_ = 1;
    bool going_ = false;

    // See Collector.
    Reference* keeper_ = nullptr;
    std::int64_t rank_;
    std::uint64_t visited_ = 0;
    std::uint64_t dependent_ = 0;
};

// While one of these exists, nothing is collected. What has been let go of meanwhile is looked at when the
// last one ends. Whoever lets go of several objects in a loop needs one: the first to go could take the
// loop's own object with it.
class CollectLater {
public:
    CollectLater();
    ~CollectLater();
    CollectLater(const CollectLater&) = delete;
    CollectLater& operator=(const CollectLater&) = delete;
};

} // namespace qorin
