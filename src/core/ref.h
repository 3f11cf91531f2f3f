// The references that functions and classes hold. A Ref<T> keeps its object alive, a WeakRef<T> does not.
//
//     Ref<Group> group = create<Group>();
//     group = group->parent;          // any reference or pointer to a Group
//     if (group)
//         group->rename("Shelf");     // an empty one throws UndefinedExcep
//
// A Ref that is a member of an object is a root like any other, and two objects that hold each other that way
// never go: use Link and Links (core/links.h) for what an object owns.
//
// A header may declare references and links to a class that it only knows by name.
#pragma once

#include "core/obj.h"
#include "core/trace.h"

#include <concepts>

namespace qorin {

// What the references to a T have in common.
template <class T>
class TypedReference : public Reference {
public:
    // Null when the reference is empty.
    T* get() const { return object_; }

    T& operator*() const
    {
        if (!object_)
            throwEmpty();
        return *object_;
    }
    T* operator->() const { return &**this; }
    explicit operator bool() const { return object_ != nullptr; }

    void clear() { set(nullptr); }

    // Takes an object of any class. Null or one that is no T is refused, and traced.
    void changeSupplier(Obj* object) { setOrTrace(object, "Ref<>::changeSupplier fail"); }

protected:
    using Reference::Reference;

    void set(T* object)
    {
        object_ = object;
        redirect_ = [](Reference& self, Obj& other) {
            static_cast<TypedReference&>(self).changeSupplier(&other);
        };
        refer(object);
    }

    void setOrTrace(Obj* object, std::string_view complaint)
    {
        if (T* const fitting = dynamic_cast<T*>(object))
            set(fitting);
        else
            traceMessage(complaint);
    }

    void release() override
    {
        object_ = nullptr;
        Reference::release();
    }

private:
    // Kept besides the Obj, from which only a search at run time leads back to the T.
    T* object_ = nullptr;
};

// A reference that can be copied, since it belongs to no object.
template <class T, Reference::Hold hold>
class FreeReference : public TypedReference<T> {
public:
    FreeReference() : TypedReference<T>(hold, nullptr) {}
    FreeReference(T* object) : FreeReference() { this->set(object); }
    FreeReference(const FreeReference& other) : FreeReference(other.get()) {}
    template <std::derived_from<T> U>
    FreeReference(const TypedReference<U>& other) : FreeReference(other.get())
    {
    }
    FreeReference& operator=(const FreeReference& other)
    {
        this->set(other.get());
        return *this;
    }
};

template <class T>
class Ref final : public FreeReference<T, Reference::Hold::Strong> {
    using FreeReference<T, Reference::Hold::Strong>::FreeReference;
};

template <class T>
class WeakRef final : public FreeReference<T, Reference::Hold::Weak> {
    using FreeReference<T, Reference::Hold::Weak>::FreeReference;
};

} // namespace qorin
