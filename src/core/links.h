// What an object owns: a Link<T> to one other object, or an ordered list, Links<T>. They keep what they refer
// to alive exactly while their owner is alive. The elements of WeakLinks<T> keep nothing alive.
//
//     class Group : public virtual Obj {
//         Link<Material> material{*this};
//         Links<Group> children{*this};
//
//     for (Group& child : group->children)    // the body may change the list and destroy anything in it
//
// An element disappears with its object. Positions begin at 1. A loop takes references to what it is at, so
// it is for the user-interface thread alone.
#pragma once

#include "core/ref.h"

#include <iterator>

namespace qorin {

template <class T>
class Link final : public TypedReference<T> {
public:
    explicit Link(Obj& owner) : TypedReference<T>(Reference::Hold::Strong, &owner) {}
    Link(Obj& owner, const Ref<T>& object) : Link(owner) { this->set(object.get()); }
    Link& operator=(const Ref<T>& object)
    {
        this->set(object.get());
        return *this;
    }
    Link& operator=(const Link& other) { return *this = Ref<T>(other); }

    // Takes an object of any class. Null or one that is no T is refused, and traced.
    void setSupplierDownCast(Obj* object) { this->setOrTrace(object, "Ref<>::setSupplierDownCast fail"); }
};

template <class T>
class Links {
public:
    class Iterator;

    explicit Links(Obj& owner) : Links(owner, Reference::Hold::Strong) {}
    Links(const Links&) = delete;
    Links& operator=(const Links&) = delete;
    ~Links() { clear(); }

    // The same object may be added more than once. An empty reference is refused, and traced.
    void add(const Ref<T>& object)
    {
        if (Element* const element = createElement(object))
            elements_.append(*element);
    }
    void prepend(const Ref<T>& object)
    {
        if (Element* const element = createElement(object))
            elements_.prepend(*element);
    }

    // Takes an object of any class. One that is no T is refused like an empty reference.
    void addSupplier(Obj* object) { add(dynamic_cast<T*>(object)); }

    int count() const { return count_; }
    bool isEmpty() const { return count_ == 0; }

    // Null where there is none. A position is looked for from the first element on.
    T* first() const { return objectOf(elements_.first()); }
    T* last() const { return objectOf(elements_.last()); }
    T* elementAt(int position) const;

    // The position of the first element with the object; -1 when there is none.
    int positionOf(const Obj& object) const;

    // These cost what the object has references, however long the list is.
    bool contains(const Obj& object) const { return elementOf(object) != nullptr; }
    int countOf(const Obj& object) const;
    void removeAll(const Obj& object);

    bool containsAll(const Links& other) const;

    // Nothing happens on an empty list.
    void removeFirst() { delete elements_.first(); }
    void removeLast() { delete elements_.last(); }
    void clear();

    // Destroys the objects, whoever else refers to them.
    void destroyAll();

    Iterator begin() const { return Iterator(*this); }
    std::default_sentinel_t end() const { return {}; }

protected:
    Links(Obj& owner, Reference::Hold hold) : owner_(owner), hold_(hold) {}

private:
    class Element;

    Element* createElement(const Ref<T>& object);
    static T* objectOf(const Element* element) { return element ? element->get() : nullptr; }

    // The next element with the object, in the order in which they were added.
    Element* elementOf(const Obj& object, const Reference* after = nullptr) const;

    Obj& owner_;
    const Reference::Hold hold_;
    int count_ = 0;
    Ring<Element> elements_;
    mutable Ring<Iterator> iterators_;
};

template <class T>
class WeakLinks final : public Links<T> {
public:
    explicit WeakLinks(Obj& owner) : Links<T>(owner, Reference::Hold::Weak) {}
};

template <class T>
class Links<T>::Element final : public TypedReference<T>, public DRNode<Element> {
public:
    Element(Links& list, T* object) : TypedReference<T>(list.hold_, &list.owner_), list_(list)
    {
        this->set(object);
        ++list_.count_;
    }

    // Out of the list before its object is let go of, which can run anything.
    ~Element() override
    {
        for (Iterator* i = list_.iterators_.first(); i; i = list_.iterators_.next(*i))
            i->leave(*this);
        Ring<Element>::remove(*this);
        --list_.count_;
    }

    bool isIn(const Links& list) const { return &list_ == &list; }

private:
    void release() override { delete this; }

    Links& list_;
};

// Keeps the object that it is at, and its place in the list whatever happens to that.
template <class T>
class Links<T>::Iterator : public DRNode<Iterator> {
public:
    explicit Iterator(const Links& list) : list_(&list)
    {
        list.iterators_.append(*this);
        ++*this;
    }

    T& operator*() const { return *object_; }
    Iterator& operator++()
    {
        // This can run anything. Only then is it known what comes next, and whether the list still exists.
        object_.clear();
        if (!Ring<Iterator>::isInOne(*this))
            at_ = nullptr;
        else
            at_ = at_ ? list_->elements_.next(*at_) : list_->elements_.first();
        object_ = objectOf(at_);
        return *this;
    }
    bool operator==(std::default_sentinel_t) const { return !at_; }

private:
    friend class Element;

    void leave(const Element& element)
    {
        if (at_ == &element)
            at_ = list_->elements_.previous(element);
    }

    const Links* list_;
    const Element* at_ = nullptr;
    Ref<T> object_;
};

template <class T>
auto Links<T>::createElement(const Ref<T>& object) -> Element*
{
    if (object)
        return new Element(*this, object.get());
    traceMessage("Links<>::addSupplier : imcompatible type");
    return nullptr;
}

template <class T>
auto Links<T>::elementOf(const Obj& object, const Reference* after) const -> Element*
{
    const Ring<Reference>& references = object.references();
    for (Reference* r = after ? references.next(*after) : references.first(); r; r = references.next(*r))
        if (r->getOwner() == &owner_)
            if (auto* const element = dynamic_cast<Element*>(r); element && element->isIn(*this))
                return element;
    return nullptr;
}

template <class T>
T* Links<T>::elementAt(int position) const
{
    if (position < 1 || position > count_)
        return nullptr;
    const Element* element = elements_.first();
    while (--position > 0)
        element = elements_.next(*element);
    return element->get();
}

template <class T>
int Links<T>::positionOf(const Obj& object) const
{
    int position = 1;
    for (const Element* e = elements_.first(); e; e = elements_.next(*e), ++position)
        if (e->getSupplier() == &object)
            return position;
    return -1;
}

template <class T>
int Links<T>::countOf(const Obj& object) const
{
    int count = 0;
    for (const Element* e = elementOf(object); e; e = elementOf(object, e))
        ++count;
    return count;
}

template <class T>
bool Links<T>::containsAll(const Links& other) const
{
    for (const Element* e = other.elements_.first(); e; e = other.elements_.next(*e))
        if (!contains(*e->getSupplier()))
            return false;
    return true;
}

template <class T>
void Links<T>::removeAll(const Obj& object)
{
    const CollectLater later;
    for (Element *element = elementOf(object), *next; element; element = next) {
        next = elementOf(object, element);
        delete element;
    }
}

template <class T>
void Links<T>::clear()
{
    const CollectLater later;
    while (Element* const element = elements_.first())
        delete element;
}

template <class T>
void Links<T>::destroyAll()
{
    for (T& object : *this)
        object.destroy();
}

} // namespace qorin
